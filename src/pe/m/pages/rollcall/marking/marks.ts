import type { StudentRow } from '../../../hub/records.ts'
import { studentKey, studentUid } from '../../../recording/class/roster.ts'

/** What a student can be instead of present. 见习: there without taking part. */
export type Away = '缺勤' | '迟到' | '请假' | '见习'
export type Attendance = '到齐' | Away

export interface Mark {
  state: Away
  /** Of leave and observation. */
  reason: string
  /** Of leave: when the student is expected back, or empty. */
  returnDate: string
}

/** By student key. Whoever has no mark is present. */
export type Marks = ReadonlyMap<string, Mark>

/** A student as roll calls name and show them. */
export interface Pupil {
  /** Names the student in marks and drafts. */
  key: string
  /** Names the student in records; empty where that would be a guess. */
  uid: string
  name: string
  number: string
  className: string
}

export const NO_MARKS: Marks = new Map()

export const stateOf = (marks: Marks, { key }: Pick<Pupil, 'key'>): Attendance =>
  marks.get(key)?.state ?? '到齐'

export const simpleMark = (state: '缺勤' | '迟到'): Mark => ({ state, reason: '', returnDate: '' })

export function leaveMark(state: '请假' | '见习', reason: string, returnDate = ''): Mark {
  return { state, reason: reason.trim() || '未填原因', returnDate: state === '请假' ? returnDate : '' }
}

/** Present again without a mark. */
export function withMark(marks: Marks, key: string, mark?: Mark): Marks {
  const next = new Map(marks)
  if (mark) next.set(key, mark)
  else next.delete(key)
  return next
}

export function countStates(marks: Marks, pupils: readonly Pupil[]): Record<Attendance, number> {
  const counts = { 到齐: 0, 缺勤: 0, 迟到: 0, 请假: 0, 见习: 0 }
  for (const pupil of pupils) counts[stateOf(marks, pupil)]++
  return counts
}

/** Who has to make up for what the class did today. */
export function makeupOf(marks: Marks, pupils: readonly Pupil[]): { pupil: Pupil; kind: '缺勤' | '见习' }[] {
  const kinds = ['缺勤', '见习'] as const
  return kinds.flatMap((kind) =>
    pupils.filter((pupil) => stateOf(marks, pupil) === kind).map((pupil) => ({ pupil, kind })),
  )
}

/** The student as a row of the class; one without a class name of their own takes the page's. */
export function pupilOf(student: StudentRow, className: string): Pupil {
  const { name, student_number, number } = student as StudentRow & { number?: unknown }
  return {
    key: studentKey(student),
    uid: studentUid(student),
    name: String(name ?? ''),
    number: String(student_number ?? number ?? ''),
    className: student.className || className,
  }
}
