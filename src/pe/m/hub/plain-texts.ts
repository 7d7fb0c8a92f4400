import type { Clock } from '../../../kit/env/env.ts'

/** The calendar day, in the phone's own time zone, as YYYY-MM-DD. */
export function localDate(clock: Pick<Clock, 'now'>, value?: number | string | Date | null): string {
  const day = new Date(value ?? clock.now())
  const two = (part: number) => String(part).padStart(2, '0')
  return `${day.getFullYear()}-${two(day.getMonth() + 1)}-${two(day.getDate())}`
}

/** A student's name for display; empty for a missing one. */
export function displayName(name: unknown): string {
  return name ? String(name) : ''
}
