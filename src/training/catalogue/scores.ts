import { entryOf } from '../../kit/plain-data.ts'
import { findSubEvent, type InputType } from './sub-events.ts'

export type ScoreGrade = 'excellent' | 'pass' | 'fail'

/** The school's two lines, by sub-event. */
export type ScoreThresholds = Readonly<Record<string, { excellent: number; pass: number }>>

/** Each distance, and the seconds that a run of it stays below. */
const LONGEST_TIMES = [
  ['100m', 20],
  ['200m', 40],
  ['400m', 110],
  ['600m', 130],
  ['800m', 200],
  ['1000m', 250],
  ['1500m', 400],
] as const

/** The score that a typed text means, or null when it is none of this kind. */
export function parseScoreInput(text: unknown, inputType: InputType = 'time'): number | null {
  const value = typedNumber(text)
  if (value === null || (inputType === 'time' && value === 0)) return null
  if (inputType === 'count') return Math.round(value)
  return inputType === 'rating' ? Math.round(value * 10) / 10 : value
}

/** Null where the school has set no lines for the item. Who meets a line exactly has reached it. */
export function gradeOf(
  key: string,
  score: number,
  thresholds: ScoreThresholds | null | undefined,
): ScoreGrade | null {
  const lines = entryOf(thresholds, key)
  const item = findSubEvent(key)
  if (!item || !lines || !Number.isFinite(lines.excellent) || !Number.isFinite(lines.pass)) return null
  const reaches = (line: number) => (item.higherBetter ? score >= line : score <= line)
  if (reaches(lines.excellent)) return 'excellent'
  return reaches(lines.pass) ? 'pass' : 'fail'
}

/** Such as 9.80秒, 1分15.50秒, 13次 and 2.35米. */
export function formatScore(value: number, unit: string): string {
  if (unit === '次') return `${Math.round(value)}次`
  if (unit !== '秒') return `${value}${unit}`
  if (value < 60) return `${Math.max(0, value).toFixed(2)}秒`
  const { minutes, seconds } = splitMinutes(value, 2)
  return `${minutes}分${seconds.toFixed(2).padStart(5, '0')}秒`
}

/** How seconds read while they are typed: 75 is 1分15秒. */
export function describeSecondsInput(text: string): string | null {
  const value = typedNumber(text)
  if (value === null) return null
  if (value < 60) return `${value}秒`
  const { minutes, seconds } = splitMinutes(value, 1)
  return `${minutes}分${seconds}秒`
}

/** The distance that was most likely run in this time. */
export function predictEvent(seconds: number): string {
  return LONGEST_TIMES.find(([, limit]) => seconds < limit)?.[0] ?? '3000m'
}

/** Rounds first, so that the seconds never come to 60. */
function splitMinutes(value: number, decimals: number): { minutes: number; seconds: number } {
  const rounded = Number(value.toFixed(decimals))
  return { minutes: Math.floor(rounded / 60), seconds: Number((rounded % 60).toFixed(decimals)) }
}

function typedNumber(text: unknown): number | null {
  if (typeof text !== 'string' || text.trim() === '') return null
  const value = Number(text)
  return Number.isFinite(value) && value >= 0 ? value : null
}
