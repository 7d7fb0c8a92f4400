import { localDate } from '../../kit/time/local-date.ts'

/** The calendar day of a time, in this machine's time zone, as YYYY-MM-DD. */
export function dayOf(time: Date): string {
  return localDate(Date, time)
}

/** Local noon of a day written YYYY-MM-DD; nothing for a day that no calendar has. */
export function noonOf(day: string): Date | undefined {
  const noon = new Date(`${day}T12:00:00`)
  return /^\d{4}-\d{2}-\d{2}$/.test(day) && dayOf(noon) === day ? noon : undefined
}

/** The day so many days after that of a time. Counted from noon, which no change of the clocks moves to another day. */
export function addDays(time: Date, days: number): string {
  return dayOf(new Date(time.getFullYear(), time.getMonth(), time.getDate() + days, 12))
}

/** The given time; the present one where there is none that can be read. */
export function timeOrNow(time?: Date | number | string | null): Date {
  const given = new Date(time ?? Number.NaN)
  return Number.isNaN(given.getTime()) ? new Date() : given
}
