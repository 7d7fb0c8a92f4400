import { textOf } from '../../../../kit/plain-data.ts'
import type { StudentRow } from '../../hub/records.ts'
import { type Likeness, likenessIn, studentNumber } from '../../recording/class/namesakes.ts'
import { studentUid } from '../../recording/class/roster.ts'

/** A student as the list shows and finds one. */
export interface Entry {
  /** Empty for a student whom no record can name. */
  key: string
  name: string
  number: string
  /** Says that a classmate has the same number or name. */
  note: string
  /** What a search text is looked for in. */
  haystack: string
}

const NOTES: Readonly<Record<Likeness, string>> = {
  number: '同学号记录待核对，请在电脑名册确认学生身份',
  name: '同名学生，请按学号和班级编号逐人核对',
}

const INDEX_FROM = { students: 16, letters: 3 }

export function entriesOf(students: readonly StudentRow[]): Entry[] {
  const likenessOf = likenessIn(students)
  return students.map((student) => {
    const [name, number] = [textOf(student.name), studentNumber(student)]
    const likeness = likenessOf(student)
    const haystack = `${name}${number}${textOf(student.id)}`.toLowerCase()
    return { key: studentUid(student), name, number, note: likeness ? NOTES[likeness] : '', haystack }
  })
}

/** The letter that a name is filed under; `reading` is its pinyin, where that is known. */
export function letterOf(name: string, reading: string | undefined): string {
  return /^[a-z]/i.exec(reading || name)?.[0].toUpperCase() ?? '#'
}

/** Whether a class is long enough to be worth an index. */
export const mayHaveIndex = (entries: readonly Entry[]): boolean => entries.length >= INDEX_FROM.students

/** The index's letters, from those of all students; none where it would not help. */
export function indexOf(letters: readonly string[]): string[] {
  const distinct = [...new Set(letters)].sort()
  return letters.length >= INDEX_FROM.students && distinct.length >= INDEX_FROM.letters ? distinct : []
}
