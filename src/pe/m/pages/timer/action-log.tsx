/*
 * Lists the timer's actions with the latest on top, or a single line when there are none. Keys are
 * the positions in the original order, taken before reversing, so an action appended later leaves
 * the keys of earlier rows unchanged.
 */
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { clockText } from '../../timing/clock-text.ts'
import type { TimerAction } from '../../timing/timer/state.ts'

const names: Readonly<Record<TimerAction['type'], string>> = {
  start: '开始',
  resume: '继续',
  pause: '暂停',
  skip: '跳过本段',
  extend: '延长 30 秒',
  zero: '到零',
}

/** What was done to the timer and when, the latest first. */
export const ActionLog = ({ actions }: { actions: readonly TimerAction[] }) => (
  <section class="m-block">
    <SectionHead title="操作记录" />
    <ol class="m-lanes">
      {actions.length === 0 && <li class="m-muted">暂无操作</li>}
      {actions
        .map(({ type, elapsedMs }, at) => (
          <li key={at}>
            <span class="m-grow">{names[type] ?? type}</span>
            <span class="m-num">{clockText(elapsedMs)}</span>
          </li>
        ))
        .reverse()}
    </ol>
  </section>
)
