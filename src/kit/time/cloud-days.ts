/** The cloud counts days in UTC+8, wherever the phone believes itself to be. */
export const UTC8_OFFSET_MS = 8 * 3_600_000

export const DAY_MS = 86_400_000

/** Attendance is taken once in each. */
export type HalfDay = 'morning' | 'afternoon'

/** The cloud's day at this instant, as YYYY-MM-DD. */
export function cloudDay(time: number): string {
  return new Date(time + UTC8_OFFSET_MS).toISOString().slice(0, 10)
}

/** The first instant of a YYYY-MM-DD and of the day after. Only the form is checked: 30 February rolls over. */
export function dayBoundsOf(day: unknown): { start: number; end: number } | null {
  const parts = typeof day === 'string' && /^(\d{4})-(\d{2})-(\d{2})$/.exec(day)
  if (!parts) return null
  const start = Date.UTC(Number(parts[1]), Number(parts[2]) - 1, Number(parts[3])) - UTC8_OFFSET_MS
  return { start, end: start + DAY_MS }
}

export function halfDayAt(time: number): HalfDay {
  return new Date(time + UTC8_OFFSET_MS).getUTCHours() < 12 ? 'morning' : 'afternoon'
}

/** The half day, or the empty text for anything else. */
export function normalizeAttendanceSession(value: unknown): HalfDay | '' {
  return value === 'morning' || value === 'afternoon' ? value : ''
}
