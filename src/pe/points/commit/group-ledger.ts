import { isPlainObject, mapsIn, trimmed } from '../../../kit/plain-data.ts'
import { type PointsLedgerRecord, reversalId } from '../ledger.ts'
import type { ReadableStorage } from '../storage.ts'
import { whole } from '../values.ts'

/** One award to a whole group, or its reversal. No member's own points know of it. */
export interface GroupLedgerRecord extends Omit<PointsLedgerRecord, 'student_uid' | 'student_name'> {
  group_id: string
  group_name: string
  member_uids: string[]
  /** The phone's message that brought the award. */
  mobile_original_sid?: string
}

export interface GroupLedger {
  /** Those of all classes. */
  rows: GroupLedgerRecord[]
  /** The ids of rows that were deleted on the computer. */
  deleted: ReadonlySet<string>
}

export const GROUP_LEDGER_KEY = 'mingtai.pe-points-collective.v1'

const TOMBSTONES = '__deleted_point_ids_v1'

/** The group ledger. A damaged one is refused: taken for empty, it would let every award in a second time. */
export function hubGroupLedger(storage: ReadableStorage): GroupLedger {
  const malformed = '小组积分原账格式错误，请保留批次核对'
  const value = storedGroupLedger(storage, '小组积分原账无法读取，请保留批次核对')
  if (!isPlainObject(value)) throw new Error(malformed)
  const { [TOMBSTONES]: tombstones, ...classes } = value
  const lists = Object.values(classes)
  if (!lists.every(Array.isArray)) throw new Error(malformed)
  const deletions = isPlainObject(tombstones) ? Object.values(tombstones).filter(isPlainObject) : []
  return { rows: mapsIn(lists.flat()), deleted: new Set(deletions.flatMap(Object.keys)) }
}

/** The stored value as it is; fails with the given words when it is no JSON. */
export function storedGroupLedger(storage: ReadableStorage, unreadable: string): unknown {
  try {
    return JSON.parse(storage.getItem(GROUP_LEDGER_KEY) || '{}')
  } catch {
    throw new Error(unreadable)
  }
}

/** The row that reverses an award. */
export function groupReversalRow(award: GroupLedgerRecord, at: string): GroupLedgerRecord {
  const id = trimmed(award.point_id)
  return {
    ...award,
    point_id: reversalId(id),
    ref_id: id,
    delta: 0 - whole(award.delta),
    note: `撤销小组记分·${trimmed(award.group_name)}`,
    at,
    source: 'undo',
  }
}
