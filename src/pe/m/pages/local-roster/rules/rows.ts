import { groupBy } from '../../../../../kit/group-by.ts'
import { setEntry } from '../../../../../kit/plain-data.ts'

/** A student as a list or a file gives one, before there is a `uid`. Trimmed; empty where nothing is given. */
export interface RosterImportRow {
  name: string
  className: string
  number: string
  gender: string
  grade: string
}

export interface RosterReview {
  /** True exactly when there is no issue. */
  ok: boolean
  rows: RosterImportRow[]
  /** For the teacher, in the order found. */
  issues: string[]
  /** How many rows each class has, by its name as written. */
  classes: Record<string, number>
}

export const MOST_IN_CLASS = 200
export const MOST_TABLES = 20
export const MOST_ROWS = 1000
export const MOST_COLUMNS = 40

export function reviewOf(rows: RosterImportRow[], issues: string[]): RosterReview {
  return { ok: issues.length === 0, rows, issues, classes: countClasses(rows.map((row) => row.className)) }
}

/** How often each name occurs. Names that are whole numbers come first, rising; the others as they appear. */
export function countClasses(names: readonly string[]): Record<string, number> {
  const classes: Record<string, number> = {}
  for (const [name, { length }] of groupBy(names, (name) => name)) setEntry(classes, name, length)
  return classes
}
