import { textOf } from '../../../kit/plain-data.ts'
import { dayOf } from '../results.ts'
import type { TeamMemberRow } from '../store/rows.ts'
import { classKeyOf, isWholeKey } from './class-key.ts'

/** A leave as the class side records it. */
export interface ClassLeaveRecord {
  leave_id?: string
  status?: string
  remark?: string
  type?: string
  start_date?: string
  date?: string
  end_date?: string
  date_end?: string
  student_name?: string
  name?: string
  student_uid?: string
  class_name?: string
  class_id?: string | number
  reason?: string
}

type Id = string | number

export interface Rosters {
  students: readonly { student_uid?: Id; source_id?: Id; id?: Id; name?: string; className?: string }[]
  classes: readonly { id?: Id; class_id?: Id; name?: string }[]
  members: readonly TeamMemberRow[]
}

/** First and last day, the right way round; nothing without a first day. */
export function daysOf(leave: ClassLeaveRecord): { first: string; last: string } | undefined {
  const start = dayOf(leave.start_date || leave.date)
  const end = dayOf(leave.end_date || leave.date_end) || start
  if (!start) return undefined
  return start <= end ? { first: start, last: end } : { first: end, last: start }
}

/** An open leave from school. One from a lesson's roll call excuses that lesson only, and who watches is there. */
export function isLinkableLeave(
  leave: ClassLeaveRecord | null | undefined,
): leave is ClassLeaveRecord & { leave_id: string } {
  if (!leave?.leave_id || leave.status === '已销假' || leave.status === '已取消') return false
  return leave.remark !== '体育课点名回流' && leave.type !== '见习' && daysOf(leave) !== undefined
}

export const nameOn = (leave: ClassLeaveRecord): string => textOf(leave.student_name || leave.name).trim()

/** The student's member rows, one for each team, or why there are none. */
export function membersOnLeave(
  leave: ClassLeaveRecord,
  { students, classes, members }: Rosters,
): TeamMemberRow[] | 'noClass' | 'ambiguous' | 'notInTeam' {
  const student = students.find((one) => isAmong(leave.student_uid, [one.student_uid, one.source_id, one.id]))
  const name = student?.name || nameOn(leave)
  const classText =
    student?.className ||
    textOf(leave.class_name).trim() ||
    classes.find((one) => isAmong(leave.class_id, [one.id, one.class_id]))?.name
  const key = classKeyOf(classText)
  if (!isWholeKey(key)) return 'noClass'

  const namesakes = students
    .filter((one) => one.name === name && classKeyOf(one.className) === key)
    .map((one) => textOf(one.student_uid || one.source_id || one.id || one.name))
  if (new Set(namesakes).size > 1) return 'ambiguous'

  const found = members.filter((one) => one.name === name && classKeyOf(one.class_text) === key)
  if (found.length === 0) return 'notInTeam'
  // Only a roster can tell that two members of one name and class are one student.
  return found.length > 1 && students.length === 0 ? 'ambiguous' : found
}

const isAmong = (id: Id | undefined, ids: (Id | undefined)[]) =>
  textOf(id) !== '' && ids.some((one) => textOf(one) === textOf(id))
