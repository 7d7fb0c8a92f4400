/*
 * Builds counts, a switch, a grade bar, a fold, student tiles and a stopwatch face from class
 * names, which is why the stylesheets are imported here directly. The tiles come from `pupils`;
 * the other figures are fixed. The buttons have no handlers, and the fold opens through the
 * browser's own `details` element. The bar hands its figures to the styles as `--n` and is hidden
 * from screen readers, so the legend below it is what they read. Both hold the same numbers (5, 8,
 * 8 and 1) and have to be changed together.
 */
import { Avatar } from '../../../../../src/kit/ui/avatar.tsx'
import { Icon } from '../../../../../src/kit/ui/icon.tsx'
import { SectionHead } from '../../../../../src/kit/ui/layout/section-head.tsx'
import '../../../../../src/kit/ui/controls/chip.css'
import '../../../../../src/kit/ui/status/grade.css'
import '../../../../../src/kit/ui/scores/stopwatch.css'
import '../../../../../src/kit/ui/scores/student.css'
import './kit.css'

/**
 * `look` is joined to `m-stu` as it stands, so its leading space matters: ' done' gives 'm-stu
 * done', and an empty one leaves plain 'm-stu'. The button that restores attendance is shown when
 * `look` equals ' bad', space included, so dropping the space there would lose both the class and
 * the button. Names are used as keys and must be unique.
 */
const pupils = [
  { name: '陆星辰', number: '25', note: '到齐', look: '' },
  { name: '秦朗', number: '32', note: '第1名', look: ' done' },
  { name: '田甜', number: '37', note: '不在本组', look: ' off' },
  { name: '潘子豪', number: '30', note: '见习', look: ' warn' },
  { name: '欧阳若曦', number: '29', note: '缺勤', look: ' bad' },
]

/** Pieces that are styles only: pages write their markup themselves. */
export const Shapes = () => (
  <>
    <section class="m-block">
      <SectionHead title="数数与切换" />
      <dl class="m-counts">
        <div>
          <dt>到齐</dt>
          <dd>40</dd>
        </div>
        <div class="bad">
          <dt>缺勤</dt>
          <dd>2</dd>
        </div>
        <div class="warn">
          <dt>迟到</dt>
          <dd>1</dd>
        </div>
      </dl>
      <div class="m-switch">
        <button type="button" class="on">
          列表
        </button>
        <button type="button">队列</button>
      </div>
      <div class="m-bar" aria-hidden="true">
        <i class="m-tone good" style="--n:5" />
        <i class="m-tone" style="--n:8" />
        <i class="m-tone warn" style="--n:8" />
        <i class="m-tone bad" style="--n:1" />
      </div>
      <p class="m-legend">
        <span class="m-tone good">优秀 5</span>
        <span class="m-tone">良好 8</span>
        <span class="m-tone warn">及格 8</span>
        <span class="m-tone bad">不及格 1</span>
      </p>
      <details class="m-fold">
        <summary>
          点名操作说明
          <Icon name="expand_more" />
        </summary>
        <p>点学生标缺勤，缺勤格内可直接恢复为到齐；长按可改迟到、见习或请假。</p>
      </details>
    </section>
    <section class="m-block">
      <SectionHead title="学生" />
      <div class="m-stus">
        {pupils.map(({ name, number, note, look }) => (
          <div key={name} class={`m-stu${look}`}>
            <Avatar name={name} />
            <b>{name}</b>
            <small>
              <span class="m-num">{number}</span> {note}
            </small>
            {look === ' bad' && (
              <button type="button" class="m-attendance-undo">
                恢复为到齐
              </button>
            )}
          </div>
        ))}
      </div>
    </section>
    <section class="m-block">
      <SectionHead title="秒表" />
      <div class="m-sw-stage on">
        <div class="m-sw-tap-zones">
          <button type="button" class="m-sw-tap-zone" data-side="left">
            计次
          </button>
          <button type="button" class="m-sw-tap-zone" data-side="right">
            暂停
            <small>再点：结束并归零</small>
          </button>
        </div>
        <p class="m-sw-context">通用计时 · 正计时</p>
        <p class="m-sw-big">
          03:41<span class="m-sw-cs">.62</span>
        </p>
        <p class="m-sw-tap-hint">点左半区计次，点右半区暂停</p>
      </div>
    </section>
  </>
)
