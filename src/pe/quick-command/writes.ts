import { mapsIn, trimmed } from '../../kit/plain-data.ts'
import { dayOf, timeOrNow } from '../points/days.ts'
import type { PointsBatch, PointsRow } from '../points/message.ts'
import type { ClassPointsAction, QuickAction, StudentAction } from './command.ts'
import { freshId } from './fresh-id.ts'
import {
  classIdOf,
  classNameOf,
  classSize,
  type QuickContext,
  type QuickRosterEntry,
  uidOf,
} from './roster.ts'
import { confirmedMembers } from './whole-class.ts'

export type RollCallRow = {
  student_uid: string
  name: string
  class_text: string
  reason: string
  /** The last day of a leave of several days. */
  return_date: string
}

/** A roll call about one student, who stands in one of its four lists. It says nothing about the others. */
export type IndividualRollCall = {
  date: string
  className: string
  classId: string
  mode: 'individual'
  total: number
  present: RollCallRow[]
  absent: RollCallRow[]
  late: RollCallRow[]
  leave: RollCallRow[]
  sid: string
}

export type QuickWrite =
  | { channel: 'rollcall'; payload: IndividualRollCall }
  | { channel: 'points'; payload: PointsBatch }
  | { channel: 'timer'; href: string }

export interface WriteContext extends QuickContext {
  /** A fresh one unless given. */
  sid?: string
}

interface Execution extends QuickContext {
  now: Date
  sid: string
}

interface Mark {
  list: 'present' | 'absent' | 'late' | 'leave'
  reason?: string
  returnDate?: string
}

type Award = Pick<PointsRow, 'rule_id' | 'rule_name' | 'delta'>

/** What to hand to the outbox, or to open, for a confirmed command; nothing without its student or its class. */
export function buildWrites(
  cmd: QuickAction | null | undefined,
  context?: WriteContext | null,
): QuickWrite[] {
  if (!cmd) return []
  if (cmd.type === 'timer') return [{ channel: 'timer', href: cmd.href }]
  const now = timeOrNow(context?.now)
  const execution = {
    ...context,
    students: mapsIn(context?.students),
    now,
    sid: context?.sid || freshId('sid', now),
  }
  const write = cmd.type === 'classpoints' ? classWrite(cmd, execution) : studentWrite(cmd, execution)
  return write ? [write] : []
}

function classWrite(cmd: ClassPointsAction, execution: Execution): QuickWrite | undefined {
  const members = confirmedMembers(cmd, execution)
  const award = {
    rule_id: 'voice-class-points',
    rule_name: cmd.delta > 0 ? '班级加分' : '班级减分',
    delta: cmd.delta,
  }
  return members && pointsWrite(cmd, members, award, execution)
}

function studentWrite(cmd: StudentAction, execution: Execution): QuickWrite | undefined {
  if (cmd.student?.status !== 'ok') return undefined
  const { student } = cmd.student
  const group = { className: classNameOf(student, execution), classId: classIdOf(student) }
  const give = (award: Award) => pointsWrite(group, [student], award, execution)
  const today = dayOf(execution.now)
  switch (cmd.type) {
    case 'behavior':
      return give({ rule_id: 'voice', rule_name: cmd.reason, delta: cmd.delta })
    case 'growth':
      return give({ rule_id: 'voice-growth', rule_name: `${cmd.dir}·${cmd.project}`, delta: 0 })
    case 'leave':
      return rollCallWrite(student, leaveDate(cmd, today), leaveMark(cmd), execution)
    // Who was late or unwell was so on the day on which it was said, whenever that is confirmed. A caller of the plain
    // script may have left that day out.
    case 'attendance':
      return rollCallWrite(student, cmd.date || today, attendanceMark(cmd), execution)
    case 'peadapt': {
      const reason = `${cmd.word}（语音记录·见习/不适）`
      return rollCallWrite(student, cmd.date || today, { list: 'leave', reason }, execution)
    }
    default:
      return undefined
  }
}

type About<Type> = Extract<StudentAction, { type: Type }>

/** A leave that stayed parked beyond its last day keeps the day it was said, or it would begin after its end. */
function leaveDate({ date, endDate }: About<'leave'>, today: string): string {
  return today > endDate ? date : today
}

function leaveMark({ days, endDate }: About<'leave'>): Mark {
  return { list: 'leave', reason: `请假${days}天（语音记录）`, returnDate: endDate }
}

function attendanceMark({ status, reason }: About<'attendance'>): Mark {
  switch (status) {
    case '到':
      return { list: 'present' }
    case '缺勤':
      return { list: 'absent', reason: '缺勤（语音记录）' }
    case '迟到':
      return { list: 'late' }
    case '请假':
      return { list: 'leave', reason: `${reason || '请假'}（语音记录）` }
  }
}

function rollCallWrite(
  student: QuickRosterEntry,
  date: string,
  mark: Mark,
  execution: Execution,
): QuickWrite {
  const className = classNameOf(student, execution)
  const payload: IndividualRollCall = {
    date,
    className,
    classId: classIdOf(student),
    mode: 'individual',
    total: classSize(student, execution),
    present: [],
    absent: [],
    late: [],
    leave: [],
    sid: execution.sid,
  }
  payload[mark.list].push({
    student_uid: uidOf(student),
    name: trimmed(student.name),
    class_text: className,
    reason: mark.reason ?? '',
    return_date: mark.returnDate ?? '',
  })
  return { channel: 'rollcall', payload }
}

function pointsWrite(
  { className, classId }: Pick<PointsBatch, 'className' | 'classId'>,
  students: readonly QuickRosterEntry[],
  award: Award,
  { now, sid }: Execution,
): QuickWrite {
  const at = now.toISOString()
  const rows = students.map((student) => ({
    student_uid: trimmed(student.student_uid),
    name: trimmed(student.name),
    ...award,
    at,
  }))
  return { channel: 'points', payload: { className, classId: trimmed(classId), date: dayOf(now), sid, rows } }
}
