import { computed } from '@preact/signals'
import { onReturn } from '../../recording/on-return.ts'
import { contextLine, elsewhereLine } from './attendance/context-line.ts'
import { goesOn, hasAnotherBegun, isSessionGone, standingAt } from './attendance/sessions.ts'
import type { Desk } from './desk.ts'
import { followTeam } from './follow-team.ts'
import { openSheet } from './work/open-sheet.ts'
import { hasInput, hasWork, type TeamWork } from './work/state.ts'

const TOLD_MS = 6000
const RUNS_OVER_MS = 30 * 60_000

/**
 * A page that was left open without work turns to the day and session of an opening now: when it is shown again, and
 * before the first thing that is done on it. A day that the teacher has chosen stays, and so does the session of a
 * training that runs over. A session that was chosen, or that work has kept, gives way only to one that is on, and only
 * when it is over and nobody has tapped for half an hour. One that was over already when the page turned to it gives way
 * only to one that is on or has begun since.
 */
export function keepUpWithTime(desk: Desk): Desk {
  const { env, channel, life, sheet, work, today, held } = desk
  /** With the work as it stood on opening, by which another team's or day's taps are told apart. */
  let lastTap: { at: number; on: TeamWork } | undefined
  /** The session that was found over, with nobody tapping for half an hour. Handing in its work takes taps too. */
  let left: string | undefined
  const isBusy = () => {
    // With its day, a request without marks that nobody has confirmed is no work of this page any more.
    const now = channel.settle(work.peek(), sheet.peek().team)
    return (
      hasWork(now) || hasInput(now) || desk.leaveOf.peek() !== undefined || desk.timedEvent() !== undefined
    )
  }

  /** Work that was found on opening was last touched while its session was on, as far as anybody knows. */
  const idleMs = (minutesOver: number) =>
    lastTap?.on === sheet.peek().opened ? env.clock.now() - lastTap.at : minutesOver * 60_000

  const turn = () => {
    const now = work.peek()
    const time = env.clock.now()
    const { opened, openedAt, task, team } = sheet.peek()
    const { shown, on, minutesOver } = standingAt(time, now, team, channel.byHalfDay)
    const isIdle = idleMs(minutesOver) > RUNS_OVER_MS
    const wasLeft = left !== undefined && left === shown?.id
    left = minutesOver > 0 && (isIdle || wasLeft) ? shown?.id : undefined
    if (task || held.peek() || now.date !== opened.date) return

    const next = openSheet(desk, sheet.peek())
    const { date, sessionId, attSession } = next.opened
    const isSame = sessionId === now.sessionId && attSession === now.attSession
    const isChosen = now.sessionId !== opened.sessionId || now.attSession !== opened.attSession
    const isNextOn = on.some(({ id }) => id === (channel.byHalfDay ? attSession : sessionId))
    const wasOver = !isChosen && standingAt(openedAt, opened, team, channel.byHalfDay).minutesOver > 0
    const stays = () => {
      if (wasOver && left) return on.length === 0 && !hasAnotherBegun(team, openedAt, time)
      return isChosen || wasLeft ? !left || !isNextOn : !isIdle && goesOn(team, now, time)
    }
    if (date === now.date && !isSessionGone(team, now) && (isSame || stays())) return
    left = undefined
    sheet.value = next
    desk.say('warn', `已换到 ${contextLine(desk)}`, { ms: TOLD_MS })
  }
  const look = () => {
    if (!desk.ready()) return false
    desk.seen.value = env.clock.now()
    // A correction empties a list before it fills it again, for the same day. Not in the cloud, which asks the teacher
    // to clear the marks of an earlier day before going on.
    held.value = isBusy() || (held.peek() && !channel.byHalfDay)
    turn()
    return true
  }

  // What was said earlier would hide for which day and session the page stands.
  computed(() => today.value + elsewhereLine(desk)).subscribe(desk.hush)
  followTeam(desk, { isBusy, look })
  onReturn(env.page, life, () => {
    held.value = false
    look()
  })
  return {
    ...desk,
    ready() {
      const isReady = look()
      if (isReady) lastTap = { at: env.clock.now(), on: sheet.peek().opened }
      return isReady
    },
  }
}
