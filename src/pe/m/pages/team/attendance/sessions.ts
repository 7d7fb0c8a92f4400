import { localDate } from '../../../../../kit/time/local-date.ts'
import type { Team, TrainingSession } from '../opening/teams.ts'
import type { TeamWork } from '../work/state.ts'

/** A coach takes the attendance while the team gathers. */
const EARLY_MINUTES = 30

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

/** The day's only session, or the only one that is on now; empty where the teacher must choose. */
export function defaultSessionId(team: Team, date: string, now: number): string {
  const choices = sessionsForDate(team, date)
  const minute = minuteOfDay(now)
  const isOn = ({ start, end }: TrainingSession) =>
    date === localDate({ now: () => now }) &&
    minute >= minuteOf(start) - EARLY_MINUTES &&
    minute <= minuteOf(end)
  const [only, second] = choices.length === 1 ? choices : choices.filter(isOn)
  return only && !second ? only.id : ''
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

function minuteOfDay(now: number): number {
  const time = new Date(now)
  return time.getHours() * 60 + time.getMinutes()
}

function minuteOf(time: string): number {
  const [, hours, minutes] = /^(\d{1,2}):(\d{2})/.exec(time) ?? []
  return Number(hours) * 60 + Number(minutes)
}
