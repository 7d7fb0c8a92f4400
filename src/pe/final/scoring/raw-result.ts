import { trimmed } from '../../../kit/plain-data.ts'
import { isTimeUnit } from './units.ts'
import { numberOf, roundTo } from './values.ts'

const CLOCK = /^(\d+)\s*[分:：'′]\s*(\d{1,2})(\.\d+)?\s*[秒"″]?$/
const MINUTE_POINT_SECOND = /^(\d+)(?:\.(\d*))?$/
const NUMBER = /^(-?\d+(?:\.\d+)?)\s*(秒|次|个|米|厘米|毫升|分)?$/

/** The words that may follow a number under each unit, and by how many places they move its point. */
const UNIT_WORDS = new Map<string, Readonly<Record<string, number>>>([
  ['s', { 秒: 0 }],
  ['minsec', { 秒: 0 }],
  ['count', { 次: 0, 个: 0 }],
  ['m', { 米: 0, 厘米: -2 }],
  ['cm', { 厘米: 0, 米: 2 }],
  ['ml', { 毫升: 0 }],
  ['', { 分: 0 }],
])

/**
 * A result as a teacher types it, as a number in the item's unit; null when it is empty or refused.
 * The number is put together as text, because binary noise (2.3 × 100) would cost a step of the ladder.
 */
export function parseRaw(value: unknown, unit?: string | null): number | null {
  const text = trimmed(value)
  const clock = isTimeUnit(unit) && CLOCK.exec(text)
  if (clock) return secondsOf(Number(clock[1]), Number(clock[2]), clock[3])
  const keyed = unit === 'minsec' && MINUTE_POINT_SECOND.exec(text)
  if (keyed) return readMinutePointSecond(text, Number(keyed[1]), keyed[2])
  return readNumber(text, unit ?? '')
}

/** A raw number as text for sheets and lists, in a form that `parseRaw` reads back. */
export function formatRaw(raw: unknown, unit?: string | null): string {
  const seconds = unit === 'minsec' ? numberOf(raw) : null
  if (seconds === null || seconds < 0) return trimmed(raw)
  return seconds < 60 && parseRaw(seconds, unit) === seconds ? trimmed(raw) : clockText(seconds)
}

function secondsOf(minutes: number, seconds: number, fraction = ''): number | null {
  return seconds < 60 ? numberOf(`${minutes * 60 + seconds}${fraction}`) : null
}

/** A keypad has no colon, so 3.38 is 3:38. What would be an absurd count of minutes is seconds. */
function readMinutePointSecond(text: string, whole: number, decimals: string | undefined): number | null {
  if (decimals === undefined) return whole < 10 ? whole * 60 : numberOf(text)
  if (whole >= 60) return numberOf(text)
  return decimals.length > 2 ? null : secondsOf(whole, Number(decimals.padEnd(2, '0')))
}

function readNumber(text: string, unit: string): number | null {
  const [, digits, word] = NUMBER.exec(text) ?? []
  const places = word === undefined ? 0 : UNIT_WORDS.get(unit)?.[word]
  if (digits === undefined || places === undefined) return null
  if (isTimeUnit(unit) && digits.startsWith('-')) return null
  return numberOf(`${digits}e${places}`)
}

function clockText(time: number): string {
  const rest = roundTo(time % 60, 6)
  const minutes = Math.floor(time / 60) + (rest === 60 ? 1 : 0)
  const seconds = rest % 60
  return `${minutes}'${seconds < 10 ? '0' : ''}${seconds}"`
}
