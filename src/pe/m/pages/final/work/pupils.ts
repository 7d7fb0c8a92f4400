import { textOf } from '../../../../../kit/plain-data.ts'
import type { StudentRow } from '../../../hub/records.ts'
import { studentKey, studentUid } from '../../../recording/class/roster.ts'
import { PE_ENTRY_PICKER, type StudentSort } from '../../../score-entry/controls/entry-picker.ts'

/** A student of the class, as the page names and scores them. */
export interface Pupil {
  /** The id or, without one, the name. */
  key: string
  uid: string
  name: string
  number: string
  /** What the standard's tables are keyed by. */
  sex: string
  /** Nobody else in the class has this key. */
  certain: boolean
  student: StudentRow
}

const SEXES = new Map([
  ['1', '男'],
  ['2', '女'],
])

export function pupilsOf(students: readonly StudentRow[], displayName: (name: unknown) => string): Pupil[] {
  const keys = students.map(studentKey)
  return students.map((student) => {
    const key = studentKey(student)
    const sex = textOf(student.gender || student['sex'])
    return {
      key,
      uid: studentUid(student),
      name: displayName(student.name),
      number: textOf(student.student_number),
      sex: SEXES.get(sex) ?? sex,
      certain: key !== '' && keys.indexOf(key) === keys.lastIndexOf(key),
      student,
    }
  })
}

/** Students who compare equal, as those without numbers do, keep the roster's order. */
export function sortPupils(pupils: readonly Pupil[], sort: StudentSort): Pupil[] {
  return [...pupils].sort((a, b) => PE_ENTRY_PICKER.compareStudents(a.student, b.student, sort))
}

/** The name, after the number where somebody else in the class has the same. */
export function distinctName(pupil: Pupil, pupils: readonly Pupil[]): string {
  const hasNamesake = pupils.some((other) => other !== pupil && other.name === pupil.name)
  return hasNamesake && pupil.number ? `${pupil.number}号 ${pupil.name}` : pupil.name
}
