import type { ResubmitOptions, SubmitMeta } from '../../../hub/records.ts'
import type { NumberedRecord } from '../../../recording/sending/hand-over.ts'
import { countStates, type Marks, type Pupil, stateOf } from '../marking/marks.ts'

/** One student in a roll call's lists. */
export interface RollCallRow {
  student_uid: string
  name: string
  class_text: string
  reason: string
  return_date: string
  kind: '' | '请假' | '见习'
}

export interface CalledClass {
  className: string
  classId: string
  peClassId: string
}

interface Head extends CalledClass {
  date: string
}

/** What the computer gets. Its members' order is part of it. */
export type RollCallMessage =
  | (Head & { mode: 'all-present'; count: number; rosterUids: string[]; submission_id: string })
  | (Head & {
      mode: 'exceptions'
      total: number
      rosterUids: string[]
      absent: RollCallRow[]
      late: RollCallRow[]
      leave: RollCallRow[]
      submission_id: string
    })

/** A roll call as its draft keeps it until the computer has it in its books. */
export interface SentRollCall extends NumberedRecord<RollCallMessage> {
  meta: SubmitMeta
  /** The last attempt ended before the outbox had it. */
  notEnqueued: boolean
}

export interface RollCallOf extends Head {
  pupils: readonly Pupil[]
  marks: Marks
}

export function rollCallMessage({ pupils, marks, ...head }: RollCallOf, qid: string): RollCallMessage {
  const { date, className, classId, peClassId } = head
  const same = { date, className, classId, peClassId }
  const rosterUids = pupils.map(({ uid }) => uid)
  const rows = (...states: string[]) =>
    pupils.filter((pupil) => states.includes(stateOf(marks, pupil))).map((pupil) => row(pupil, marks))
  const [absent, late, leave] = [rows('缺勤'), rows('迟到'), rows('请假', '见习')]
  if (absent.length + late.length + leave.length === 0) {
    return { ...same, mode: 'all-present', count: pupils.length, rosterUids, submission_id: qid }
  }
  const total = pupils.length
  return { ...same, mode: 'exceptions', total, rosterUids, absent, late, leave, submission_id: qid }
}

/** The roll call with its number, as it stands in its draft before it is first handed over. */
export function numbered(number: ResubmitOptions, call: RollCallOf): SentRollCall {
  return {
    ...number,
    payload: rollCallMessage(call, number.qid),
    meta: logEntry(call),
    notEnqueued: false,
  }
}

/** What the phone's own list of the week says of it. */
export function logEntry({ className, date, pupils, marks }: RollCallOf): SubmitMeta {
  const counts = countStates(marks, pupils)
  const n = pupils.length
  const { 到齐: present, 缺勤: absent, 迟到: late, 请假: leave, 见习: watching } = counts
  const label =
    present === n
      ? `全员到齐 ${n} 人`
      : `到${present} 缺${absent} 迟${late} 假${leave}${watching ? ` 习${watching}` : ''}`
  return { cls: className, n, label, day: date }
}

/** Why the students cannot be named in a record; empty when each of them can. */
export function identityFault(pupils: readonly Pupil[]): string {
  const uids = new Set(pupils.map(({ uid }) => uid))
  const certain = !uids.has('') && uids.size === pupils.length
  return certain ? '' : '当前班级名单缺少唯一学生标识，请刷新名单后再点名'
}

/** The id under which the computer books it. */
export const bookedAs = ({ qid, payload }: SentRollCall): string =>
  `attendance:lesson:hub:${qid}:${payload.date}`

function row({ key, uid, name, className }: Pupil, marks: Marks): RollCallRow {
  const mark = marks.get(key)
  const kind = mark?.state === '请假' || mark?.state === '见习' ? mark.state : ''
  return {
    student_uid: uid,
    name,
    class_text: className,
    reason: mark?.reason ?? '',
    return_date: mark?.returnDate ?? '',
    kind,
  }
}
