import type { Env } from '../../../kit/env/env.ts'
import { asMap, parseJson } from '../../../kit/plain-data.ts'
import type { MHub } from '../hub/mhub-api.ts'
import {
  attendanceKey,
  attendanceScope,
  type LessonAttendance,
  type LessonAttendanceConfirmation,
} from '../shell/lessons/attendance.ts'
import { identityOf, isOfClass, type LessonContext, lessonOfIdentity } from '../shell/lessons/resolution.ts'
import type { EffectiveLesson } from '../shell/schedule/days.ts'
import type { ClassAddress } from './class/roster.ts'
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

/** A roll call that the class has on a day. */
export interface CallOfDay extends LessonCall {
  lessonIdentity: string
  /** Without an id where the class was called without a lesson. */
  lesson: EffectiveLesson
}

/** Stands in place of the lesson where a class is called without one. */
export function withoutLesson({ className, classId, peClassId }: ClassAddress, date: string): LessonContext {
  return {
    version: 1,
    date,
    scheduleId: '',
    lessonIdentity: identityOf({ classId, className }),
    className,
    rosterClassId: classId,
    peClassId,
    accountId: '',
    workspaceId: '',
  }
}

/** The roll calls of the class on that day, as far as this phone has handed them in. `keys` are those of the storage. */
export function callsOfDay(
  world: LessonCallWorld,
  { className, classId }: Pick<ClassAddress, 'className' | 'classId'>,
  date: string,
  keys: readonly string[] = world.env.local.keys(),
): CallOfDay[] {
  // No key holds a line break: around it stands what all keys of the day have in common.
  const [start = '', end = ''] = attendanceKey({ date, lessonIdentity: '\n' }, world.hub).split('\n')
  return keys.flatMap((key) => {
    if (!key.startsWith(start) || !key.endsWith(end)) return []
    const lessonIdentity = key.slice(start.length, key.length - end.length)
    const lesson = lessonOfIdentity(lessonIdentity)
    if (!isOfClass(lesson, { className, rosterClassId: classId })) return []
    const call = standingCall(world, { date, lessonIdentity })
    return call ? [{ ...call, lessonIdentity, lesson }] : []
  })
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
 * receipt, so it may be noted as soon as the roll call is on its way: most teachers go on before the answer. To be
 * called before it leaves, for the app may end right then, and again when it has.
 */
export function noteLessonCall(
  world: LessonCallWorld,
  lesson: LessonContext,
  { qid, binding, payload }: NumberedRecord<{ date: string; mode: string }>,
  attendance: LessonAttendance,
): void {
  const { env, hub, handOver } = world
  const { local } = env
  // One that may never leave must not stand in place of one that has.
  if (!handOver.has({ qid }) && standingCall(world, lesson)) return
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
