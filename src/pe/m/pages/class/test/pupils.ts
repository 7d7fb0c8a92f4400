import type { StudentRow } from '../../../hub/records.ts'
import { studentUid } from '../../../recording/class/roster.ts'
import type { ClassTest, Pupil } from './class-test.ts'

export function pupilsOf(students: readonly StudentRow[]): Pupil[] {
  const uids = students.map(studentUid)
  return students.map((student, at) => {
    const { name, student_number, number, gender } = student
    const uid = uids[at] ?? ''
    return {
      uid,
      name: String(name ?? ''),
      number: String(student_number ?? number ?? ''),
      gender: { 1: '男', 2: '女' }[String(gender)] ?? String(gender ?? ''),
      certain: uid !== '' && uids.indexOf(uid) === uids.lastIndexOf(uid),
    }
  })
}

/** Whose turn it is after this student: the next one without a score, from the list's end on to its start. */
export function pupilAfter(
  pupils: readonly Pupil[],
  { rows }: Pick<ClassTest, 'rows'>,
  uid: string,
): Pupil | undefined {
  const at = pupils.findIndex((pupil) => pupil.uid === uid)
  const done = new Set(rows.map(({ student_uid }) => student_uid))
  return [...pupils.slice(at + 1), ...pupils.slice(0, at)].find(
    (pupil) => pupil.certain && !done.has(pupil.uid),
  )
}
