/*
 * Counts the visible athletes by standing for the chosen half day and counts again when the list,
 * the marks or the half day change. Unmarked athletes are left to the roster's progress line.
 */
import { tally } from '../marks.ts'
import type { CheckIn } from '../session.ts'

const COUNTERS = [
  ['present', '已到'],
  ['late', '迟到'],
  ['leave', '请假'],
  ['absent', '没到'],
] as const

export function Counters({ checkIn: { visible, register, session } }: { checkIn: CheckIn }) {
  const counts = tally(visible.value, register.marks.value[session.value])
  return (
    <dl class="m-counts check-in-counts">
      {COUNTERS.map(([standing, label]) => (
        <div key={standing} data-standing={standing}>
          <dt>{label}</dt>
          <dd>{counts[standing]}</dd>
        </div>
      ))}
    </dl>
  )
}
