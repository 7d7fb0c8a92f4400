/** Names of the weekdays as the timetable numbers them. */
export const DOW_CN: Readonly<Record<number, string>> = {
  1: '周一',
  2: '周二',
  3: '周三',
  4: '周四',
  5: '周五',
  6: '周六',
  7: '周日',
}

/** Minutes since midnight of a clock time as the computer writes it: "8:00", "10:50", "08:05:00". */
export function minutes(value: unknown): number | undefined {
  const [, hour, minute] = /^(\d{1,2}):(\d{1,2})/.exec(String(value ?? '').trim()) ?? []
  if (Number(hour) > 24 || Number(minute) > 59 || !hour) return undefined
  return Number(hour) * 60 + Number(minute)
}

/** The same for whole clock times within a day alone: what a prompt appears by must leave no doubt. */
export function exactMinutes(value: unknown): number | undefined {
  if (!/^\s*\d{1,2}:\d{2}\s*$/.test(String(value ?? ''))) return undefined
  const read = minutes(value)
  return read !== undefined && read < 24 * 60 ? read : undefined
}

/** The weekday of a date: 1 Monday to 7 Sunday. */
export function weekdayOf(date: string): number {
  const day = new Date(`${date}T12:00:00`).getDay()
  return day === 0 ? 7 : day
}

export const isDate = (text: unknown): text is string =>
  typeof text === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(text)
