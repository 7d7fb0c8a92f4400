/*
 * Turns analyzed records into one history for each student. The records are grouped by a personal
 * key, put in date order and reduced to trend points. The latest test supplies the ability chart,
 * and progress is added once two tests have a total.
 */
import { clamp } from '../../../kit/numbers.ts'
import { setEntry, textOf } from '../../../kit/plain-data.ts'
import type { AnalyzedRecord, Capabilities, RawMap } from '../record.ts'
import { chartOf } from '../total/abilities.ts'
import { studentsBy } from './groups.ts'

export interface TrendPoint {
  date: string
  batch: string
  total: number | null
  max_score: number | null
  raw: RawMap
}

export interface Individual {
  student_uid: string | number
  name: string | undefined
  className: string | undefined
  /** Oldest first. */
  trend: TrendPoint[]
  /** Those of the latest test; `progress` is 50 for a student who stands where they started. */
  capabilities: Capabilities
}

/** Each student's tests over time, by the student's key. */
export function buildIndividuals(students: readonly AnalyzedRecord[]): Record<string, Individual> {
  const individuals: Record<string, Individual> = {}
  for (const [key, tests] of Object.entries(studentsBy(students, personKey))) {
    // Read before the sort, so name and class come from the record met first, not from the latest.
    const [{ student_uid, name, className }] = tests
    // Undated tests come first; equal dates keep their order.
    tests.sort((a, b) => compareDates(a.test_date || '', b.test_date || ''))
    const trend = tests.map(pointOf)
    const capabilities = chartOf(tests.at(-1)?.capabilities ?? {})
    const totalled = trend.filter((point) => point.total !== null)
    if (totalled.length >= 2) capabilities['progress'] = progressOf(totalled[0], totalled.at(-1))
    setEntry(individuals, key, { student_uid: student_uid || key, name, className, trend, capabilities })
  }
  return individuals
}

function personKey({ student_uid, className, studentId, name }: AnalyzedRecord): string {
  const uid = textOf(student_uid)
  if (uid) return uid
  const classText = textOf(className).trim()
  const id = textOf(studentId).trim()
  // The prefixes keep a student number from matching an equal name.
  return id ? `s:${classText}|${id}` : `n:${classText}|${textOf(name).trim()}`
}

function compareDates(a: string, b: string): number {
  return Number(a > b) - Number(a < b)
}

function pointOf({ test_date, batch, total, max_score, raw }: AnalyzedRecord): TrendPoint {
  return { date: test_date || '', batch: batch || '', total, max_score, raw }
}

function progressOf(first: TrendPoint | undefined, last: TrendPoint | undefined): number | null {
  const before = shareOf(first)
  const after = shareOf(last)
  if (before === null || after === null) return null
  // From 20 of 40 to 30 of 40 the share rises by 0.25, which gives 75. A change of half the full
  // total already reaches 0 or 100.
  return clamp(Math.round(50 + (after - before) * 100), 0, 100)
}

function shareOf(point: TrendPoint | undefined): number | null {
  // A full total of null or 0 gives no share, which also avoids dividing by zero.
  return point?.max_score && point.total !== null ? point.total / point.max_score : null
}
