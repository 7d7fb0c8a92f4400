/*
 * Shows the session's date in words and lays a date input into the same label; the session decides
 * whether a chosen day is taken.
 */
import { Icon } from '../../../../../kit/ui/icon.tsx'
import type { MHub } from '../../../hub/mhub-api.ts'
import { DOW_CN, weekdayOf } from '../../../shell/schedule/times.ts'
import type { RollCallSession } from '../session.ts'

/** The day that the roll call is for; its words open the phone's own calendar. */
export function CallDate({ session, hub }: { session: RollCallSession; hub: Pick<MHub, 'localDate'> }) {
  const date = session.date.value
  // As numbers the parts lose their zeros: "2025-03-09" reads 3月9日.
  const [, month, day] = date.split('-').map(Number)
  return (
    <label class="m-date">
      {month}月{day}日 {DOW_CN[weekdayOf(date)]}
      <Icon name="expand_more" />
      <input
        type="date"
        aria-label="点名日期"
        value={date}
        max={hub.localDate()}
        onChange={({ currentTarget }) => {
          session.chooseDate(currentTarget.value)
          // A refused day leaves the session's date as it was, so no redraw would take the choice
          // out of the input; it is written back by hand.
          currentTarget.value = session.date.peek()
        }}
      />
    </label>
  )
}
