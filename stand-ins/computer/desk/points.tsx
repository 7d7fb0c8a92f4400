/*
 * Shows the points given to students and to groups as two lists, both drawn with `Entry`. A
 * student's row can be taken back through `press`, while group rows are for reading only. Whether
 * a row may still be undone is decided by `undoStatus` from the whole personal ledger, not from
 * the row alone.
 */
import { undoStatus } from '../../../src/pe/points/ledger.ts'
import type { DeskState, Press } from './desk.ts'

/** Both ledgers, newest row first. */
export function Points({ state, press }: { state: DeskState; press: Press }) {
  // Both lists are copied before `reverse`, which works in place and would otherwise turn round
  // the arrays held in `state` at each rendering.
  const { personal, groups } = state.points
  return (
    <>
      <section>
        <h2>
          学生积分 <span class="count">{personal.length}</span>
        </h2>
        <ul class="rows ledger">
          {[...personal].reverse().map((row) => (
            <li key={row.point_id}>
              <Entry who={row.student_name} row={row} />
              <div class="actions">
                {!undoStatus(personal, row) && (
                  <button type="button" onClick={() => press('reversePoints', row.point_id)}>
                    撤销
                  </button>
                )}
              </div>
            </li>
          ))}
        </ul>
      </section>
      <section>
        <h2>
          小组积分 <span class="count">{groups.length}</span>
        </h2>
        {groups.length === 0 && <p class="empty">还没有给小组记过分。</p>}
        <ul class="rows ledger">
          {[...groups].reverse().map((row) => (
            <li key={row.point_id}>
              <Entry who={row.group_name} row={row} />
            </li>
          ))}
        </ul>
      </section>
    </>
  )
}

function Entry({
  who,
  row,
}: {
  who: string
  /**
   * The fields that both ledgers share; the name comes separately as `who`, since the two call it
   * differently. A gain gets its plus sign here, so 3 reads "+3", while -2 and 0 are shown as they
   * are.
   */
  row: { rule_name: string; delta: number; note: string; at: string }
}) {
  return (
    <>
      <div class="what">
        <strong>{who}</strong>
        <span>
          {row.rule_name} {row.delta > 0 ? `+${row.delta}` : row.delta}
        </span>
      </div>
      <div class="what">
        <time>{new Date(row.at).toLocaleDateString('zh-CN')}</time>
        <span>{row.note}</span>
      </div>
    </>
  )
}
