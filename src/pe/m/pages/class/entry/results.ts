import type { Key } from '../../../../../kit/ui/scores/keypad.tsx'
import type { ScoreInputSpec } from '../../../score-entry/input/mount.ts'
import { durationSeconds } from '../../../score-entry/input/text.ts'
import { type ClassTestItem, isLongRun } from '../test/items.ts'

const CLOCK_FORMS = [
  /^(\d{1,3})\s*[:：]\s*(\d{1,2}(?:\.\d{1,2})?)$/,
  /^(\d{1,3})\s*['′]\s*(\d{1,2}(?:\.\d{1,2})?)\s*["″]?$/,
  /^(\d{1,3})\s*分\s*(\d{1,2}(?:\.\d{1,2})?)\s*秒$/,
]

/** The result that was typed; nothing for text that is none. A bare number always counts in the item's unit. */
export function readResult(text: string, preset: ClassTestItem): number | undefined {
  const typed = text.trim()
  if (preset.unit === '次') return /^\d+$/.test(typed) ? Number(typed) : undefined
  const clock = CLOCK_FORMS.map((form) => form.exec(typed)).find(Boolean)
  if (clock) return isLongRun(preset) ? clockSeconds(Number(clock[1]), Number(clock[2])) : undefined
  if (!/^-?\d+(\.\d+)?$/.test(typed)) return undefined
  const value = Number(typed)
  if (value < 0 && !mayBeNegative(preset)) return undefined
  return preset.unit === '秒' && value <= 0 ? undefined : value
}

function clockSeconds(minutes: number, seconds: number): number | undefined {
  const value = Math.round((minutes * 60 + seconds) * 100) / 100
  return seconds < 60 && value > 0 ? value : undefined
}

/** The text is no result, and no further digit would make it one. */
export const isHopeless = (text: string, preset: ClassTestItem): boolean =>
  text !== '' && [text, `${text}1`].every((typed) => readResult(typed, preset) === undefined)

/** In a word, why the text cannot be saved. */
export function shortFault(text: string, preset: ClassTestItem): string {
  if (!isHopeless(text, preset)) return '还没输完'
  return isLongRun(preset) && /:[6-9]\d$/.test(text) ? '秒数须小于 60' : '格式不对'
}

/** What is wrong with text that is no result. */
export function resultFault(preset: ClassTestItem): string {
  if (preset.unit === '次') return '计次成绩请输入非负整数'
  if (!isLongRun(preset)) return `请按“${preset.unit}”输入有效成绩`
  return '请按“秒”输入成绩：3:38、3\'38" 或 3分38秒 都可，直接写 218 表示 218 秒'
}

/** The result in words, as the teacher should hear it read back; empty for text that is none. */
export function resultPreview(text: string, preset: ClassTestItem): string {
  const value = readResult(text, preset)
  if (value === undefined) return ''
  return preset.unit === '秒' ? durationSeconds(value) : `${value} ${preset.unit}`
}

export function keysFor(preset: ClassTestItem): ScoreInputSpec {
  return {
    ...(preset.unit === '次' && { precision: 0 }),
    negative: mayBeNegative(preset),
    minuteSeconds: isLongRun(preset),
  }
}

export function resultHint(preset: ClassTestItem): string {
  if (preset.unit === '秒') return isLongRun(preset) ? '如 3:38' : '如 8.05 秒'
  return preset.unit === '次' ? '输入次数' : '输入成绩'
}

/** What a key makes of the text. Minutes and fractions of a second never meet in one result. */
export function typeResult(text: string, key: Key): string {
  if (key === '⌫') return text.slice(0, -1)
  if (key === '±') return text.startsWith('-') ? text.slice(1) : `-${text}`
  return (key === '.' || key === ':') && /[.:]/.test(text) ? text : text + key
}

/** Seconds as a stopwatch shows them, with their zeros; a finer time keeps all its digits. */
export function timeText(seconds: number): string {
  const hundredths = seconds.toFixed(2)
  return Number(hundredths) === seconds ? hundredths : String(seconds)
}

/** A score as the page writes it, without its unit. */
export const scoreText = (score: number, unit: string): string =>
  unit === '秒' ? timeText(score) : String(score)

const mayBeNegative = ({ name }: ClassTestItem) => name === '坐位体前屈'
