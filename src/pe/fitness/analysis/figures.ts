import { sumOf } from '../../../kit/numbers.ts'

/** A part of a whole as a fraction; null of nothing, which is no share of 0. */
export function shareOf(part: number, whole: number): number | null {
  return whole > 0 ? part / whole : null
}

/** The mean after the given rounding; null of no values. */
export function meanOf(values: readonly number[], round = (mean: number) => mean): number | null {
  return values.length > 0 ? round(sumOf(values) / values.length) : null
}

export function countOf<T>(members: readonly T[], counts: (member: T) => unknown): number {
  return members.reduce((count, member) => (counts(member) ? count + 1 : count), 0)
}

export function isNumber(value: unknown): value is number {
  return Number.isFinite(value)
}

let collator: Intl.Collator | undefined

/** Orders names as a Chinese reader looks for them. */
export function byName(one: string, other: string): number {
  collator ??= new Intl.Collator('zh')
  return collator.compare(one, other)
}

/** A total that moved by half a point at most has stayed where it was. */
export function movementOf(deltas: readonly number[]): { up: number; down: number; flat: number } {
  const up = countOf(deltas, (delta) => delta > 0.5)
  const down = countOf(deltas, (delta) => delta < -0.5)
  return { up, down, flat: deltas.length - up - down }
}
