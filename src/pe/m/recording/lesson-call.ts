import type { Env } from '../../../kit/env/env.ts'
import { asMap, parseJson } from '../../../kit/plain-data.ts'
import type { MHub } from '../hub/mhub-api.ts'
import {
  attendanceKey,
  attendanceScope,
  type LessonAttendance,
  type LessonAttendanceConfirmation,
} from '../shell/lessons/attendance.ts'
import type { LessonContext } from '../shell/lessons/resolution.ts'
import type { HandOver, NumberedRecord } from './sending/hand-over.ts'
import { type Verdict, verdictOf } from './sending/receipts.ts'

/** The roll call that was noted for a lesson, and how far it has come. */
export interface LessonCall extends LessonAttendanceConfirmation {
  verdict: Verdict
}

export interface LessonCallWorld {
  env: Pick<Env, 'local'>
  hub: Pick<MHub, 'ownedKey' | 'receipt'>
  handOver: Pick<HandOver, 'has'>
}

/** The lesson's roll call; nothing where none was noted, the noted one never left the page, or was refused. */
export function standingCall(
  { env, hub, handOver }: LessonCallWorld,
  lesson: Pick<LessonContext, 'date' | 'lessonIdentity'>,
): LessonCall | undefined {
  const noted = asMap(parseJson(env.local.get(attendanceKey(lesson, hub)))) as
    | LessonAttendanceConfirmation
    | undefined
  const { qid, destination, date, leaving } = noted ?? {}
  if (!noted || !qid || !destination || date !== lesson.date) return undefined
  // A full phone gives up the receipts of booked records.
  if (!handOver.has({ qid })) return leaving ? undefined : { ...noted, verdict: 'committed' }
  const businessId = `attendance:lesson:hub:${qid}:${date}`
  const verdict = verdictOf({ qid, type: 'rollcall', destination, businessId }, hub.receipt(qid))
  return verdict !== 'failed' ? { ...noted, verdict } : undefined
}

/**
 * Notes who was at the lesson, for the other pages of the lesson. They believe it only with the computer's
 * receipt, so it may be noted as soon as the roll call is on its way: most teachers go on before the answer.
 */
export function noteLessonCall(
  { env: { local }, hub, handOver }: LessonCallWorld,
  lesson: LessonContext,
  { qid, binding, payload }: NumberedRecord<{ date: string; mode: string }>,
  attendance: LessonAttendance,
): void {
  const { absent, leave } = attendance
  const watching = leave.filter(({ kind }) => kind === '见习')
  const confirmation = {
    qid,
    destination: binding.destination,
    date: payload.date,
    mode: payload.mode,
    makeup: [
      ...absent.map(({ student_uid }) => ({ refKey: student_uid, kind: '缺勤' })),
      ...watching.map(({ student_uid }) => ({ refKey: student_uid, kind: '见习' })),
    ],
    scope: attendanceScope(lesson),
    attendance,
    ...(!handOver.has({ qid }) && { leaving: true }),
  }
  const key = attendanceKey(lesson, hub)
  const text = JSON.stringify(confirmation)
  if (local.get(key) !== text) local.withRoom(() => local.set(key, text))
  if (local.get(key) !== text) throw new Error('本节确认标记未能保存')
}
