import { eventOf } from '../../../../team/events.ts'
import { normalizeInput, parseTimeToMs } from '../../../../team/values.ts'

const BARE_NUMBER = /^(?:\d+(?:\.\d+)?|\.\d+)$/
const LENGTH = /^(?:\d+(?:\.\d+)?|\.\d+)\s*(?:cm|厘米|m|米)?$/i
const SECONDS_PART = /^\d+\s*['′:：分]\s*(\d+)/
/** The computer reads these digits as tenths: 1′23″55 would be booked as 88.5 seconds. */
const HUNDREDTHS_AFTER_MARK = /["″]\d{2,}$/

export const eventLabel = (event: string): string => eventOf(event)?.name ?? event

export const isTimed = (event: string): boolean => eventOf(event)?.kind === 'time'

const isJump = (event: string) => eventOf(event)?.unit === 'cm'

export const scoreUnit = (event: string): string => (isTimed(event) ? '秒' : '米')

/** What was typed, in the form that states its unit. */
export function scoreEditorInput(text: string, event: string): string {
  const value = text.trim()
  return isJump(event) && BARE_NUMBER.test(value) ? `${value}m` : value
}

/** A stored text for the box. Older lists wrote jumps without a unit, and meant centimetres from 10 on. */
export function legacyEditorInput(text: string, event: string): string {
  const value = text.trim()
  if (!isJump(event) || !BARE_NUMBER.test(value)) return value
  return `${value}${Number(value) < 10 ? 'm' : 'cm'}`
}

/** Seconds or metres, above zero; nothing for a text that is no result of this event. */
export function scoreOf(text: string, event: string): number | undefined {
  const score = isTimed(event) ? scoreSeconds(text.trim()) : scoreMeters(text.trim(), event)
  return Number.isFinite(score) && score > 0 ? score : undefined
}

function scoreSeconds(text: string): number {
  if (Number(SECONDS_PART.exec(text)?.[1]) >= 60 || HUNDREDTHS_AFTER_MARK.test(text)) return 0
  return (parseTimeToMs(text) ?? 0) / 1000
}

function scoreMeters(text: string, event: string): number {
  const value = (LENGTH.test(text) && normalizeInput(event, text)) || 0
  return isJump(event) ? Math.round(value) / 100 : value
}

/** How the score box asks for a result of this event. */
export function boxWords(event: string): { hint: string; placeholder: string; keyboard: 'text' | 'decimal' } {
  if (isTimed(event)) return { hint: '秒', placeholder: '如 3:30 或 210', keyboard: 'text' }
  if (!isJump(event)) return { hint: '米', placeholder: '如 12.5', keyboard: 'decimal' }
  return { hint: '默认米；厘米请写单位', placeholder: '如10、10米或1000厘米', keyboard: 'text' }
}

/** How what is typed will be read. */
export function previewOf(typed: string, event: string): string {
  const text = scoreEditorInput(typed, event)
  if (!text) return ''
  const score = scoreOf(text, event)
  if (isTimed(event)) return score ? `按训练成绩口径：${score} 秒` : '请填写秒数或“分:秒”，如 3:30'
  if (!score) return '请填写正数成绩'
  return `按电脑端口径：${/(cm|厘米)$/i.test(text) ? `${Math.round(score * 100)} 厘米 = ` : ''}${score} 米`
}

/** A row's result in the list. */
export function listedValue(rawInput: string, event: string): string {
  const score = scoreOf(rawInput, event)
  if (!score) return '成绩待核对'
  if (!isTimed(event)) return `${score} 米`
  return /['′:：分]/.test(rawInput) ? `${rawInput}（${score} 秒）` : `${rawInput} 秒`
}
