/*
 * Renders a gallery of button variants and of the icons in `iconNames`, for looking at rather than
 * for doing work. It holds no state, so what shows depends on the markup and that list alone. The
 * small button with `href="#icons"` points at the id of the second section, so the two have to
 * change together.
 */
import { Button, TextButton } from '../../../../../src/kit/ui/controls/button.tsx'
import { Icon } from '../../../../../src/kit/ui/icon.tsx'
import { iconNames } from '../../../../../src/kit/ui/icon-names.ts'
import { SectionHead } from '../../../../../src/kit/ui/layout/section-head.tsx'

/**
 * Gives the text button a handler to call; pressing it changes nothing.
 */
const nothing = () => {}

export const Actions = () => (
  <>
    <section class="m-block">
      <SectionHead title="动作">
        <TextButton onPress={nothing}>重置 ›</TextButton>
      </SectionHead>
      <Button hint="45 人 · 还没提交">提交点名</Button>
      <Button busy>正在连接…</Button>
      <Button icon="refresh">重新连接</Button>
      <Button disabled>还不能提交</Button>
      <div class="m-row two">
        <Button look="ghost">取消</Button>
        <Button bad>清除计时</Button>
      </div>
      <div class="m-row pills">
        <Button look="small" href="#icons">
          看图标
        </Button>
        <Button look="small ghost">更正</Button>
        <Button look="small ghost" bad>
          删除
        </Button>
        <Button look="small ghost" disabled>
          还不能
        </Button>
      </div>
    </section>
    <section class="m-block" id="icons">
      <SectionHead title="图标" />
      <p class="icons">
        {iconNames.map((name) => (
          <span key={name} title={name}>
            <Icon name={name} />
          </span>
        ))}
      </p>
    </section>
  </>
)
