import { isPlainObject, mapsIn, trimmed } from '../../kit/plain-data.ts'
import { dayOf, timeOrNow } from '../points/days.ts'
import type { PointsBatch, PointsCounter } from '../points/message.ts'
import { pageStorage } from '../points/storage.ts'
import { freshId } from './fresh-id.ts'
import type { IndividualRollCall, RollCallRow } from './writes.ts'

/** An executed command as the log kept it, with the teacher and the computer of this moment. */
export interface UndoRecord {
  id?: string
  qid?: string
  cmdType?: string
  channel?: string
  sid?: string
  payload?: Partial<PointsBatch & IndividualRollCall>
  ownerScope?: string
  /** `local` without a computer. */
  destination?: string
}

export interface UndoReceipt {
  qid?: string
  state?: string
  readback?: boolean
  businessId?: string
  reason?: string
}

/** Where the outbox keeps its records, and the marks of those that were staged on a computer. */
export type OutboxStorage = Pick<Storage, 'getItem' | 'removeItem'>

export type LeaveClose = {
  className: string
  classId: string
  date: string
  student_uid: string
  student_name: string
  reason: string
  return_date: string
  closed_at: string
  sid: string
}

export type QuickUndoPlan =
  | { kind: 'queue-remove'; qid: string }
  | { kind: 'counter'; channel: 'points'; payload: PointsCounter }
  | { kind: 'leave_close'; channel: 'leave_close'; payload: LeaveClose }
  | { kind: 'hint'; text: string }
  | { kind: 'none' }

const ITEM_PREFIX = 'pe-m-queue-item:'
const STAGED_PREFIX = 'pe-m-local-transfer-target:'

const HINTS = {
  ownerUnknown: '这条记录的教师或电脑归属无法核对，请在原电脑查看；手机保留原件。',
  waiting:
    '这条记录仍在原电脑的待传区，也可能正在送达。请先在原电脑收件箱和业务页核对，不能仅在手机上断言已撤销。',
  unnumbered:
    '这是一条旧版执行记录，没有可核对的提交编号。请到电脑端业务页按学生、日期和事由核对原账，不能直接生成反向流水。',
  unconfirmed: '电脑业务入库状态尚未确认。请先按原提交编号核对业务原账，确认入库后才能撤销。',
  growth: '请先在电脑端「课堂积分」页核对这条成长观察是否入库；如已入库，可删除对应的 0 分流水。',
  noRows: '找不到可撤销的积分记录。',
  attendance: '请先在电脑端「班级体育课-点名记录」核对是否入库；如已入库，可在那里修改该课次。',
}

/**
 * How an executed command is taken back. A record that never left the phone is removed from the outbox here and
 * now; a message that cancels one is planned only when the computer has read the record back.
 */
export function undoPlan(
  record: UndoRecord | null | undefined,
  storage?: OutboxStorage | null,
  receipt?: UndoReceipt | null,
  now?: Date | number,
): QuickUndoPlan {
  if (!record) return { kind: 'none' }
  const { qid, channel } = record
  const writes = channel === 'points' || channel === 'rollcall'
  if (!qid) return writes ? hint(HINTS.unnumbered) : { kind: 'none' }
  if (writes && !(record.ownerScope && record.destination)) return hint(HINTS.ownerUnknown)

  const waiting = takeOutOfOutbox(qid, record, storage ?? pageStorage())
  if (waiting) return waiting
  if (receipt?.qid !== qid || receipt.state !== 'committed' || receipt.readback !== true) {
    return hint(receipt?.state === 'failed' ? failureText(receipt) : HINTS.unconfirmed)
  }

  if (channel === 'points') return counterPlan(record, receipt, timeOrNow(now))
  if (channel !== 'rollcall') return { kind: 'none' }
  const [leave] = mapsIn(record.payload?.leave)
  return leave ? leaveClosePlan(record, leave, timeOrNow(now)) : hint(HINTS.attendance)
}

/** The plan for a record that still lies in the outbox; nothing when it does not, or the storage cannot tell. */
function takeOutOfOutbox(
  qid: string,
  record: UndoRecord,
  storage: OutboxStorage | undefined,
): QuickUndoPlan | undefined {
  if (!storage || !record.sid) return undefined
  try {
    if (!isItemOf(record, JSON.parse(storage.getItem(ITEM_PREFIX + qid) ?? 'null'))) return undefined
    const mayHaveLeft = record.destination !== 'local' || storage.getItem(STAGED_PREFIX + qid) !== null
    if (mayHaveLeft) return hint(HINTS.waiting)
    storage.removeItem(ITEM_PREFIX + qid)
    return { kind: 'queue-remove', qid }
  } catch {
    return undefined
  }
}

function isItemOf(record: UndoRecord, item: unknown): boolean {
  return (
    isPlainObject(item) &&
    item['qid'] === record.qid &&
    item['type'] === record.channel &&
    isPlainObject(item['data']) &&
    item['data']['sid'] === record.sid &&
    item['ownerScope'] === record.ownerScope &&
    item['destination'] === record.destination
  )
}

function counterPlan(record: UndoRecord, receipt: UndoReceipt, now: Date): QuickUndoPlan {
  if (record.cmdType === 'growth') return hint(HINTS.growth)
  const rows = mapsIn(record.payload?.rows)
  if (!rows.length) return hint(HINTS.noRows)
  const payload = {
    className: trimmed(record.payload?.className),
    classId: trimmed(record.payload?.classId),
    date: dayOf(now),
    sid: undoId(record, now),
    original_qid: trimmed(record.qid),
    original_business_id: trimmed(receipt.businessId),
    rows: rows.map((row) => ({
      student_uid: trimmed(row.student_uid),
      name: trimmed(row.name),
      rule_id: trimmed(row.rule_id) || 'voice',
      rule_name: `撤销·${trimmed(row.rule_name)}`,
      delta: -Number(row.delta) || 0,
      at: now.toISOString(),
    })),
  }
  return { kind: 'counter', channel: 'points', payload }
}

function leaveClosePlan(record: UndoRecord, leave: RollCallRow, now: Date): QuickUndoPlan {
  const payload = {
    className: trimmed(record.payload?.className),
    classId: trimmed(record.payload?.classId),
    date: trimmed(record.payload?.date) || dayOf(now),
    student_uid: trimmed(leave.student_uid),
    student_name: trimmed(leave.name),
    reason: trimmed(leave.reason),
    return_date: trimmed(leave.return_date),
    closed_at: now.toISOString(),
    sid: undoId(record, now),
  }
  return { kind: 'leave_close', channel: 'leave_close', payload }
}

/** The same for every undo of one record, so that the computer books it once. */
function undoId({ sid, id }: UndoRecord, now: Date): string {
  const earlier = sid || id
  return earlier ? `undo-${earlier}` : freshId('undo', now)
}

function failureText({ reason }: UndoReceipt): string {
  return `原记录未能写入电脑业务账：${reason || '请在电脑端核对并修正原件'}。不能先生成负分撤销。`
}

function hint(words: string): QuickUndoPlan {
  return { kind: 'hint', text: words }
}
