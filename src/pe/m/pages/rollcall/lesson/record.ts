import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import {
  attendanceConfirmed,
  attendanceKey,
  attendanceScope,
  type LessonAttendanceConfirmation,
} from '../../../shell/lessons/attendance.ts'
import type { LessonContext } from '../../../shell/lessons/resolution.ts'
import { type Mark, type Marks, simpleMark } from '../marking/marks.ts'
import type { SentRollCall } from '../records/message.ts'

/** The roll call of a lesson that the computer has in its books. */
export interface ConfirmedCall {
  allPresent: boolean
  marks: Marks
}

type Hub = Pick<MHub, 'ownedKey' | 'receipt'>

/**
 * Notes who was at the lesson, for the other pages of the lesson. They believe it only with the computer's
 * receipt, so it may be noted as soon as the roll call is on its way: most teachers go on before the answer.
 */
export function noteAttendance(
  { local }: Pick<Env, 'local'>,
  hub: Pick<MHub, 'ownedKey'>,
  lesson: LessonContext,
  { qid, binding, payload }: SentRollCall,
): void {
  const { date, mode } = payload
  const { absent, late, leave } =
    payload.mode === 'exceptions' ? payload : { absent: [], late: [], leave: [] }
  const watching = leave.filter(({ kind }) => kind === '见习')
  const confirmation = {
    qid,
    destination: binding.destination,
    date,
    mode,
    makeup: [
      ...absent.map(({ student_uid }) => ({ refKey: student_uid, kind: '缺勤' })),
      ...watching.map(({ student_uid }) => ({ refKey: student_uid, kind: '见习' })),
    ],
    scope: attendanceScope(lesson),
    attendance: {
      absent,
      late,
      leave: leave.map(({ student_uid, kind }) => ({ student_uid, kind })),
    },
  }
  const key = attendanceKey(lesson, hub)
  const text = JSON.stringify(confirmation)
  if (local.get(key) !== text) local.withRoom(() => local.set(key, text))
  if (local.get(key) !== text) throw new Error('本节确认标记未能保存')
}

/** The lesson's roll call, once the computer has proven it; nothing for anything in doubt. */
export function readConfirmed(
  { local }: Pick<Env, 'local'>,
  hub: Hub,
  lesson: LessonContext,
): ConfirmedCall | undefined {
  try {
    const stored = JSON.parse(local.get(attendanceKey(lesson, hub)) ?? 'null')
    const { qid, destination, date, scope, mode, attendance } =
      (stored as Partial<LessonAttendanceConfirmation> | null) ?? {}
    if (!qid || !destination || date !== lesson.date) return undefined
    if (scope !== undefined && scope !== attendanceScope(lesson)) return undefined
    const sent = { qid, binding: { destination }, payload: { date } }
    if (!attendanceConfirmed(sent, hub.receipt(qid))) return undefined
    return { allPresent: mode === 'all-present', marks: marksOf(attendance) }
  } catch {
    return undefined
  }
}

function marksOf(attendance: LessonAttendanceConfirmation['attendance'] | undefined): Marks {
  const { absent = [], late = [], leave = [] } = attendance ?? {}
  const away = ({ kind }: { kind: string }): Mark => ({
    state: kind === '见习' ? '见习' : '请假',
    reason: '',
    returnDate: '',
  })
  return new Map([
    ...absent.map(({ student_uid }) => [student_uid, simpleMark('缺勤')] as const),
    ...late.map(({ student_uid }) => [student_uid, simpleMark('迟到')] as const),
    ...leave.map((row) => [row.student_uid, away(row)] as const),
  ])
}
