import { textOf } from '../../../../../kit/plain-data.ts'
import { appliesTo, type EntranceProject } from '../../../../entrance/standard.ts'
import type { StudentRow } from '../../../hub/records.ts'
import { studentKey, studentUid } from '../../../recording/class/roster.ts'

export type Sex = '男' | '女'

/** A row of the roster, with what the page reads of it. */
export interface Pupil extends StudentRow {
  refKey: string
  /** Empty for a student who is known by name alone. */
  uid: string
  number: string
  sex: Sex | undefined
  /** Another student has the same name. */
  hasNamesake: boolean
  /** Nobody else could be meant by the key. */
  certain: boolean
}

export interface Pupils {
  /** In the roster's order. */
  readonly all: readonly Pupil[]
  /** Nothing also where the key could mean several. */
  byKey(key: string): Pupil | undefined
  /** Whose a record is. One without an id belongs to a student without one. */
  ownerOf(record: { student_uid: string; name: string }): Pupil | undefined
}

export const sexOf = (value: unknown): Sex | undefined =>
  value === '男' || value === '女' ? value : undefined

/** A student whose sex is not known may take every project. */
export function mayTake({ sex }: Pupil, project: EntranceProject): boolean {
  return !sex || appliesTo(project, sex)
}

/** The name, after the number where somebody else in the class has the same. */
export const distinctName = ({ name, number, hasNamesake }: Pupil): string =>
  hasNamesake && number ? `${number}号 ${name}` : name

export function pupilsOf(students: readonly StudentRow[]): Pupils {
  const keys = students.map(studentKey)
  const names = students.map(({ name }) => textOf(name))
  const isRepeated = (list: readonly string[], one: string) => list.indexOf(one) !== list.lastIndexOf(one)
  const all = students.map((student): Pupil => {
    const [refKey, uid, name] = [studentKey(student), studentUid(student), textOf(student.name)]
    const hasNamesake = isRepeated(names, name)
    return {
      ...student,
      refKey,
      uid,
      name,
      number: textOf(student.student_number),
      sex: sexOf(student.gender),
      hasNamesake,
      certain: !isRepeated(keys, refKey) && (uid !== '' || !hasNamesake),
    }
  })
  const known = new Map(all.filter(({ certain }) => certain).map((pupil) => [pupil.refKey, pupil]))
  return {
    all,
    byKey: (key) => known.get(key),
    ownerOf({ student_uid, name }) {
      const pupil = known.get(student_uid || name)
      return pupil?.uid === student_uid ? pupil : undefined
    },
  }
}
