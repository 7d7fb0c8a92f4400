import { cloudDay, DAY_MS, UTC8_OFFSET_MS } from '../../kit/time/cloud-days.ts'
import { plansForTeam } from './team-plans.ts'

/** The schools' calendar, whatever the device's time zone. Logic hands the "today" functions its clock's time. */
export const Utc8Dates = {
  UTC8_OFFSET_MS,
  dateStrUtc8: cloudDay,
  todayStrUtc8,
  timeStrUtc8,
  weekdayUtc8,
  todayBucketUtc8,
  dayRangeUtc8,
  plansForTeam,
}

export function todayStrUtc8(now = Date.now()): string {
  return cloudDay(now)
}

/** HH:MM. */
export function timeStrUtc8(time: number): string {
  return shifted(time).toISOString().slice(11, 16)
}

/** Monday is 1, Sunday 7. */
export function weekdayUtc8(time: number): number {
  return shifted(time).getUTCDay() || 7
}

/** The first instant of today. */
export function todayBucketUtc8(now = Date.now()): number {
  return dayRangeUtc8(cloudDay(now)).start
}

/** The first instant of a day and of the next. A missing part is that of 1970-01-01; 30 February rolls over. */
export function dayRangeUtc8(day: string): { start: number; end: number } {
  const [year, month, date] = day.split('-').map(Number)
  const start = Date.UTC(year || 1970, (month || 1) - 1, date || 1) - UTC8_OFFSET_MS
  return { start, end: start + DAY_MS }
}

function shifted(time: number): Date {
  return new Date(time + UTC8_OFFSET_MS)
}
