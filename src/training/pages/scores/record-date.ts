import { DAY_MS } from '../../../kit/time/cloud-days.ts'
import { dayRangeUtc8 } from '../../catalogue/utc8-dates.ts'

export const isDateText = (date: unknown): date is string =>
  typeof date === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(date)

/** Noon of that day, so that no time zone moves the record to another. Fails in words for the coach. */
export function tsForDate(date: string): number {
  if (!isDateText(date)) throw new Error('日期格式错误')
  return dayRangeUtc8(date).start + DAY_MS / 2
}

/** Such as 9月7日. */
export function cnDateDisplay(date: string): string {
  const [, month, day] = date.split('-').map(Number)
  return `${month}月${day}日`
}
