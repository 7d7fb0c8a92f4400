/*
 * Makes the header and the rows of the national upload. `nationalHeaderFor` picks the layout from
 * the stages of all students, and that header should be passed to `nationalRowAoa` for each of
 * them, because the result cells follow it and default to the primary layout.
 */
import { nationalSegOfGrade } from '../items.ts'
import type { FitnessDetailRecord } from '../record.ts'
import { nationalHeader, resultCells } from '../sheets/national-columns.ts'
import type { Cell } from './cell.ts'

/** The header of a primary school's upload. */
export const NATIONAL_HEADER: readonly string[] = nationalHeader('primary')

/** The header of the national upload for these students. */
export function nationalHeaderFor(records: readonly FitnessDetailRecord[]): {
  seg: 'primary' | 'jh' | 'mix'
  header: string[]
} {
  const stages = new Set(records.map((record) => nationalSegOfGrade(record.grade ?? 0)))
  // Without a junior student the answer is `primary`, even for an empty list; grades 6 and 7
  // together give `mix`.
  const seg = !stages.has('jh') ? 'primary' : stages.has('primary') ? 'mix' : 'jh'
  return { seg, header: nationalHeader(seg) }
}

/** A student's row of the national upload: raw results only. */
export function nationalRowAoa(
  record: FitnessDetailRecord,
  schoolShort?: string | null,
  header?: readonly string[] | null,
): Cell[] {
  const { class_no: classNo, student_uid: uid } = record
  const grade = Number(record.grade ?? 0)
  const stage = nationalSegOfGrade(grade)
  const isCompulsory = stage === 'primary' || stage === 'jh'
  const gradeWord = grade > 9 ? grade : '一二三四五六七八九'.charAt(Math.max(grade, 1) - 1)
  // For grade 5 and class 2 the class code is 502 and the class name ends in `五2班`. The pattern
  // with an optional G gives every student number exactly one leading G.
  return [
    stage === null ? '' : gradeCode(grade),
    isCompulsory && classNo ? grade * 100 + classNo : '',
    `${schoolShort || '学校'}${gradeWord}${classNo ?? ''}班`,
    uid ? String(uid).replace(/^G?/, 'G') : '',
    record.ethnic ?? '',
    record.match?.name ?? '',
    record.gender ?? '',
    record.birth_serial ?? '',
    record.address ?? '',
    ...resultCells(record, header ?? NATIONAL_HEADER, isCompulsory ? stage : null),
  ]
}

function gradeCode(grade: number): number {
  if (grade <= 12) return grade + 10
  return grade === 13 ? 41 : 43
}
