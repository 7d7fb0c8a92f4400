/*
 * Picks the undoing by the prefix of the entry's kind, which also decides the shape its snapshot
 * is cast to. Kinds without a known prefix count as whole-store snapshots.
 */
import { type ArchiveSnapshot, restoreDeletedArchive } from './backup/archives.ts'
import { restoreSnapshot, type StoreSnapshot } from './backup/restore.ts'
import type { TakeBack } from './base.ts'
import type { BatchSnapshot } from './batch-rows.ts'
import { restoreDeletedBatch } from './delete-batch.ts'
import { restoreSavedBatch } from './save-batch.ts'

/** Undoes the write that a journal entry tells of. Interrupted itself, it can be run again. */
export const takeBack: TakeBack = async (base, { kind, phase, snapshot }) => {
  // This phase is stored in the transaction that changes the rows. Without it a batch's rows are
  // untouched, so nothing is undone.
  const rowsChanged = phase === 'details'
  if (kind.startsWith('saveBatch:')) {
    if (rowsChanged) await restoreSavedBatch(base, snapshot as BatchSnapshot)
  } else if (kind.startsWith('deleteBatch:')) {
    if (rowsChanged) await restoreDeletedBatch(base, snapshot as BatchSnapshot)
  } else if (kind.startsWith('deleteArchive:')) {
    await restoreDeletedArchive(base, snapshot as ArchiveSnapshot)
  } else {
    await restoreSnapshot(base, kind, snapshot as StoreSnapshot)
  }
}
