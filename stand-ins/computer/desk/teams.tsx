/*
 * Shows the training results of `state` as a read-only list, with each value formatted by the
 * product's own helpers for its event.
 */
import { eventLabel } from '../../../src/pe/team/events.ts'
import { fmtVal } from '../../../src/pe/team/values.ts'
import type { DeskState } from './desk.ts'

/** The teams' results, newest first, with their personal-best marks. */
export function TeamResults({ state }: { state: DeskState }) {
  // The copy keeps `reverse` from changing the array in `state`. The count and the hint for an
  // empty list come from the same array, so they agree with the rows.
  return (
    <section>
      <h2>
        训练队成绩 <span class="count">{state.teamResults.length}</span>
      </h2>
      {state.teamResults.length === 0 && <p class="empty">还没有收到训练成绩。</p>}
      <ul class="rows ledger">
        {[...state.teamResults].reverse().map((row) => (
          <li key={row.record_id}>
            <div class="what">
              <strong>{String(row['name'])}</strong>
              <span>
                {eventLabel(row.event)} {fmtVal(row.event, row.raw_value)}
              </span>
            </div>
            <div class="what">
              <time>{row.date}</time>
              {row.is_pb && <strong>个人最好 PB</strong>}
            </div>
          </li>
        ))}
      </ul>
    </section>
  )
}
