import { visibleRows } from '../batch/rows.ts'
import type { FitnessDetailRecord } from '../record.ts'
import type { StoreBase } from './base.ts'
import {
  bulk,
  type Reading,
  refuseBoundBatch,
  type StoreName,
  type Transaction,
  transact,
} from './database.ts'
import { markRowsChanged } from './journal.ts'

/** A batch as it was before a save or a delete. */
export interface BatchSnapshot {
  batch_id: string
  index_raw: string | null
  records: FitnessDetailRecord[]
}

export interface Replacement {
  /** Rows that go into the archive in the same step. */
  archiveRows?: readonly FitnessDetailRecord[] | null | undefined
  keepKeys?: boolean | undefined
  /** With it the step marks the journal of a save. */
  snapshot?: BatchSnapshot | null | undefined
}

/** Every row of a batch in the order of their keys, voided ones too. */
export async function loadBatchRaw(base: StoreBase, batchId: string): Promise<FitnessDetailRecord[]> {
  return transact(await base.open(), ['records'], 'readonly', (transaction) => rowsOf(transaction, batchId))
}

export async function loadBatch(base: StoreBase, batchId: string): Promise<FitnessDetailRecord[]> {
  return visibleRows(await loadBatchRaw(base, batchId))
}

export async function rowsOf(transaction: Reading, batchId: string): Promise<FitnessDetailRecord[]> {
  const rows = await transaction.objectStore('records').getAll()
  return rows.filter((row) => row.batch_id === batchId)
}

/** The key of a row in a batch or an archive. */
export function rowKey(owner: string, row: FitnessDetailRecord, position: number): string {
  return `${owner}|${row.student_uid || `${row.match?.name}_${row.class_text}`}|${position}`
}

/** Puts these rows in the place of a batch's, all or none. They get `pk` and `batch_id`; voided rows stay. */
export async function replaceBatchRows(
  base: StoreBase,
  batchId: string,
  rows: readonly FitnessDetailRecord[],
  { archiveRows, keepKeys = false, snapshot }: Replacement = {},
): Promise<{ saved: number }> {
  const stores: StoreName[] = ['records', 'sync_bindings']
  if (archiveRows) stores.push('archive')
  if (snapshot) stores.push('recovery_journal')
  await transact(await base.open(), stores, 'readwrite', async (transaction) => {
    await refuseBoundBatch(transaction, batchId)
    if (snapshot) await markRowsChanged(transaction, `saveBatch:${batchId}`, snapshot)
    await replaceRows(transaction, batchId, rows, keepKeys)
    for (const row of archiveRows ?? []) bulk(transaction, 'archive').put(row)
  })
  return { saved: rows.length }
}

/** Removes a batch's rows, voided ones too, without asking anybody: for orphans that the teacher gave up. */
export async function dropBatchRows(base: StoreBase, batchId: string): Promise<true> {
  await transact(await base.open(), ['records'], 'readwrite', async (transaction) => {
    deleteRows(transaction, 'records', await rowsOf(transaction, batchId))
  })
  return true
}

export function deleteRows(
  transaction: Transaction,
  name: 'records' | 'archive',
  rows: readonly FitnessDetailRecord[],
): void {
  const store = bulk(transaction, name)
  for (const { pk } of rows) if (pk !== undefined) store.delete(pk)
}

async function replaceRows(
  transaction: Transaction,
  batchId: string,
  rows: readonly FitnessDetailRecord[],
  keepKeys: boolean,
): Promise<void> {
  const earlier = await rowsOf(transaction, batchId)
  const voided = new Set(earlier.filter((row) => row._voidedAt).map((row) => row.pk))
  const staying = new Set(voided)
  const store = bulk(transaction, 'records')
  for (const [position, row] of rows.entries()) {
    if (voided.has(row.pk) && (keepKeys || row._voidedAt)) continue
    if (!keepKeys) row.pk = freeKey(rowKey(batchId, row, position), voided)
    row.batch_id = batchId
    store.put(row)
    staying.add(row.pk)
  }
  const leaving = earlier.filter((row) => !staying.has(row.pk))
  deleteRows(transaction, 'records', leaving)
}

/** A voided row keeps its key, so a fresh result of the same student steps aside. */
function freeKey(key: string, taken: ReadonlySet<unknown>): string {
  let free = key
  for (let suffix = 1; taken.has(free); suffix++) free = `${key}~${suffix}`
  return free
}
