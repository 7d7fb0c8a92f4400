/*
 * Turns values from the cloud into text for the operator, with a fallback for what is unknown or
 * empty.
 */
import { entryOf, textOf } from '../../kit/plain-data.ts'
import { localDate } from '../../kit/time/local-date.ts'

export const FEEDBACK_TYPES = {
  bug: '故障/报错',
  suggestion: '功能建议',
  complaint: '投诉/不满',
  question: '功能咨询',
}

export interface StatusMeta {
  text: string
  color: 'green' | 'orange' | 'gray'
}

const STATUSES: Readonly<Record<string, StatusMeta>> = {
  active: { text: '正常', color: 'green' },
  suspect: { text: '存疑', color: 'orange' },
  removed: { text: '已下架', color: 'gray' },
}

export function feedbackTypeLabel(type: unknown): string {
  // An unknown type is shown as it came, and an empty one as '其他'.
  return entryOf(FEEDBACK_TYPES, textOf(type)) ?? (textOf(type) || '其他')
}

export function statusMeta(status: unknown): StatusMeta {
  // Handed out as a copy, so that a caller who changes it leaves the shared table as it was.
  return { ...(entryOf(STATUSES, textOf(status)) ?? { text: textOf(status) || '未知', color: 'gray' }) }
}

/** The whole number: an operator needs it to find a person's account. */
export function maskPhone(phone: unknown): string {
  return textOf(phone).trim() || '—'
}

/** Local time as "YYYY-MM-DD HH:mm". */
export function fmtTime(value: unknown): string {
  // A number counts as milliseconds since 1970; text is left to the Date parser.
  const time = new Date(typeof value === 'number' || value instanceof Date ? value : textOf(value))
  if (Number.isNaN(time.getTime())) return '—'
  return `${localDate(Date, time)} ${time.toTimeString().slice(0, 5)}`
}
