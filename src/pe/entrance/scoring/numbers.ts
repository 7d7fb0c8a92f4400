import { sumOf } from '../../../kit/numbers.ts'
import { listOf, textOf } from '../../../kit/plain-data.ts'
import { toHundredth } from '../../fitness/rounding.ts'

const FULL_WIDTH_OFFSET = 0xfee0

/** The number that a value reads as, full-width digits included; null for anything else. */
export function numText(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  if (value == null) return null
  const text = halfWidth(textOf(value).trim())
  return text === '' ? null : numText(Number(text))
}

/** The text with ASCII in place of full-width digits and the full-width point. */
export function halfWidth(text: string): string {
  return text.replace(/[０-９．]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - FULL_WIDTH_OFFSET))
}

/** A value of a standard as a number: blank and null are 0, what is no number is NaN. Fingerprints rest on it. */
export function plainNumber(value: unknown): number {
  if (typeof value === 'number') return value
  if (value === null || typeof value === 'boolean') return Number(value)
  const number = typeof value === 'string' ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : Number.NaN
}

/** The values that read as numbers, as those numbers. */
export function numbersOf(values: readonly unknown[]): number[] {
  return values.map(numText).filter((value) => value !== null)
}

/** The mean of the values that read as numbers, to two decimals; null when there are none. */
export function mean(values?: readonly unknown[] | null): number | null {
  return roundedMean(numbersOf(listOf(values)), toHundredth)
}

/** The mean after the given rounding; null of no values. */
export function roundedMean(values: readonly number[], round: (value: number) => number): number | null {
  return values.length > 0 ? round(sumOf(values) / values.length) : null
}

/** The highest and the lowest value; both null when there is none. */
export function extremesOf(values: readonly number[]): { max: number | null; min: number | null } {
  if (values.length === 0) return { max: null, min: null }
  return { max: values.reduce((a, b) => Math.max(a, b)), min: values.reduce((a, b) => Math.min(a, b)) }
}

/** A part of a whole as a percentage with one decimal. */
export function percentOf(part: number, whole: number): number {
  return Math.round((part / whole) * 1000) / 10
}
