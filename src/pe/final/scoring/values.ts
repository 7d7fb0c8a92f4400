import { trimmed } from '../../../kit/plain-data.ts'

const DECIMAL = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i

/** A finite number, or the one that a text spells out wholly; null for everything else. */
export function numberOf(value: unknown): number | null {
  const number = typeof value === 'string' && DECIMAL.test(value.trim()) ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : null
}

/** The same on one line: breaks, tabs and other control signs become a blank. */
export function lineOf(value: unknown): string {
  return trimmed(value)
    .replace(/[^\x20-\x7e\x80-\uffff]+/g, ' ')
    .trim()
}

/** Rounds to so many decimals, halves upwards. */
export function roundTo(value: number, decimals: number): number {
  const scale = 10 ** decimals
  return Math.round(value * scale) / scale
}

/** A missing number adds nothing. */
export function sumOf(numbers: readonly (number | null)[]): number {
  return numbers.reduce<number>((sum, number) => sum + (number ?? 0), 0)
}

/** The mean to one decimal; null where there is nothing to average. */
export function meanOf(numbers: readonly number[]): number | null {
  return numbers.length > 0 ? roundTo(sumOf(numbers) / numbers.length, 1) : null
}
