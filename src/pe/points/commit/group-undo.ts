/*
 * Reverses one group award straight in storage, without a phone message. Under the shared ledger
 * lock it awaits beforeWrite, checks the award against what the teacher saw, appends the opposite
 * row and reads it back. From that check to the write nothing is awaited, so no other work in this
 * window can come between them.
 */
import { isPlainObject, trimmed } from '../../../kit/plain-data.ts'
import { isLinkedTo, isReversal, reverses, rowsWithId } from '../ledger.ts'
import type { WritableStorage } from '../storage.ts'
import { type LockHost, ledgerLock } from './books.ts'
import {
  GROUP_LEDGER_KEY,
  type GroupLedgerRecord,
  groupReversalRow,
  hubGroupLedger,
  storedGroupLedger,
} from './group-ledger.ts'

const COMPARED = ['group_id', 'group_name', 'rule_id', 'delta'] as const

export interface GroupUndoOptions {
  host: LockHost
  storage: WritableStorage
  classId: string
  pointId: string
  /** The award as the teacher saw it. */
  expected?: Pick<GroupLedgerRecord, (typeof COMPARED)[number]>
  /** Awaited first, inside the lock. */
  beforeWrite?: () => unknown
  /**
   * Asked twice, with the award's checks and again just before the write; when left out, it counts
   * as true.
   */
  isCurrent?: () => boolean
}

/** Reverses a group's award at the computer itself; gives the reversal as it was read back. */
export async function commitGroupUndo(options: GroupUndoOptions): Promise<GroupLedgerRecord> {
  const locked = ledgerLock(options.host, '小组积分跨页面保存锁不可用')
  return locked(async () => {
    await options.beforeWrite?.()
    const reversal = groupReversalRow(standingAward(options), new Date().toISOString())
    append(reversal, options)
    const [saved, double] = rowsWithId(hubGroupLedger(options.storage).rows, reversal.point_id)
    if (!saved || double || !isLinkedTo(saved, trimmed(options.pointId)) || saved.delta !== reversal.delta) {
      throw new Error('小组撤销已写入但读回未确认，请核对原账')
    }
    return saved
  })
}

function standingAward({ storage, classId, pointId, expected, isCurrent = () => true }: GroupUndoOptions) {
  const id = trimmed(pointId)
  const { rows, deleted } = hubGroupLedger(storage)
  // An empty point id or class finds no award and ends in the refusal below.
  const [award, double] = id && trimmed(classId) ? rowsWithId(rows, id) : []
  const asSeen =
    award &&
    expected &&
    trimmed(award.class_id) === trimmed(classId) &&
    COMPARED.every((member) => trimmed(award[member]) === trimmed(expected[member]))
  // Without expected values the undo is refused as well, and a reversal cannot itself be reversed.
  if (!asSeen || double || isReversal(award) || !isCurrent()) throw new Error('原小组积分已变化，请重新核对')
  if (deleted.has(id) || rows.some((row) => reverses(row, id))) throw new Error('这条小组积分已撤销')
  return award
}

function append(
  row: GroupLedgerRecord,
  { storage, classId, isCurrent = () => true }: GroupUndoOptions,
): void {
  // The raw value is read again because hubGroupLedger flattens the classes and splits off the
  // deleted ids; writing its result back would lose both.
  const ledger = storedGroupLedger(storage, '小组积分原账无法读取')
  const list = isPlainObject(ledger) && ledger[trimmed(classId)]
  if (!Array.isArray(list)) throw new Error('小组积分原账格式错误')
  if (!isCurrent()) throw new Error('页面或班级已变化，已取消撤销')
  list.push(row)
  storage.setItem(GROUP_LEDGER_KEY, JSON.stringify(ledger))
}
