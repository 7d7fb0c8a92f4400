/*
 * Rows live in the database and the batch list under a storage key, so saving writes the rows
 * first and lists the batch second, and a failed listing puts both back from one snapshot. Voiding
 * marks rows and rewrites them without touching the list. Both turn down a reported batch before
 * they write.
 */
import { markVoided, visibleRows } from '../batch/rows.ts'
import type { FitnessDetailRecord } from '../record.ts'
import type { StoreBase } from './base.ts'
import { type FitnessBatchMeta, findBatch, readIndex, registerBatch, updateIndex } from './batch-index.ts'
import { type BatchSnapshot, loadBatchRaw, replaceBatchRows } from './batch-rows.ts'
import { codedError, messageOf } from './errors.ts'
import { INDEX_KEY, putBack } from './storage-keys.ts'

/** Stores a batch's rows and lists it, or does neither. The meta gets `_rev`, the rows `pk` and `batch_id`. */
export async function saveBatchLocked(
  base: StoreBase,
  meta: FitnessBatchMeta,
  rows: readonly FitnessDetailRecord[],
  keepRevision = false,
): Promise<{ saved: number }> {
  const { local, clock } = base.world
  const batchId = meta.batch_id
  if (!keepRevision) meta._rev = clock.now().toString(36)
  // Also for a batch that is not listed: its rows may be there as orphans.
  const records = await loadBatchRaw(base, batchId)
  refuseReported(findBatch(readIndex(local), batchId), '写入')
  // The list is kept as raw text, so null stands for a key that did not exist, and putting it back
  // removes the key again.
  const snapshot: BatchSnapshot = { batch_id: batchId, index_raw: local.get(INDEX_KEY), records }

  // There is a single journal entry. Inside an outer operation a second `begin` would overwrite
  // that operation's snapshot, so none is made here.
  const journal = base.journal.active ? undefined : base.journal
  await journal?.begin(`saveBatch:${batchId}`, snapshot)
  try {
    await replaceBatchRows(base, batchId, rows, { snapshot: journal && snapshot })
  } catch (error) {
    // An entry that stays has no phase, and its replay does nothing.
    await journal?.finish().catch(() => undefined)
    throw error
  }

  try {
    updateIndex(local, (index) => registerBatch(index, meta))
    await journal?.finish()
    return { saved: rows.length }
  } catch (cause) {
    try {
      // The entry goes only after the restore: if the page ends between the two, the next replay
      // can still do it.
      await restoreSavedBatch(base, snapshot)
      await journal?.finish()
    } catch (failure) {
      // Clears only the flag in this page; the stored entry stays for the next replay.
      journal?.abandon()
      const reasons = `${messageOf(cause)}；${messageOf(failure)}`
      throw new Error(`批次「${batchId}」登记失败且原账恢复失败：${reasons}`, { cause })
    }
    throw new Error(`批次「${batchId}」登记失败：${messageOf(cause)}。已恢复写入前数据，请重试。`, { cause })
  }
}

export async function restoreSavedBatch(base: StoreBase, snapshot: BatchSnapshot): Promise<void> {
  // Rows first, then the list. `putBack` skips a key that still holds the old text, so storage
  // that refuses writes does not stop the undoing.
  await replaceBatchRows(base, snapshot.batch_id, snapshot.records, { keepKeys: true })
  putBack(base.world.local, INDEX_KEY, snapshot.index_raw)
}

/** Hides the rows that the test accepts. They stay stored, through every later save. */
export async function voidBatchRecords(
  base: StoreBase,
  batchId: string,
  accepts: (row: FitnessDetailRecord) => boolean,
): Promise<{ marked: number; remaining: number }> {
  if (typeof accepts !== 'function') throw new Error('作废缺少筛选条件')
  return base.withLock(async () => {
    const batch = findBatch(readIndex(base.world.local), batchId)
    if (!batch) throw new Error('找不到这个体测批次')
    refuseReported(batch, '作废')
    const rows = await loadBatchRaw(base, batchId)
    const marked = markVoided(rows, accepts, new Date(base.world.clock.now()))
    if (marked === 0) return { marked, remaining: visibleRows(rows).length }

    await replaceBatchRows(base, batchId, rows, { keepKeys: true })
    const stored = await loadBatchRaw(base, batchId)
    const remaining = visibleRows(stored).length
    // With 4 rows stored and 1 marked, at most 3 may be visible: 4 - 3 = 1 passes, 4 - 4 = 0
    // throws. Rows voided earlier only widen the difference.
    if (stored.length - remaining < marked) throw new Error('作废保存后读回失败，原件仍保留')
    return { marked, remaining }
  })
}

function refuseReported(batch: FitnessBatchMeta | undefined, change: '写入' | '作废'): void {
  if (!batch?.reported_at) return
  throw codedError(`该体测批次已上报并锁定，请先撤销上报后再${change}`, 'FITNESS_BATCH_REPORTED')
}
