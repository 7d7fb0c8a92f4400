/*
 * Turns the marks of one sign-in into what leaves the phone, and first says whether they may leave
 * at all. The objection check comes before the payload, which takes for granted that each point
 * has a mark. All three functions work on plain values and change nothing.
 */
import type { LessonAttendance } from '../../../shell/lessons/attendance.ts'
import type { LineUpClass } from '../line-up-class.ts'
import { coversClass, type LineUpPoint } from '../view.ts'
import type { LineUpMark, Marks } from './marks.ts'

export interface SignIn {
  group: LineUpClass
  points: readonly LineUpPoint[]
  marks: Marks
  date: string
}

/** Why the sign-in cannot be sent as it is. */
export function objectionTo(
  { group: { pupils }, points, marks, date }: SignIn,
  today: string,
): string | undefined {
  if (!coversClass(points, pupils)) return '队列与当前名单不一致，请返回列表核对，或重新建立队列'
  // Looks for a missing mark, not for absence: the photo shows unmarked heads as present, but that
  // does not count as checked.
  const open = points.filter(({ key }) => !marks.has(key)).length
  if (open > 0) return `还有 ${open} 人未核对，请逐个核对或明确点击全部到齐`
  // A set folds duplicates: 30 pupils with 29 different ids give 29 < 30 and stop the send.
  const uids = new Set(pupils.map(({ uid }) => uid))
  if (uids.has('') || uids.size < pupils.length)
    return '名单中有缺少或重复的学生编号，请先核对名单，再提交签到'
  // Dates of this fixed form sort as text in calendar order, so 2024-09-30 <= 2024-10-01 holds
  // without parsing.
  const isDay = /^\d{4}-\d{2}-\d{2}$/.test(date)
  return isDay && date <= today ? undefined : '签到日期不能晚于今天，请核对日期后再提交'
}

/** Who was away, for the other pages of the lesson. */
export function attendanceOf({ points, marks }: Pick<SignIn, 'points' | 'marks'>): LessonAttendance {
  const those = (mark: LineUpMark) =>
    points.filter(({ key }) => marks.get(key) === mark).map(({ key }) => ({ student_uid: key }))
  return { absent: those('假'), late: those('迟'), leave: [] }
}

/** The `rollcall` message: with every mark for a computer, as a list of exceptions for the phone alone. */
export function signInPayload({ group, points, marks, date }: SignIn) {
  const { className, classId, peClassId } = group
  const head = { date, className, classId, peClassId }
  const size = { total: points.length, rosterUids: group.pupils.map(({ uid }) => uid) }
  const marked = points.map(({ key, name }) => ({ key, name: name || key, status: marks.get(key) }))
  const rowsOf = (mark: LineUpMark) =>
    marked
      .filter(({ status }) => status === mark)
      .map(({ key, name }) => ({ student_uid: key, name, ...(group.local && { class_text: className }) }))
  const absent = rowsOf('假').map((row) => ({ ...row, reason: '队列签到未到' }))
  if (!group.local) return { ...head, mode: 'queue', ...size, marks: marked, absent }

  const late = rowsOf('迟')
  // Someone who is only late also makes it `exceptions`.
  const mode = absent.length + late.length > 0 ? 'exceptions' : 'all-present'
  return { ...head, mode, period: '队列签到', ...size, absent, late }
}
