/*
 * Deletes one batch across two storages that share no transaction: its rows in the database and
 * its entry in the index text. A snapshot goes into the journal first, then the rows are removed
 * in one transaction, then the index entry, and last the journal is cleared. A failure before the
 * rows are gone only clears the journal; a later one restores rows and index from the snapshot.
 * The caller must hold the store's lock.
 */
import type { KeyStore } from '../../../kit/env/env.ts'
import { entryOf, fieldsOf, parseJson, setEntry } from '../../../kit/plain-data.ts'
import { sameData } from '../../../kit/text/canonical-text.ts'
import type { StoreBase } from './base.ts'
import { type FitnessBatchIndex, findBatch, writeIndexStrict } from './batch-index.ts'
import { type BatchSnapshot, deleteRows, loadBatchRaw, rowsOf } from './batch-rows.ts'
import { bulk, refuseBoundBatch, transact } from './database.ts'
import { codeOf, messageOf, Refusal } from './errors.ts'
import { type Journal, markRowsChanged } from './journal.ts'
import { INDEX_KEY } from './storage-keys.ts'

/** The index as it is stored, with nothing supplied. */
type StoredIndex = Pick<FitnessBatchIndex, 'batches'> & Partial<FitnessBatchIndex>

const INDEX_UNREADABLE = '批次索引无法核对，未覆盖现有索引'

/**
 * Removes a batch with all its rows and its exempt list. Every step is read back and compared, so that not even
 * a writer that ignores the lock loses anything.
 */
export async function deleteBatchLocked(base: StoreBase, batchId: string): Promise<true> {
  const { journal } = base
  const { local } = base.world
  // The exact text is kept, both to notice any later write to the index and to go into the
  // snapshot.
  const index_raw = local.get(INDEX_KEY)
  const listed = findBatch(parseIndex(index_raw, '删除前批次索引无法读取'), batchId)
  const refuseChangedIndex = () => {
    if (local.get(INDEX_KEY) !== index_raw) throw new Error('删除准备期间成绩索引已改变，请刷新后重试')
  }
  const snapshot: BatchSnapshot = { batch_id: batchId, index_raw, records: await loadBatchRaw(base, batchId) }
  // Loading the rows gave other code time to run. Without this check the snapshot could pair rows
  // with an index from another moment.
  refuseChangedIndex()

  // The entry has to be stored before any row goes, or an interruption after the deletion would
  // leave nothing to restore from.
  const entry = await journal.begin(`deleteBatch:${batchId}`, snapshot)
  try {
    if (!sameData(entry.snapshot, snapshot)) throw new Error('删除前安全快照读回不一致，本次未删除')
    refuseChangedIndex()
    await removeRows(base, entry.kind, snapshot)
  } catch (cause) {
    // Here the transaction has not committed, so the rows are still present and only the journal
    // needs clearing. If that fails as well, the error carries both messages.
    await finish(journal).catch((failure: unknown) => {
      throw followedBy(cause, `删除尚未执行，但安全快照清理失败：${messageOf(failure)}`)
    })
    throw cause
  }

  // From here on the rows are gone, so every failure has to go through `takeBack`.
  try {
    unlist(local, batchId, listed)
    if ((await loadBatchRaw(base, batchId)).length > 0) throw new Error('删除后批次明细读回不一致')
    await finish(journal)
    return true
  } catch (cause) {
    throw await takeBack(base, snapshot, cause)
  }
}

/** Puts back exactly this batch, and overwrites nothing that was written since. */
export async function restoreDeletedBatch(base: StoreBase, snapshot: BatchSnapshot): Promise<true> {
  const { batch_id: batchId, records } = snapshot
  const earlier = parseIndex(snapshot.index_raw, INDEX_UNREADABLE)
  await transact(await base.open(), ['records', 'sync_bindings'], 'readwrite', async (transaction) => {
    await refuseBoundBatch(transaction, batchId)
    // Keys that exist are skipped, so a newer row is not overwritten and a repeated restore adds
    // nothing twice. With keys 1 and 2 in the snapshot and 2 still stored, only 1 is put.
    const taken = new Set<unknown>(await transaction.objectStore('records').getAllKeys())
    for (const row of records) if (!taken.has(row.pk)) bulk(transaction, 'records').put(row)
  })
  if (!sameData(await loadBatchRaw(base, batchId), records)) {
    throw new Error('目标批明细恢复读回不一致，可能存在并发新值')
  }
  // The index follows only after the rows have been verified, so the batch is not listed again
  // over incomplete rows.
  relist(base.world.local, batchId, earlier)
  return true
}

