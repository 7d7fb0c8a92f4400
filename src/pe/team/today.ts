/*
 * Turns a date into a weekday, searches a weekly pattern from that day through the six after it,
 * and picks members by status. The nearest day with sessions fills either today's sessions or the
 * next one, not both.
 */
import { listOf } from '../../kit/plain-data.ts'
import { localDate } from '../../kit/time/local-date.ts'
import { isActive, isInjured } from './statuses.ts'

export const DOW_CN: readonly string[] = ['日', '一', '二', '三', '四', '五', '六']

/** What a team's weekly pattern says of a day, and who can train. */
export function teamToday<Entry extends { dow: number | string }, Member extends { status?: unknown }>(
  team: { weekly_pattern?: readonly Entry[] } | null | undefined,
  members: readonly Member[],
  date: string,
) {
  // Without a zone the text is read as local time, and noon keeps clear of clock changes around
  // midnight.
  const noon = new Date(`${date}T12:00:00`)
  const dow = noon.getDay()
  const pattern = listOf(team?.weekly_pattern)
  // On a Friday, dow 5, an in_days of 3 gives 8 % 7 = 1, Monday.
  const ahead = DOW_CN.map((_, in_days) => {
    const weekday = (dow + in_days) % 7
    return { in_days, dow: weekday, sessions: pattern.filter((entry) => Number(entry.dow) === weekday) }
  })
  const next = ahead.find(({ sessions }) => sessions.length > 0)
  return {
    date: localDate({ now: () => noon.getTime() }),
    dow,
    dow_cn: `周${DOW_CN[dow]}`,
    sessions: next?.in_days === 0 ? next.sessions : [],
    next_session: next?.in_days ? next : null,
    active_n: listOf(members).filter(isActive).length,
    injured: listOf(members).filter(isInjured),
    empty: pattern.length === 0,
  }
}
