import { fieldsOf, textOf } from '../../kit/plain-data.ts'

export interface ClassToolsRosterRow {
  student_uid: string
  name: string
  student_number: string
}

/** Stands in for a student where no roster is at hand. */
export interface ClassToolsNumberRow {
  number: number
}

export type Participant = ClassToolsRosterRow | ClassToolsNumberRow

const MOST_STUDENTS = 500
const MOST_NUMBERS = 200

/** The students in their order, each known beyond doubt; fails otherwise, with words for the teacher. */
export function roster(students: unknown): ClassToolsRosterRow[] {
  if (!Array.isArray(students) || students.length > MOST_STUDENTS) throw new Error('名单人数无效')
  const seen = new Set<string>()
  return students.map((student) => {
    const text = (member: string) => textOf(fieldsOf(student)[member]).trim()
    const [uid, name] = [text('student_uid'), text('name')]
    if (!uid || !name || uid.length > 128 || name.length > 80 || seen.has(uid)) {
      throw new Error('名单身份缺失或重复，请重新获取班级名单')
    }
    seen.add(uid)
    return { student_uid: uid, name, student_number: text('student_number').slice(0, 32) }
  })
}

/** The numbers from the first to the last. */
export function numbers(from: number | string, to: number | string): ClassToolsNumberRow[] {
  const [first, last] = [Number(from), Number(to)]
  const count = last - first + 1
  if (!Number.isInteger(first) || !Number.isInteger(last) || first < 1 || count < 1 || count > MOST_NUMBERS) {
    throw new Error('请输入 1 至 200 个连续数字')
  }
  return Array.from({ length: count }, (_, at) => ({ number: first + at }))
}

/** Whether everybody who was sent is still in the class, under the same name. */
export function sameRoster(sent: unknown, current: unknown): boolean {
  try {
    const names = new Map(roster(current).map(({ student_uid, name }) => [student_uid, name]))
    return roster(sent).every(({ student_uid, name }) => names.get(student_uid) === name)
  } catch {
    return false
  }
}

/** What a round of picks remembers of a participant. */
export function keyOf(participant: Participant): string {
  const { student_uid, number } = fieldsOf(participant)
  return textOf(student_uid) || textOf(number)
}
