/*
 * Puts a planned session on one line, leaving out the parts that it lacks.
 */
import type { PlanSession } from '../api/endpoints/plans.ts'
import './widgets.css'

/** When, what and where a planned session is. */
export function SessionLine({ session }: { session: PlanSession }) {
  const { timeStart, timeEnd, sessionType, planFocus, groupName, venue } = session
  // Cuts times to five characters: `14:30:00` and `16:00:00` become `14:30-16:00`. Without an end
  // the dash goes too.
  const time = (timeStart ?? '').slice(0, 5) + (timeEnd ? `-${timeEnd.slice(0, 5)}` : '')
  const what = [sessionType, planFocus, groupName && `${groupName}组`].filter(Boolean).join(' · ')
  return (
    <p class="training-session">
      <span class="m-num">{time}</span>
      <span>{what || '训练课'}</span>
      {venue && <span class="m-muted">{`@${venue}`}</span>}
    </p>
  )
}
