/*
 * Turns ledger rows into three sorted tables: students by points, reasons by use, and students by
 * weekly gain. Rows are first narrowed by class and period, then summed under a key, then sorted.
 * The weekly comparison runs the student ranking twice and joins both results by the same key.
 * Nothing is stored, and the rows passed in are not changed.
 */
import { trimmed } from '../../../kit/plain-data.ts'
import { type StoredRow, tapsIn } from '../ledger.ts'
import { distinctIds, whole } from '../values.ts'
import { filterRows, type LedgerWindow, readDay, weekOf } from './periods.ts'
import { SHOP_RULE_ID } from './shop.ts'

export interface BoardOptions extends LedgerWindow {
  /** Leaves redemptions out, so that spending points costs nobody a place. */
  excludeShop?: boolean | undefined
  /** Students who have left the roster. */
  excludeUids?: readonly string[] | undefined
}

export interface BoardRow {
  student_uid: string
  student_name: string
  total: number
  count: number
}

export interface BreakdownRow {
  rule_id: string
  rule_name: string
  delta: number
  count: number
}

export interface ProgressRow {
  student_uid: string
  student_name: string
  thisWeek: number
  lastWeek: number
  diff: number
  count: number
}

/** The students by their points, then by their taps; equals stay in the order of their first rows. */
export function rankRows(rows: readonly StoredRow[], options: BoardOptions = {}): BoardRow[] {
  const removed = new Set(distinctIds(options.excludeUids))
  const counted = filterRows(rows, options).filter(
    (row) =>
      !removed.has(trimmed(row.student_uid)) &&
      !(options.excludeShop && trimmed(row.rule_id) === SHOP_RULE_ID),
  )
  // Sums come out in the order in which their keys first appeared, and the stable sort keeps that
  // order among equals.
  return sumsBy(counted, studentKey)
    .map(({ first, total, count }) => ({
      student_uid: trimmed(first.student_uid),
      student_name: trimmed(first.student_name),
      total,
      count,
    }))
    .sort((a, b) => b.total - a.total || b.count - a.count)
}

/** The reasons by how often they were given, then by how much they moved. */
export function ruleBreakdown(rows: readonly StoredRow[], options: LedgerWindow = {}): BreakdownRow[] {
  // A row without a rule id is grouped by its name; the prefix keeps such a name from merging with
  // an equal id.
  return sumsBy(filterRows(rows, options), (row) => trimmed(row.rule_id) || `name:${trimmed(row.rule_name)}`)
    .map(({ first, total, count }) => ({
      rule_id: trimmed(first.rule_id),
      rule_name: trimmed(first.rule_name) || trimmed(first.rule_id),
      delta: total,
      count,
    }))
    .sort((a, b) => b.count - a.count || Math.abs(b.delta) - Math.abs(a.delta))
}

/** The students by what they gained this week over last week. */
export function progressRank(
  rows: readonly StoredRow[],
  options: Omit<BoardOptions, 'from' | 'to'> & { today?: Date | string } = {},
): ProgressRow[] {
  const today = readDay(options.today)
  // An unreadable day gives an empty table instead of a comparison with the wrong week.
  if (!today) return []
  // The week is spread last, so it overrides any bounds that slip in with the options.
  const boardOf = (weeksBack: number) =>
    new Map(rankRows(rows, { ...options, ...weekOf(today, weeksBack) }).map((row) => [studentKey(row), row]))
  const [current, before] = [boardOf(0), boardOf(1)]
  // Students with rows only last week are appended, or those who gained nothing since would
  // vanish: 5 points last week and none now give -5.
  return [...current, ...[...before].filter(([key]) => !current.has(key))]
    .map(([key, { student_uid, student_name }]) => {
      // A student missing from this week's board counts as 0 points and 0 taps.
      const { total: thisWeek = 0, count = 0 } = current.get(key) ?? {}
      const lastWeek = before.get(key)?.total ?? 0
      return { student_uid, student_name, thisWeek, lastWeek, diff: thisWeek - lastWeek, count }
    })
    .sort((a, b) => b.diff - a.diff || b.thisWeek - a.thisWeek || b.count - a.count)
}

/**
 * Rows without a student id are joined by name, so two such students of the same name share one
 * sum.
 */
function studentKey(row: StoredRow): string {
  return trimmed(row.student_uid) || `name:${trimmed(row.student_name)}`
}

/**
 * The first row of each key is kept, because the tables take their ids and names from it; a later
 * change of name does not show.
 */
function sumsBy(rows: readonly StoredRow[], keyOf: (row: StoredRow) => string) {
  const sums = new Map<string, { first: StoredRow; total: number; count: number }>()
  for (const row of rows) {
    const key = keyOf(row)
    const sum = sums.get(key) ?? { first: row, total: 0, count: 0 }
    sum.total += whole(row.delta)
    sum.count += tapsIn(row)
    sums.set(key, sum)
  }
  return [...sums.values()]
}
