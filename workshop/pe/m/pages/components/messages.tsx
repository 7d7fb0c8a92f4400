/*
 * Lays out the kit's ways of telling the user something: state pills, notices, a waiting line, a
 * card, and the empty and blocked states. All of it is fixed markup without state or props.
 */
import { Button } from '../../../../../src/kit/ui/controls/button.tsx'
import { Card } from '../../../../../src/kit/ui/layout/card.tsx'
import { StatePill } from '../../../../../src/kit/ui/layout/page-header.tsx'
import { SectionHead } from '../../../../../src/kit/ui/layout/section-head.tsx'
import { BlockedState, EmptyState } from '../../../../../src/kit/ui/status/empty-state.tsx'
import { Notice, Wait } from '../../../../../src/kit/ui/status/notice.tsx'

/**
 * The first pill and the fourth notice are given no `tone`, so the default look stands next to the
 * toned ones. The warning notice takes its button through `action`, whereas the card and the
 * blocked state take theirs as children. The button in the queue bar has an `href` and leads to
 * another page; the other buttons have no handler.
 */
export const Messages = () => (
  <>
    <section class="m-block">
      <SectionHead title="连接状态" />
      <div class="m-row pills">
        <StatePill>离线名单</StatePill>
        <StatePill tone="ok">已连接电脑</StatePill>
        <StatePill tone="warn">待核对</StatePill>
        <StatePill tone="bad">请重新配对</StatePill>
      </div>
    </section>
    <section class="m-block">
      <SectionHead title="提示" />
      <div class="m-queuebar" role="status">
        <span>有 2 条记录存在手机里，需要你处理一下（2 条超过 1 天还没送到电脑）</span>
        <Button look="small" href="./connection.html">
          去处理
        </Button>
      </div>
      <Notice tone="ok">电脑已保存这次点名，可以点下一个班了</Notice>
      <Notice tone="warn" action={<Button look="small ghost">查看</Button>}>
        电脑名单已更新；当前点名和草稿已保留
      </Notice>
      <Notice tone="bad">点名草稿保存失败，请勿关闭页面</Notice>
      <Notice>本节课日期固定为 3月12日</Notice>
      <Wait>正在读取当前项目的电脑成绩…</Wait>
    </section>
    <Card title="连不上教学电脑" note="离线名单" icon="computer">
      <p>请确认：手机和电脑连的是同一个 WiFi，电脑上的澜跃开着。</p>
      <Button icon="refresh">重新连接</Button>
    </Card>
    <section class="m-block">
      <SectionHead title="空与受阻" />
      <EmptyState icon="inventory_2" title="暂无近期登记" hint="完成一次登记后，可在这里回看。" />
      <BlockedState title="还没有选择班级" message="先选班级，再选项目，然后开始登记成绩。">
        <Button>去选班级</Button>
        <Button look="ghost">返回课堂</Button>
      </BlockedState>
    </section>
  </>
)
