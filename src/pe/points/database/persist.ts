import { trimmed } from '../../../kit/plain-data.ts'
import {
  haveSameOwner,
  isLinkedTo,
  isReversal,
  recordSignature,
  reversalId,
  reverses,
  rowsWithId,
  type StoredRow,
  undoStatus,
} from '../ledger.ts'
import { saveFailure } from '../save-failure.ts'
import { whole } from '../values.ts'
import { readRecords } from './read.ts'
import { type ClassroomStore, type TransactionOptions, visitLedger } from './transaction.ts'

export interface PersistOptions extends TransactionOptions {
  /** Awaited between the opening of the database and the start of the transaction. */
  beforeWrite?: () => unknown
  /** Refuses a row whose id has been reversed. */
  rejectUndone?: boolean
}

export interface Persisted {
  rows: StoredRow[]
  record: StoredRow
  readback: true
}

interface Change {
  record: StoredRow
  /** The row that the record replaces or reverses, as the caller saw it. */
  seen: StoredRow | undefined
}

const words = {
  changed: '页面、账号或班级已变化，已取消本次保存',
  cursorFailed: '积分原账读取失败',
  aborted: '积分保存事务失败或已中止',
}

/**
 * Saves a new row, a merged row or a reversal, and reads it back. Another window may have changed the ledger
 * since the caller read it, so everything is judged again inside the transaction that writes.
 */
export async function persistRecord(
  store: ClassroomStore,
  record: StoredRow,
  seen?: StoredRow | null,
  options: PersistOptions = {},
): Promise<Persisted> {
  let committed = false
  try {
    const change: Change = structuredClone({ record: record ?? {}, seen: seen ?? undefined })
    requireComplete(change)
    const database = await store.open()
    await options.beforeWrite?.()
    const write = (rows: StoredRow[], points: IDBObjectStore) => {
      const method = writeMethod(rows, change, options)
      return method && points[method](change.record)
    }
    await visitLedger(database, { mode: 'readwrite', words, write }, options)
    committed = true
    const rows = await readRecords(store, options)
    return { rows, record: readBack(rows, change), readback: true }
  } catch (error) {
    throw saveFailure(error, committed)
  }
}

function requireComplete({ record, seen }: Change): void {
  if (!trimmed(record.point_id) || !trimmed(record.class_id) || !trimmed(record.student_uid)) {
    throw new Error('积分流水编号或学生班级归属不完整')
  }
  if (!isReversal(record)) return
  const reversed = trimmed(seen?.point_id)
  if (!reversed || trimmed(record.ref_id) !== reversed || trimmed(record.point_id) !== reversalId(reversed)) {
    throw new Error('撤销流水与原笔关联不完整')
  }
}

/** How the record goes into the store; nothing when the very same row is there. */
function writeMethod(
  rows: readonly StoredRow[],
  { record, seen }: Change,
  { rejectUndone }: PersistOptions,
): 'add' | 'put' | undefined {
  const id = trimmed(record.point_id)
  if (rejectUndone && rows.some((row) => reverses(row, id)))
    throw new Error('原积分编号已撤销，保留原账待核对')
  const [occupant] = rowsWithId(rows, id)
  if (!seen) {
    if (!occupant) return 'add'
    if (isSameRow(occupant, record)) return undefined
    throw new Error('同编号积分已存在不同内容，未覆盖原账')
  }
  const [stored] = rowsWithId(rows, isReversal(record) ? trimmed(seen.point_id) : id)
  if (!isSameRow(stored, seen)) throw new Error('同编号原积分已变化，请重新读账后核对')
  const objection = undoStatus(rows, seen)
  if (objection) throw new Error(objection)
  if (!haveSameOwner(seen, record)) throw new Error('积分原笔归属不一致')
  if (!isReversal(record)) return 'put'
  if (Number(record.delta) !== -whole(seen.delta)) throw new Error('撤销分值与原笔不一致')
  if (occupant) throw new Error('撤销编号已被占用，请核对原账')
  return 'add'
}

function readBack(rows: readonly StoredRow[], { record, seen }: Change): StoredRow {
  const [saved] = rowsWithId(rows, trimmed(record.point_id))
  if (!saved || !isSameRow(saved, record)) throw new Error('积分写后读回内容不一致')
  if (seen && isReversal(record)) {
    const reversed = trimmed(seen.point_id)
    const links = rows.filter((row) => isLinkedTo(row, reversed))
    if (!isSameRow(rowsWithId(rows, reversed)[0], seen) || links.length !== 1) {
      throw new Error('撤销写后原笔或配对已变化')
    }
  }
  return saved
}

function isSameRow(found: StoredRow | undefined, expected: StoredRow): boolean {
  return found !== undefined && recordSignature(found) === recordSignature(expected)
}
