import { isSet } from '../../../kit/plain-data.ts'
import { scoreLevelOf } from '../../standard-file/words.ts'

/**
 * One project as the blank template has it: its cells under their header texts. Every way of importing ends
 * in such rows. Those made from files and AI replies also carry `manual_only`, `__source`, `__capability` and
 * `__thresholds`, the whole ladder, which then stands for the score columns.
 */
export type StandardSheetRow = Record<string, unknown>

/** A row of the structure sheet: key and value. */
export type StructurePair = readonly unknown[]

/** Follows the name of a project to which two tables give different results for one score. */
export const RUNG_CONFLICT = '同分档在多个来源中冲突'

/** Any value as trimmed text. A record of an AI reply may have a member `toString`, so it is never converted. */
export function cellText(value: unknown): string {
  if (value === undefined || value === null) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value).trim()
}

/** NaN for anything but a finite number or its text. What is blank is never 0. */
export function numberOf(value: unknown): number {
  const number = Number(cellText(value) || Number.NaN)
  return Number.isFinite(number) ? number : Number.NaN
}

/** A list as it is, a single value as a list of one, nothing as an empty one. */
export function asList(value: unknown): unknown[] {
  if (Array.isArray(value)) return value
  return isSet(value) ? [value] : []
}

/** Whether both say something, and not the same. */
export function contradict(one: unknown, other: unknown): boolean {
  return cellText(one) !== '' && cellText(other) !== '' && cellText(one) !== cellText(other)
}

/** Gives a row what a later one has in a column that it left empty. */
export function fillEmpty(held: StandardSheetRow, later: StandardSheetRow, column: string): void {
  if (!cellText(held[column]) && cellText(later[column])) held[column] = later[column]
}

export function projectNameOf(row: StandardSheetRow): string {
  return cellText(row['项目名称']) || cellText(row['项目'])
}

/** The columns such as "10分" that hold a value, in their order. */
export function scoreColumnsOf(row: StandardSheetRow): { header: string; raw: unknown; score: number }[] {
  return Object.entries(row).flatMap(([header, raw]) => {
    const score = scoreLevelOf(header.trim())
    return score === undefined || cellText(raw) === '' ? [] : [{ header, raw, score }]
  })
}

/** The row's pairs of raw value and score, unchecked. */
export function writtenLadderOf(row: StandardSheetRow): unknown[][] {
  const whole = row['__thresholds']
  if (!Array.isArray(whole)) return scoreColumnsOf(row).map(({ raw, score }) => [raw, score])
  return whole.map(asList)
}
