/*
 * Turns a phone message of unknown shape into the rows that the two points ledgers should hold, or
 * throws when a part of it cannot be used. hubPointsRows checks the batch as a whole, then hands
 * each row, with its place and the facts shared by the batch, to personalForms or groupForms.
 * Nothing is read from a ledger or written here: the caller sees the ledger first and then picks
 * one form for the batch. A reversal rebuilds its original row through the same path.
 */
import { type Fields, fieldsOf, trimmed } from '../../../kit/plain-data.ts'
import { noonOf } from '../days.ts'
import type { PointsLedgerRecord } from '../ledger.ts'
import { personalPointId } from '../message.ts'
import { distinctIds } from '../values.ts'
import type { GroupLedgerRecord } from './group-ledger.ts'

/** A row as it is booked, and as an earlier receiver would have booked it, where that can be told. */
export interface Forms<Row> {
  current: Row
  /**
   * Undefined when the row has no canonical time of its own; a batch begun in the earlier form is
   * then refused.
   */
  earlier: Row | undefined
}

export interface BatchRows {
  sid: string
  personal: Forms<PointsLedgerRecord>[]
  groups: Forms<GroupLedgerRecord>[]
}

interface Batch {
  sid: string
  classId: string
  /** The time of every row of a batch that names its day. */
  noon: string | undefined
}

/**
 * A sender's own id needs 6 to 96 characters after the prefix: hub-group-point-1 fits with seven,
 * hub-group-12345 is refused with five.
 */
const GROUP_POINT_ID = /^hub-group-[\w-]{6,96}$/

/** The ledger rows of a batch, or a refusal. Ids and times derive from the message alone: a resend gives the same. */
export function hubPointsRows(data: unknown, classId: string): BatchRows {
  const message = fieldsOf(data)
  const sid = trimmed(message['sid'])
  const rows = message['rows'] ?? []
  const groupRows = message['groupRows'] ?? []
  // Either list may be absent, but together they need at least one row.
  if (!isSid(sid) || !Array.isArray(rows) || !Array.isArray(groupRows) || !(rows.length + groupRows.length)) {
    throw new Error('原积分批次编号或明细不完整，请保留原件核对')
  }
  const date = trimmed(message['date'])
  const noon = noonOf(date)?.toISOString()
  // An empty date passes: noon stays undefined, and each row must then bring its own time.
  if (date && !noon) throw new Error('原积分日期无效，请保留原件核对')
  const batch = { sid, classId: trimmed(classId), noon }
  return {
    sid,
    personal: rows.map((row, place) => personalForms(fieldsOf(row), place, batch)),
    groups: groupRows.map((row, place) => groupForms(fieldsOf(row), place, batch)),
  }
}

export function isSid(sid: string): boolean {
  return /^[\w-]{4,96}$/.test(sid)
}

/** Whether a value is a time exactly as `toISOString` writes it. */
export function isCanonicalTime(value: unknown): value is string {
  // The round trip rejects a valid time that is written otherwise: 2026-03-02T01:00:00Z would come
  // back with .000Z. For an invalid date toJSON gives null, where toISOString would throw.
  return typeof value === 'string' && /^\d{4}-/.test(value) && new Date(value).toJSON() === value
}

function personalForms(row: Fields, place: number, batch: Batch): Forms<PointsLedgerRecord> {
  const student_uid = trimmed(row['student_uid'])
  const student_name = trimmed(row['name']).normalize('NFC')
  const delta = exactDelta(row['delta'])
  if (!student_uid || !student_name || delta === undefined) {
    throw new Error('原积分学生身份或分值不完整，请保留原件核对')
  }
  const booked = {
    point_id: personalPointId(batch.sid, place),
    class_id: batch.classId,
    student_uid,
    student_name,
    rule_id: trimmed(row['rule_id']),
    rule_name: trimmed(row['rule_name']),
    delta,
    note: '手机登记',
    at: timeOf(row, batch),
    source: '手机',
    count: 1,
  }
  return {
    current: { ...booked, scope: 'per_student' },
    earlier: isCanonicalTime(row['at']) ? { ...booked, at: row['at'] } : undefined,
  }
}

function groupForms(row: Fields, place: number, batch: Batch): Forms<GroupLedgerRecord> {
  // Null counts as no id, so the id is then built from the sid and the row's place.
  const givenId = row['point_id'] ?? undefined
  const group_id = trimmed(row['group_id'])
  const group_name = trimmed(row['group_name'])
  const member_uids = memberList(row['member_uids'])
  const delta = exactDelta(row['delta'])
  const idFits = givenId === undefined || GROUP_POINT_ID.test(trimmed(givenId))
  if (!idFits || !group_id || !group_name || !member_uids || delta === undefined) {
    throw new Error('原小组积分身份或分值不完整，请保留原件核对')
  }
  const current = {
    point_id: trimmed(givenId) || `hub-${batch.sid}-group-${place}`,
    class_id: batch.classId,
    group_id,
    group_name,
    member_uids,
    rule_id: trimmed(row['rule_id']),
    rule_name: trimmed(row['rule_name']),
    delta,
    note: trimmed(row['note'] ?? `手机集体分·${group_name}`),
    at: timeOf(row, batch),
    source: 'mobile',
    scope: 'class_collective',
    count: 1,
    ref_id: '',
    mobile_original_sid: batch.sid,
  }
  // A blank note gets the default here, while the current form keeps it blank and replaces just a
  // missing one.
  const earlierNote = trimmed(row['note']) || '手机小组记分'
  return {
    current,
    earlier: isCanonicalTime(row['at']) ? { ...current, at: row['at'], note: earlierNote } : undefined,
  }
}

/** Points that come from outside are never rounded: they are whole, or they are refused. */
function exactDelta(value: unknown): number | undefined {
  // A blank string stays a string and is refused below, since Number(' ') would turn it into 0
  // points.
  const delta = typeof value === 'string' && value.trim() ? Number(value) : value
  // Adding 0 turns -0 into 0.
  return typeof delta === 'number' && Number.isInteger(delta) ? delta + 0 : undefined
}

function memberList(value: unknown): string[] | undefined {
  if (!Array.isArray(value) || !value.length) return undefined
  // A shorter result refuses the whole list, as for 'a' and ' a'. Sorting keeps the order in the
  // message from changing the row.
  const members = distinctIds(value)
  return members.length === value.length ? members.sort() : undefined
}

function timeOf(row: Fields, { noon }: Batch): string {
  // The batch's noon wins over the row's own time, which survives in the earlier form.
  const at = noon ?? trimmed(row['at'])
  if (Number.isNaN(Date.parse(at))) throw new Error('原积分缺少稳定时间，请保留原件核对')
  return at
}
