import { onReturn } from '../../recording/on-return.ts'
import { contextLine } from './attendance/context-line.ts'
import { goesOn } from './attendance/sessions.ts'
import { type Desk, dayNow } from './desk.ts'
import { openSheet } from './work/open-sheet.ts'
import { hasInput, hasWork } from './work/state.ts'

const TOLD_MS = 6000
const RUNS_OVER_MS = 30 * 60_000

/**
 * A page that was left open without work turns to the day and session of an opening now: when it is shown again, and
 * before the first thing that is done on it. What the teacher has chosen stays, and so does the session of a training
 * that runs over.
 */
export function keepUpWithTime(desk: Desk): Desk {
  const { env, channel, life, sheet, work, today, held } = desk
  let tapped = env.clock.now()
  const isBusy = () => {
    // With its day, a request without marks that nobody has confirmed is no work of this page any more.
    const now = channel.settle(work.peek(), sheet.peek().team)
    return (
      hasWork(now) || hasInput(now) || desk.leaveOf.peek() !== undefined || desk.timedEvent() !== undefined
    )
  }

  const runsOver = () => {
    const now = env.clock.now()
    return now - tapped <= RUNS_OVER_MS && goesOn(sheet.peek().team, work.peek(), now)
  }

  const turn = () => {
    const now = work.peek()
    const { opened, task } = sheet.peek()
    if (task || held.peek() || now.date !== opened.date) return
    const next = openSheet(desk, sheet.peek())
    const { date, sessionId, attSession } = next.opened
    const isSame = sessionId === now.sessionId && attSession === now.attSession
    const isChosen = now.sessionId !== opened.sessionId || now.attSession !== opened.attSession
    if (date === now.date && (isSame || isChosen || runsOver())) return
    sheet.value = next
    desk.say('warn', `已换到 ${contextLine(desk)}`, { ms: TOLD_MS })
  }
  const look = () => {
    if (!desk.ready()) return false
    const day = dayNow(desk)
    // What was said yesterday would hide on which day the page stands.
    if (day !== today.peek()) desk.hush()
    today.value = day
    // A correction empties a list before it fills it again, for the same day. Not in the cloud, which asks the teacher
    // to clear the marks of an earlier day before going on.
    held.value = isBusy() || (held.peek() && !channel.byHalfDay)
    turn()
    return true
  }

  onReturn(env.page, life, () => {
    held.value = false
    look()
  })
  return {
    ...desk,
    ready() {
      const isReady = look()
      if (isReady) tapped = env.clock.now()
      return isReady
    },
  }
}
