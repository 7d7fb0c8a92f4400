import type { Env } from '../../../../kit/env/env.ts'
import { type Fields, fieldsOf } from '../../../../kit/plain-data.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { BusinessReceipt } from '../../hub/records.ts'
import type { LessonContext } from './resolution.ts'

type Student = { student_uid: string }

/** Who was away from a lesson, or came late. */
export interface LessonAttendance {
  absent: Student[]
  late: Student[]
  /** `kind`: on leave, or there without taking part. */
  leave: (Student & { kind: string })[]
}

/** A lesson's roll call, noted as it leaves the phone. It proves nothing without the computer's receipt. */
export interface LessonAttendanceConfirmation {
  qid: string
  destination: string
  date: string
  mode: unknown
  makeup: unknown
  /** From `attendanceScope`. */
  scope: string
  attendance: LessonAttendance
  /** Its page was just handing it over: it may never have got away. */
  leaving?: true
}

/** A roll call as it was handed to the outbox. */
export interface SentRollCall {
  qid: string
  binding: { destination: string }
  payload: Fields
}

type Hub = Pick<MHub, 'draftScope' | 'localDate' | 'ownedKey' | 'receipt'>

export function attendanceKey(
  context: Pick<LessonContext, 'date' | 'lessonIdentity'> | null | undefined,
  hub: Pick<Hub, 'ownedKey'>,
): string {
  if (!context) return ''
  return hub.ownedKey(`pe-m-lesson-rollcall-confirmed.v1:${context.date}:${context.lessonIdentity}`)
}

export function attendanceScope(context: LessonContext): string {
  const { accountId, workspaceId, rosterClassId, peClassId, date, scheduleId, lessonIdentity } = context
  return JSON.stringify([accountId, workspaceId, rosterClassId, peClassId, date, scheduleId, lessonIdentity])
}

/** Whether the receipt proves that this very roll call is in the computer's books. */
export function attendanceConfirmed(
  sent: SentRollCall,
  receipt: BusinessReceipt | null | undefined,
): boolean {
  return (
    receipt?.qid === sent.qid &&
    receipt.type === 'rollcall' &&
    receipt.destination === sent.binding.destination &&
    receipt.state === 'committed' &&
    receipt.readback === true &&
    receipt.businessId === `attendance:lesson:hub:${sent.qid}:${sent.payload['date']}`
  )
}

/**
 * Reads today's confirmed attendance of a lesson. Anything in doubt (another day, class, teacher or computer,
 * a row without its student) gives null: nobody is taken for absent on a guess.
 */
export function createAttendanceReader({ local }: Pick<Env, 'local'>) {
  return (context: LessonContext | null | undefined, hub: Hub): LessonAttendance | null => {
    try {
      if (!context || context.date !== hub.localDate()) return null
      const record = JSON.parse(
        local.get(attendanceKey(context, hub)) ?? 'null',
      ) as Partial<LessonAttendanceConfirmation> | null
      const { qid, destination, date, scope, attendance } = record ?? {}
      const ours =
        qid &&
        destination === hub.draftScope() &&
        date === context.date &&
        scope === attendanceScope(context) &&
        attendanceConfirmed({ qid, binding: { destination }, payload: { date } }, hub.receipt(qid))
      return ours && isAttendance(attendance) ? attendance : null
    } catch {
      return null
    }
  }
}

function isAttendance(value: unknown): value is LessonAttendance {
  const { absent, late, leave } = fieldsOf(value)
  return (
    eachHas(absent, 'student_uid') &&
    eachHas(late, 'student_uid') &&
    eachHas(leave, 'student_uid') &&
    eachHas(leave, 'kind')
  )
}

function eachHas(rows: unknown, member: string): boolean {
  return (
    Array.isArray(rows) &&
    rows.every((row) => {
      const text = fieldsOf(row)[member]
      return typeof text === 'string' && text.trim() !== ''
    })
  )
}