async function removeRows(base: StoreBase, kind: string, snapshot: BatchSnapshot): Promise<void> {
  const database = await base.open()
  await transact(
    database,
    ['records', 'sync_bindings', 'recovery_journal'],
    'readwrite',
    async (transaction) => {
      // Bindings and rows are checked in the transaction that deletes, so neither can change
      // between check and deletion.
      await refuseBoundBatch(transaction, snapshot.batch_id)
      if (!sameData(await rowsOf(transaction, snapshot.batch_id), snapshot.records)) {
        // A `Refusal` passes through `transact` unchanged; a plain `Error` without a code would
        // reach the teacher as `FITNESS_SYNC_STORAGE_FAILED`.
        throw new Refusal('删除准备期间批次明细已改变')
      }
      // The mark commits or fails together with the deletion, so the journal tells truthfully
      // whether the rows were removed.
      const entry = await markRowsChanged(transaction, kind, snapshot)
      if (!sameData(await transaction.objectStore('recovery_journal').get(entry.key), entry)) {
        throw new Refusal('删除事务安全快照读回不一致')
      }
      deleteRows(transaction, 'records', snapshot.records)
    },
  )
}

function unlist(local: KeyStore, batchId: string, listed: unknown): void {
  const index = parseIndex(local.get(INDEX_KEY), '删除后批次索引无法核对')
  // Only this batch's entry is compared, so changes made to other batches meanwhile are kept.
  if (!sameData(findBatch(index, batchId), listed))
    throw new Error('删除期间目标批索引已改变，未覆盖现有索引')
  index.batches = index.batches.filter((batch) => batch?.batch_id !== batchId)
  delete index.exempt?.[batchId]
  writeIndexStrict(local, index)
  if (local.get(INDEX_KEY) !== JSON.stringify(index)) throw new Error('删除后批次索引读回不一致')
}

function relist(local: KeyStore, batchId: string, earlier: StoredIndex): void {
  const partsOf = (index: StoredIndex) => ({
    meta: findBatch(index, batchId),
    exempt: entryOf(index.exempt, batchId),
  })
  const read = () => parseIndex(local.get(INDEX_KEY), INDEX_UNREADABLE)
  const index = read()
  const before = partsOf(earlier)
  const now = partsOf(index)
  // Each part may be as before, missing or different. Missing parts are put back, different ones
  // are refused, and if nothing is missing no write is made.
  if (sameData(now, before)) return
  if (now.meta && !sameData(now.meta, before.meta)) throw new Error('目标批索引已有新值，未覆盖现有索引')
  if (now.exempt && !sameData(now.exempt, before.exempt))
    throw new Error('目标批免测名单已有新值，未覆盖现有索引')

  // `indexOf` compares by identity, which works because `before.meta` was found in this same list.
  // If B was second in C, B, A and the index now holds C, A, it goes back in at position 1.
  if (before.meta && !now.meta) index.batches.splice(earlier.batches.indexOf(before.meta), 0, before.meta)
  if (before.exempt) {
    index.exempt ??= {}
    setEntry(index.exempt, batchId, before.exempt)
  }
  // Thrown when the write raised no error but the stored parts still differ.
  let failure: unknown = new Error('目标批索引恢复读回不一致')
  try {
    writeIndexStrict(local, index)
  } catch (error) {
    // A write that complained and is there all the same counts as done.
    failure = error
  }
  if (!sameData(partsOf(read()), before)) throw failure
}

/** Gives the error that says how far the batch could be put back. */
async function takeBack(base: StoreBase, snapshot: BatchSnapshot, cause: unknown): Promise<Error> {
  // The journal is cleared last, so a restore that fails leaves the snapshot stored.
  // `deleteRecovery` tells the caller which of the two outcomes it was.
  try {
    await restoreDeletedBatch(base, snapshot)
    await finish(base.journal)
  } catch (failure) {
    base.journal.abandon()
    const words = `删除仅部分完成，原账恢复未完整核验：${messageOf(failure)}。安全快照保留，请勿重复删除，先备份核对`
    return Object.assign(followedBy(cause, words), { deleteRecovery: 'partial' })
  }
  const words = '已读回核验恢复该批删除前的索引、免测名单与明细，其他批次保留'
  return Object.assign(followedBy(cause, words), { deleteRecovery: 'restored' })
}

async function finish(journal: Journal): Promise<void> {
  await journal.finish()
  if (await journal.read()) throw new Error('删除恢复日志清理读回不一致')
}

/** Unlike an ordinary read, this never takes a damaged index for an empty one. */
function parseIndex(text: string | null, refusal: string): StoredIndex {
  // No stored text counts as an empty list, but text without a `batches` array, such as `{}`, is
  // refused.
  const index = text === null ? { batches: [] } : parseJson(text)
  if (!Array.isArray(fieldsOf(index)['batches'])) throw new Error(refusal)
  return index as StoredIndex
}

function followedBy(cause: unknown, words: string): Error {
  // The first error's code survives the joined message, so callers can still branch on it.
  const code = codeOf(cause)
  return Object.assign(new Error(`${messageOf(cause)}；${words}`, { cause }), code && { code })
}
