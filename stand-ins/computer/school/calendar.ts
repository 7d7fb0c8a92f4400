import { twoDigits } from '../../../src/kit/text/two-digits.ts'

/** YYYY-MM-DD in the computer's own time zone; `days` counts from that day. */
export function localDate(now: Date, days = 0): string {
  const day = new Date(now.getFullYear(), now.getMonth(), now.getDate() + days)
  return [day.getFullYear(), twoDigits(day.getMonth() + 1), twoDigits(day.getDate())].join('-')
}

/** 1 Monday to 7 Sunday. */
export function weekdayOf(now: Date): number {
  return now.getDay() || 7
}

export function clockText(minutes: number): string {
  return `${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`
}

/** Autumn term from August to January, spring term from February to July. */
export function termOf(now: Date): { school_year: string; term: 1 | 2 } {
  const month = now.getMonth() + 1
  const from = now.getFullYear() - (month >= 8 ? 0 : 1)
  return { school_year: `${from}-${from + 1}`, term: month >= 2 && month <= 7 ? 2 : 1 }
}
