/*
 * Binds the store's operations to one shared base and hands them out as a single object, so
 * callers pass only batch ids, rows and lists. A call reaches its operation either directly or
 * after `base.withLock` has taken the lock and dealt with an interrupted write. That lock is not
 * re-entrant: work already inside `withBatchLock` has to use the `Locked` members, since a
 * self-locking one would wait for the lock its own caller holds. The index lives as one text in
 * `world.local` while rows live in the database, so index members can answer at once where row
 * members return promises.
 */
import { unwrap, wrap } from 'idb'
import type { SpecialEntry } from '../batch/special-list.ts'
import type { ExemptEntry } from '../import/school-info.ts'
import {
  applyConfirmedScoreOnce,
  applyCorrectionOnce,
  applyReceivedScoreOnce,
} from '../inbound/apply-correction.ts'
import { bindCorrectionTarget } from '../inbound/bind-correction.ts'
import {
  readBindingForRecord,
  readCommittedReceipt,
  readRulePackage,
  readRulePackageForRecord,
} from '../inbound/reads.ts'
import { applyScoreOnce, bindScoreTarget } from '../inbound/single-score.ts'
import type { FitnessDetailRecord } from '../record.ts'
import {
  deleteArchive,
  deleteArchiveLocked,
  type FitnessArchiveEntry,
  importArchive,
  importArchiveLocked,
  loadAny,
  loadArchive,
  readArchiveIndex,
  restoreDeletedArchive,
  writeArchiveIndex,
} from './backup/archives.ts'
import { exportAll } from './backup/export.ts'
import { archiveGrade6, archiveGrade6Locked } from './backup/graduation.ts'
import { clearAllLocked, refuseWhileBound, restoreAll, restoreAllLocked } from './backup/restore.ts'
import { createBase, type StoreBase } from './base.ts'
import {
  exemptOf,
  type FitnessBatchIndex,
  type FitnessBatchMeta,
  type ListChange,
  readIndex,
  setExempt,
  setSpecial,
  updateIndex,
  writeIndexOrAlert,
  writeIndexStrict,
} from './batch-index.ts'
import { type BatchSnapshot, dropBatchRows, loadBatch, loadBatchRaw, replaceBatchRows } from './batch-rows.ts'
import { DB_NAME, DB_VERSION, type FitnessDatabase } from './database.ts'
import { deleteBatchLocked, restoreDeletedBatch } from './delete-batch.ts'
import { journalRequest } from './journal.ts'
import { adoptOrphanBatch, orphanScan } from './orphans.ts'
import { restoreSavedBatch, saveBatchLocked, voidBatchRecords } from './save-batch.ts'
import { ARCHIVE_INDEX_KEY, INDEX_KEY, writeStrict } from './storage-keys.ts'
import { takeBack } from './take-back.ts'
import type { StoreWorld } from './world.ts'

/**
 * Derived from the returned object, so adding, renaming or retyping a member there changes this
 * type for its users.
 */
export type FitnessStore = ReturnType<typeof createFitnessStore>

/**
 * The base comes first so that `bound` and `locked` can supply it and leave the remaining
 * parameters, with their types, to the caller.
 */
type Operation<Args extends unknown[], Result> = (base: StoreBase, ...args: Args) => Result

/**
 * The batches of the teacher's computer. A member that ends in `Locked` is for work inside `withBatchLock`; one
 * that begins with an underscore is for the workbench's repair tools.
 */
