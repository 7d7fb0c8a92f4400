import { textOf } from '../../kit/plain-data.ts'
import { digitOf } from '../class-key.ts'
import type { FitnessTask } from './task.ts'

/** A row of the computer's roster. */
export interface RosterRow {
  classId?: unknown
  className?: unknown
  class_name?: unknown
  class_text?: unknown
  name?: unknown
  student_uid?: unknown
}

/** One student's results in a fitness batch. */
export interface DetailRecord {
  items?: Readonly<Record<string, { raw?: unknown } | null | undefined>> | undefined
  student_uid?: unknown
  name?: unknown
  class_text?: unknown
  match?: { name?: unknown; class_text?: unknown } | null | undefined
}

export interface FitnessTaskProgress {
  ingested: number
  total: number
}

/** One key for 五(3), 五年级3班 and 五3. */
export function normClassText(value: unknown): string {
  return textOf(value)
    .trim()
    .replace(/[(（]\s*(\d+)\s*[)）]/, '年级$1')
    .replace(/^[一二三四五六七八九]/, (digit) => String(digitOf(digit)))
    .replace(/年级|班|\s+/g, '')
    .toLowerCase()
}

/** Nobody for a task that names no class. */
export function classStudents(
  { classId, class_text }: FitnessTask,
  roster: readonly RosterRow[],
): RosterRow[] {
  if (classId) return roster.filter((row) => textOf(row?.classId) === String(classId))
  const key = normClassText(class_text)
  return key ? roster.filter((row) => row && classKey(row) === key) : []
}

/** How many of the class have a result in one of the task's items. */
export function countProgress(
  task: FitnessTask,
  roster: readonly RosterRow[],
  records: readonly DetailRecord[],
): FitnessTaskProgress {
  const students = classStudents(task, roster)
  const known = new Set(students.map(({ student_uid }) => textOf(student_uid)).filter(Boolean))
  const ids = new Set<string>()
  const names = new Set<string>()
  for (const record of records.filter((one) => counts(task, one))) {
    const id = textOf(record.student_uid)
    const name = blankFree(record.match?.name || record.name)
    // By name it would count for a namesake as well.
    if (known.has(id)) ids.add(id)
    else if (name) names.add(`${name} ${normClassText(record.class_text || record.match?.class_text)}`)
  }
  const tested = students.filter(
    (row) => ids.has(textOf(row.student_uid)) || names.has(`${blankFree(row.name)} ${classKey(row)}`),
  )
  return { ingested: tested.length, total: students.length }
}

function counts(task: FitnessTask, record: DetailRecord): boolean {
  const items = record?.items ?? {}
  const keys = Array.isArray(task.items) ? task.items : Object.keys(items)
  return keys.some((key) => (items[key]?.raw ?? null) !== null)
}

const blankFree = (value: unknown) => textOf(value).replace(/\s+/g, '')
const classKey = (row: RosterRow) => normClassText(row.className || row.class_name || row.class_text)
