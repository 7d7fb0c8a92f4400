import { textOf } from '../../../../kit/plain-data.ts'
import type { StudentRow } from '../../hub/records.ts'

/** What a student shares with a classmate. The number weighs more, and is named when both are shared. */
export type Likeness = 'number' | 'name'

export const studentNumber = (student: StudentRow): string =>
  (textOf(student.student_number) || textOf(student['number'])).trim()

/** Tells of each student of this class whether a classmate could be taken for them. */
export function likenessIn(students: readonly StudentRow[]): (student: StudentRow) => Likeness | undefined {
  const nameOf = ({ name }: StudentRow) => textOf(name).trim()
  const [numbers, names] = [repeated(students.map(studentNumber)), repeated(students.map(nameOf))]
  return (student) => {
    if (numbers.has(studentNumber(student))) return 'number'
    return names.has(nameOf(student)) ? 'name' : undefined
  }
}

function repeated(texts: readonly string[]): Set<string> {
  return new Set(texts.filter((text, at) => text && texts.indexOf(text) < at))
}
