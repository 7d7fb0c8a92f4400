import type { Clock } from './env/env.ts'

/** The calendar day, in the device's own time zone, as YYYY-MM-DD. */
export function localDate(clock: Pick<Clock, 'now'>, value?: number | string | Date | null): string {
  const day = new Date(value ?? clock.now())
  const two = (part: number) => String(part).padStart(2, '0')
  return `${day.getFullYear()}-${two(day.getMonth() + 1)}-${two(day.getDate())}`
}
