import { DAY_MS, UTC8_OFFSET_MS } from '../../../../../kit/time/cloud-days.ts'
import { localDate } from '../../../../../kit/time/local-date.ts'
import type { Team, TrainingSession } from '../opening/teams.ts'
import type { TeamWork } from '../work/state.ts'

/** A coach takes the attendance while the team gathers. */
const EARLY_MINUTES = 30
/** The last results are typed when the team has gone. */
const LATE_MINUTES = 30

/** The cloud's sessions, which every day has. */
const HALF_DAYS: readonly TrainingSession[] = [
  { id: 'morning', date: '', start: '00:00', end: '11:59', label: '上午' },
  { id: 'afternoon', date: '', start: '12:00', end: '23:59', label: '下午' },
]

export const halfDayLabel = (half: string): string => (half === 'afternoon' ? '下午' : '上午')

export const sessionsForDate = (team: Team, date: string): TrainingSession[] =>
  team.sessions.filter((session) => session.date === date)

/** The work has chosen a session that the computer has cancelled or deleted since. */
export const isSessionGone = (
  team: Team,
  { date, sessionId }: Pick<TeamWork, 'date' | 'sessionId'>,
): boolean => sessionId !== '' && !sessionsForDate(team, date).some(({ id }) => id === sessionId)

/** The page was opened on this day with a session that is gone, whichever is chosen now. */
export const cameFromGone = (
  { team, opened }: { team: Team; opened: Pick<TeamWork, 'date' | 'sessionId'> },
  date: string,
): boolean => opened.date === date && isSessionGone(team, opened)

/**
 * The day's only session, or the only one that is on now, or else the only one that has just ended; empty where the
 * teacher must choose.
 */
export function defaultSessionId(team: Team, date: string, now: number): string {
  const choices = sessionsForDate(team, date)
  const isToday = date === localDate({ now: () => now })
  const [only, second] = choices.length > 1 && isToday ? onOrJustOver(choices, minuteOfDay(now)) : choices
  return only && !second ? only.id : ''
}

function onOrJustOver(sessions: readonly TrainingSession[], minute: number): TrainingSession[] {
  const on = sessions.filter((one) => isOn(one, minute))
  return on.length > 0 ? on : sessions.filter((one) => isOn(one, minute - LATE_MINUTES))
}

const isOn = ({ start, end }: TrainingSession, minute: number) =>
  minute >= minuteOf(start) - EARLY_MINUTES && minute <= minuteOf(end)

interface Standing {
  /** The session of today that the work is for. */
  shown: TrainingSession | undefined
  /** Today's sessions that are on. */
  on: readonly TrainingSession[]
  /** For how many minutes the shown one has been over. */
  minutesOver: number
}

/** How the work's session stands to the time of day. */
export function standingAt(now: number, work: TeamWork, team: Team, byHalfDay: boolean): Standing {
  const sessions = byHalfDay ? HALF_DAYS : sessionsForDate(team, localDate({ now: () => now }))
  const minute = byHalfDay ? Math.floor(((now + UTC8_OFFSET_MS) % DAY_MS) / 60_000) : minuteOfDay(now)
  const shown = sessions.find(({ id }) => id === (byHalfDay ? work.attSession : work.sessionId))
  return {
    shown,
    on: sessions.filter((one) => isOn(one, minute)),
    minutesOver: shown ? Math.max(0, minute - minuteOf(shown.end)) : 0,
  }
}

/** The chosen session is on, or runs over: no other one of its day has begun since. */
export function goesOn(team: Team, { date, sessionId }: TeamWork, now: number): boolean {
  const choices = sessionsForDate(team, date)
  const chosen = choices.find(({ id }) => id === sessionId)
  if (!chosen) return false
  const minute = minuteOfDay(now)
  const hasBegunSince = ({ start }: TrainingSession) =>
    minuteOf(start) > minuteOf(chosen.start) && minuteOf(start) <= minute
  return minute <= minuteOf(chosen.end) || !choices.some(hasBegunSince)
}

/** Another session of today has begun since the page turned to its own, whether it is still on or not. */
export function hasAnotherBegun(team: Team, openedAt: number, now: number): boolean {
  const [from, to] = [minuteOfDay(openedAt), minuteOfDay(now)]
  const today = sessionsForDate(team, localDate({ now: () => now }))
  return today.some(({ start }) => minuteOf(start) > from && minuteOf(start) <= to)
}

function minuteOfDay(now: number): number {
  const time = new Date(now)
  return time.getHours() * 60 + time.getMinutes()
}

function minuteOf(time: string): number {
  const [, hours, minutes] = /^(\d{1,2}):(\d{2})/.exec(time) ?? []
  return Number(hours) * 60 + Number(minutes)
}
