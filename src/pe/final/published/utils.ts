import { trimmed } from '../../../kit/plain-data.ts'
import { publish } from '../../../kit/publish.ts'
import { parseRaw } from '../scoring/raw-result.ts'

const CLOCK = /^\d+\s*[分:：'′]\s*(\d{1,2})(?:\.\d+)?\s*[秒"″]?$/

/** What a page needs of the engine before it keeps a typed result. */
export const PE_FINAL_UTILS = publish('PE_FINAL_UTILS', { tryParseRawValue, parseRawWhy, pickDefaultBatch })

/** Negative numbers and those above full marks are numbers too: the caller decides on them. */
function tryParseRawValue(value: unknown, unit?: string | null): { n: number } | null {
  const n = parseRaw(value, unit)
  return n === null ? null : { n }
}

/** Why the value does not read, for the teacher; empty when it does, or when there is none. */
function parseRawWhy(value: unknown, unit?: string | null): string {
  const text = trimmed(value)
  if (!text || parseRaw(text, unit) !== null) return ''
  if (Number(CLOCK.exec(text)?.[1]) >= 60) return '秒位不能满 60（3:99 非法，应写 3:39 或 3.39）'
  if (unit === 'minsec' && /^\d+\.\d+$/.test(text)) {
    return '分.秒的小数位表示秒，不能满 60 且最多两位（3.38=3分38秒；3.5 表示 3分50秒）'
  }
  return text.startsWith('-') ? '成绩不能为负数' : '请按「数字+单位」填写（如 8.6 秒 / 120 次 / 3:38）'
}

/** The exam of the latest date, of several the last; the first when none has a date. */
function pickDefaultBatch<Batch extends { date?: string | undefined }>(
  batches: readonly Batch[] | null | undefined,
): Batch | null {
  const isLater = ({ date }: Batch, than: Batch) => !!date && date >= (than.date ?? '')
  return batches?.length ? batches.reduce((best, batch) => (isLater(batch, best) ? batch : best)) : null
}
