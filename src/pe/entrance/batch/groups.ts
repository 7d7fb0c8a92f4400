import { entryOf, setEntry, textOf } from '../../../kit/plain-data.ts'
import type { AnalyzedRecord } from '../record.ts'
import { extremesOf, mean, numbersOf } from '../scoring/numbers.ts'

export interface Totals {
  count: number
  /** How many have a total; the others are pending and enter no figure. */
  valid: number
  pending: number
  average: number | null
  max: number | null
  min: number | null
}

export interface GroupRow extends Totals {
  label: string
}

export function totalsOf(students: readonly AnalyzedRecord[]): Totals {
  const totals = numbersOf(students.map((student) => student.total))
  return {
    count: students.length,
    valid: totals.length,
    pending: students.length - totals.length,
    average: mean(totals),
    ...extremesOf(totals),
  }
}

/** One row for each class or grade. */
export function grouped(students: readonly AnalyzedRecord[], field: 'className' | 'grade'): GroupRow[] {
  const groups = studentsBy(students, (student) => textOf(student[field] || '未填写'))
  return Object.entries(groups).map(([label, members]) => ({ label, ...totalsOf(members) }))
}

/** Keys that are whole numbers come first and ascend, as grades should; the others follow as they were met. */
export function studentsBy(
  students: readonly AnalyzedRecord[],
  keyOf: (student: AnalyzedRecord) => string,
): Record<string, [AnalyzedRecord, ...AnalyzedRecord[]]> {
  const groups: Record<string, [AnalyzedRecord, ...AnalyzedRecord[]]> = {}
  for (const student of students) {
    const key = keyOf(student)
    const members = entryOf(groups, key)
    if (members) members.push(student)
    else setEntry(groups, key, [student])
  }
  return groups
}
