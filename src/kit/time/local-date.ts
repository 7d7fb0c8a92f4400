import type { Clock } from '../env/env.ts'
import { twoDigits } from '../text/two-digits.ts'

/** The calendar day, in the device's own time zone, as YYYY-MM-DD. */
export function localDate(clock: Pick<Clock, 'now'>, value?: number | string | Date | null): string {
  const day = new Date(value ?? clock.now())
  return `${day.getFullYear()}-${twoDigits(day.getMonth() + 1)}-${twoDigits(day.getDate())}`
}

/** The time of day in the device's own time zone, such as 08:05. */
export function clockTime(time: Date): string {
  return `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`
}
