/*
 * Draws the leaves in `leaves.rows`, each with either its note or the button that closes it. An
 * empty list draws nothing, while an unreadable one keeps the heading and shows a warning instead
 * of rows.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import type { LeaveClosing } from './closing.ts'

/** Who is on leave by this phone's roll calls, and the way to end it. */
export function LeaveList({ leaves }: { leaves: LeaveClosing }) {
  const rows = leaves.rows.value
  // Undefined gets past this test, for `undefined?.length` is not 0; that is how the unreadable
  // list comes to its warning.
  if (rows?.length === 0) return null
  return (
    <section class="m-block">
      <SectionHead title="请假与销假" />
      {!rows && <p class="m-muted">请假记录读不出来，请先别重复提交，到电脑上看一下</p>}
      <div class="m-lanes">
        {rows?.map(({ entry: { lid, date, name, reason, return_date }, note }) => (
          <div key={lid}>
            <span class="m-num">{date.slice(5)}</span>
            <span class="m-grow">
              {name}
              <small>
                {reason || '请假'}
                {return_date && ` · 至 ${return_date}`}
              </small>
              {note && <small>{note}</small>}
            </span>
            {!note && (
              <Button look="small ghost" onPress={() => void leaves.close(lid)}>
                销假
              </Button>
            )}
          </div>
        ))}
      </div>
    </section>
  )
}
