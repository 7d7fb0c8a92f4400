import { fieldsOf, listOf, trimmed } from '../../../kit/plain-data.ts'
import { type ConversionTable, normalizeTable } from './conversion-table.ts'
import { type UnitKey, unitKeyOf } from './units.ts'
import { numberOf, sumOf } from './values.ts'

/** How a result becomes a score: by thresholds, by grade words or, when empty, by being the score itself. */
export type Criterion = 'measure' | 'graded' | ''

/** One project of a term-end exam. */
export interface FinalItem {
  /** Also the key under which a student's score and raw result are stored. */
  name: string
  maxScore: number | null
  /** The item's share of the total, in percent. */
  weight: number | null
  unit: UnitKey
  criterion: Criterion
  table: ConversionTable | null
}

/** The item that any record describes; what is malformed in it is dropped. */
export function normalizeItem(item: unknown): FinalItem {
  const { name, maxScore, weight, unit, criterion, table } = fieldsOf(item)
  const named = trimmed(criterion)
  const implied = table || trimmed(unit) ? 'measure' : ''
  const known = named === 'measure' || named === 'graded' ? named : implied
  return {
    name: trimmed(name),
    maxScore: numberOf(maxScore),
    weight: numberOf(weight),
    unit: unitKeyOf(trimmed(unit)),
    criterion: known,
    table: normalizeTable(table, known === 'graded'),
  }
}

export function criterionLabel(item: unknown): '对照' | '记评' | '直录' {
  const { criterion, table } = fieldsOf(item)
  const effective = trimmed(criterion) || (table ? 'measure' : '')
  if (effective === 'graded') return '记评'
  return effective === 'measure' ? '对照' : '直录'
}

/** Whether a score lies between 0 and the item's full score. */
export function isInRange(score: number, { maxScore }: Pick<FinalItem, 'maxScore'>): boolean {
  return maxScore !== null && score >= 0 && score <= maxScore
}

/** Whether the weights add up to 100, as nearly as thirds can be typed. */
export function weighsHundred(items: readonly Pick<FinalItem, 'weight'>[]): boolean {
  return Math.abs(sumOf(items.map(({ weight }) => weight)) - 100) <= 0.01
}

/** A text that two item lists share exactly when they are scored on the same basis. */
export function itemsFingerprint(items: unknown): string {
  return JSON.stringify(
    listOf(items)
      .map(normalizeItem)
      .map((item) => ({ n: item.name, u: item.unit, m: item.maxScore, w: item.weight, t: item.table })),
  )
}
