import type { PointsLedgerRecord, StoredRow } from '../ledger.ts'
import type { GroupLedgerRecord } from './group-ledger.ts'

/** A row that a message asks for, in either ledger. */
export type WantedRow = PointsLedgerRecord | GroupLedgerRecord

const SHARED = [
  'point_id',
  'class_id',
  'rule_id',
  'rule_name',
  'delta',
  'note',
  'at',
  'source',
  'scope',
  'count',
] as const
const PERSONAL = [...SHARED, 'student_uid', 'student_name'] as const
const GROUP = [...SHARED, 'group_id', 'group_name', 'ref_id'] as const

export function isGroupRow(row: WantedRow): row is GroupLedgerRecord {
  return 'group_id' in row
}

/** Whether a stored row is the one that a message asks for. Members that the computer added do not matter. */
export function isStoredAs(stored: StoredRow, wanted: WantedRow): boolean {
  return isGroupRow(wanted) ? hubSameGroup(stored, wanted) : hubSamePersonal(stored, wanted)
}

function hubSamePersonal(stored: StoredRow, wanted: PointsLedgerRecord): boolean {
  return PERSONAL.every((member) => stored[member] === wanted[member]) && !stored.ref_id
}

function hubSameGroup(stored: Partial<GroupLedgerRecord>, wanted: GroupLedgerRecord): boolean {
  const { member_uids, mobile_original_sid = wanted.mobile_original_sid } = stored
  return (
    GROUP.every((member) => stored[member] === wanted[member]) &&
    mobile_original_sid === wanted.mobile_original_sid &&
    Array.isArray(member_uids) &&
    JSON.stringify([...member_uids].sort()) === JSON.stringify(wanted.member_uids)
  )
}