export function createFitnessStore(world: StoreWorld) {
  // Created once per store: connection, journal state and the record of a finished recovery live
  // in this closure, and the members below have to share it to see one another's active journal.
  const base = createBase(world, takeBack)
  // Adds no lock of its own. Whether the call is guarded depends on the operation itself or on a
  // caller that already holds the lock.
  const bound =
    <Args extends unknown[], Result>(operation: Operation<Args, Result>) =>
    (...args: Args) =>
      operation(base, ...args)
  // The operation starts only once the lock is held and recovery has run, so what it reads cannot
  // be the half-done state of an interrupted write.
  const locked =
    <Args extends unknown[], Result>(operation: Operation<Args, Promise<Result>>) =>
    (...args: Args) =>
      base.withLock(() => operation(base, ...args))
  // The change has to finish synchronously: `updateIndex` writes as soon as it returns, so
  // anything an async change did after its first `await` would miss the write.
  const changeIndex = <T>(change: (index: FitnessBatchIndex) => T) =>
    base.withLock(() => updateIndex(world.local, change))

  return {
    KEY: INDEX_KEY,
    ARCH_KEY: ARCHIVE_INDEX_KEY,
    DB_NAME,
    DB_VERSION,
    STORE: 'records',
    ARCH_STORE: 'archive',
    RECOVERY_STORE: 'recovery_journal',
    SYNC_BINDING_STORE: 'sync_bindings',
    SYNC_INBOUND_STORE: 'sync_inbound',
    SYNC_RULE_STORE: 'sync_rules',

    // Gives the plain `IDBDatabase` under the idb wrapper. It is the store's own connection, so
    // closing it closes it for the other members too.
    open: async (): Promise<IDBDatabase> => unwrap(await base.open()),
    // The purpose does not select a lock: different purposes still wait for each other, because
    // the whole store has one.
    withBatchLock: <T>(_purpose: string, work: () => T | Promise<T>) => base.withLock(work),

    // Parsed anew at each call, so editing the result changes nothing until it is saved.
    index: () => readIndex(world.local),
    // Takes no lock and reports a failed write through `world.alert` instead of throwing. The
    // caller goes on as if it had succeeded.
    saveIndex: (index: FitnessBatchIndex) => writeIndexOrAlert(world, index),
    // Throws when the text cannot be written or reads back differently, for callers whose next
    // step depends on the index. It takes no lock either.
    saveIndexStrict: (index: FitnessBatchIndex) => writeIndexStrict(world.local, index),
    updateIndex: changeIndex,
    // Returns the change's result directly, not a promise. Reading and writing happen without a
    // pause, but only the caller's lock keeps other pages from writing an index they read earlier.
    updateIndexLocked: <T>(change: (index: FitnessBatchIndex) => T) => updateIndex(world.local, change),
    getExempt: (batchId: string) => exemptOf(readIndex(world.local), batchId),
    // A function is applied to the list as it stands under the lock: if two windows each append
    // one entry, the second sees the first's and both stay. A plain array replaces whatever is
    // there.
    setExempt: (batchId: string, list: ListChange<ExemptEntry>) =>
      changeIndex((index) => setExempt(index, batchId, list)),
    getSpecial: () => readIndex(world.local).special,
    saveSpecial: (list: ListChange<SpecialEntry>) => changeIndex((index) => setSpecial(index, list)),

    saveBatch: locked(saveBatchLocked),
    saveBatchLocked: bound(saveBatchLocked),
    voidBatchRecords: bound(voidBatchRecords),
    deleteBatch: locked(deleteBatchLocked),
    deleteBatchLocked: bound(deleteBatchLocked),
    loadBatch: bound(loadBatch),
    loadBatchRaw: bound(loadBatchRaw),
    orphanScan: bound(orphanScan),
    adoptOrphanBatch: bound(adoptOrphanBatch),

    archIndex: () => readArchiveIndex(world.local),
    archiveGrade6: bound(archiveGrade6),
    archiveGrade6Locked: bound(archiveGrade6Locked),
    importArchive: bound(importArchive),
    importArchiveLocked: bound(importArchiveLocked),
    loadArchive: bound(loadArchive),
    deleteArchive: bound(deleteArchive),
    deleteArchiveLocked: bound(deleteArchiveLocked),
    loadAny: bound(loadAny),
    exportAll: bound(exportAll),
    restoreAll: bound(restoreAll),
    restoreAllLocked: bound(restoreAllLocked),

    bindInboundScoreTarget: bound(bindScoreTarget),
    applyInboundScoreOnce: bound(applyScoreOnce),
    bindInboundCorrectionTarget: bound(bindCorrectionTarget),
    applyInboundCorrectionOnce: bound(applyCorrectionOnce),
    applyReceivedScoreOnce: bound(applyReceivedScoreOnce),
    applyConfirmedScoreOnce: bound(applyConfirmedScoreOnce),
    readCommittedScoreReceipt: bound(readCommittedReceipt),
    readSyncRulePackage: bound(readRulePackage),
    readCorrectionBindingForRecord: bound(readBindingForRecord),
    readBoundRulePackageForRecord: bound(readRulePackageForRecord),

    _clearAllDetail: locked(clearAllLocked),
    _clearAllDetailLocked: bound(clearAllLocked),
    _deleteBatchDetailsSilent: bound(dropBatchRows),
    _assertNoSyncBindingsLocked: bound(refuseWhileBound),
    _restoreSaveBatchLocked: bound(restoreSavedBatch),
    _restoreDeletedBatchLocked: bound(restoreDeletedBatch),
    _restoreDeletedArchiveLocked: bound(restoreDeletedArchive),
    _beginRecoveryJournal: base.journal.begin,
    _finishRecoveryJournal: base.journal.finish,
    _recoverInterrupted: base.recover,
    _recoverInterruptedLocked: base.recoverLocked,
    // Lets callers work with plain IndexedDB objects: the database is wrapped on the way in, the
    // store is unwrapped for the callback, and the returned request is wrapped into a promise. The
    // cast checks nothing, so the database has to have this store's schema.
    _journalRequest: <T>(
      database: IDBDatabase,
      mode: 'readonly' | 'readwrite',
      request: (store: IDBObjectStore) => IDBRequest<T>,
    ) => journalRequest(wrap(database) as FitnessDatabase, mode, (store) => wrap(request(unwrap(store)))),
    // Only `batch_id` is taken from `meta`; listing the batch in the index is left to the caller.
    // Unless `keepKeys` is true, the passed rows themselves get new keys, such as `B1|S7|0` for
    // student `S7` at position 0 of batch `B1`.
    _replaceBatchDetails: (
      meta: FitnessBatchMeta,
      rows: readonly FitnessDetailRecord[],
      archiveRows?: readonly FitnessDetailRecord[] | null,
      keepKeys?: boolean,
      snapshot?: BatchSnapshot | null,
    ) => replaceBatchRows(base, meta.batch_id, rows, { archiveRows, keepKeys, snapshot }),
    _writeLocalStrict: (key: string, text: string | null) => writeStrict(world.local, key, text),
    _saveArchIndexStrict: (list: readonly FitnessArchiveEntry[]) => writeArchiveIndex(world.local, list),
    // Returns nothing whether or not the write succeeded, so a caller cannot tell from it that the
    // stored list is still the old one.
    _saveArchIndex(list: readonly FitnessArchiveEntry[]) {
      try {
        writeArchiveIndex(world.local, list)
      } catch {
        // Whoever has to know calls the strict one.
      }
    },
  }
}
