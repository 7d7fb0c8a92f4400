import { makeStores, DB_NAME as TEAM_DATABASE } from '../../../team/store/connection.ts'
import type { StoreBase } from '../base.ts'
import { readIndex, updateIndex, writeIndexStrict } from '../batch-index.ts'
import { bulk, refuseAnyBinding, transact } from '../database.ts'
import { underJournal } from '../rollback.ts'
import { saveBatchLocked } from '../save-batch.ts'
import { ARCHIVE_INDEX_KEY, INDEX_KEY, putBack } from '../storage-keys.ts'
import { importArchiveLocked, readArchiveIndex, writeArchiveIndex } from './archives.ts'
import { type FitnessBackup, isBackedUp, readBackup } from './backup-file.ts'
import { countRows, idbRestore } from './dumps.ts'
import { type AllRows, takeSnapshot } from './export.ts'
import { restoreKeys } from './restore-keys.ts'

export interface Restored {
  /** Batches. */
  restored: number
  archives: number
  /** Rows of other modules' databases that no store here could take. */
  skipped: number
}

/** The store before a change to all of it. Earlier versions left only the backup in the journal. */
export type StoreSnapshot = FitnessBackup & { rows?: AllRows }

/** Brings a backup back: in the place of everything (`replace`), wholly or not at all, or else beside it. */
export async function restoreAll(base: StoreBase, file: unknown, mode?: string): Promise<Restored> {
  readBackup(file)
  return base.withLock(async () => {
    const work = () => restoreAllLocked(base, file, mode)
    if (mode !== 'replace') return work()
    await refuseWhileBound(base)
    return underSnapshot(base, 'restoreAll:replace', work, '恢复失败后的持久快照回滚也失败')
  })
}

export async function restoreAllLocked(base: StoreBase, file: unknown, mode?: string): Promise<Restored> {
  const backup = readBackup(file)
  const { batches, archives } = backup.fitness
  const { local } = base.world
  // A storage that takes nothing shows here, before anything is cleared.
  writeIndexStrict(local, readIndex(local))
  writeArchiveIndex(local, readArchiveIndex(local))
  if (mode === 'replace') await clearAllLocked(base)

  for (const { meta, records } of batches) await saveBatchLocked(base, meta, records, true)
  for (const { meta, records } of archives) {
    await importArchiveLocked(base, { ...meta, exported_at: meta.created_at, records })
  }
  const skipped = await loadSiblings(base, backup.idb)
  restoreKeys(local, backup, mode === 'replace')
  return { restored: batches.length, archives: archives.length, skipped }
}

/** Removes every batch and archive; the list of special constitutions and a file's score tables stay. */
export async function clearAllLocked(base: StoreBase): Promise<true> {
  await replaceAllRows(base, { records: [], archive: [] })
  updateIndex(base.world.local, (index) => Object.assign(index, { batches: [], exempt: {} }))
  writeArchiveIndex(base.world.local, [])
  return true
}

/** Changes to the whole store wait until no other device is bound to any of its rows. */
export async function refuseWhileBound(base: StoreBase): Promise<void> {
  await transact(await base.open(), ['sync_bindings'], 'readonly', refuseAnyBinding)
}

/** Runs a change to the whole store, which ends as it was before when the change fails or is interrupted. */
export async function underSnapshot<T>(
  base: StoreBase,
  kind: string,
  work: () => Promise<T>,
  undoFailed: string,
): Promise<T> {
  const snapshot = await takeSnapshot(base)
  const undo = () => restoreSnapshot(base, kind, snapshot)
  return underJournal(base.journal, { kind, snapshot, work, undo, undoFailed })
}

export async function restoreSnapshot(base: StoreBase, kind: string, snapshot: StoreSnapshot): Promise<void> {
  if (!snapshot.rows) {
    await restoreAllLocked(base, snapshot, 'replace')
    return
  }
  const { local } = base.world
  const texts = snapshot.localStorage
  await replaceAllRows(base, snapshot.rows)
  // An archive touches nothing of the other modules, and they may have written since.
  if (kind.startsWith('archiveGrade6:')) {
    for (const key of [INDEX_KEY, ARCHIVE_INDEX_KEY]) putBack(local, key, texts[key] ?? null)
    return
  }
  // The keys that were added go first: they may have filled the storage.
  const added = local.keys().filter((key) => isBackedUp(key) && !(key in texts))
  for (const key of [...added, ...Object.keys(texts)]) putBack(local, key, texts[key] ?? null)
  await loadSiblings(base, snapshot.idb)
}

async function replaceAllRows(base: StoreBase, rows: AllRows): Promise<void> {
  await transact(
    await base.open(),
    ['records', 'archive', 'sync_bindings'],
    'readwrite',
    async (transaction) => {
      await refuseAnyBinding(transaction)
      for (const name of ['records', 'archive'] as const) {
        const store = bulk(transaction, name)
        store.clear()
        for (const row of rows[name]) store.put(row)
      }
    },
  )
}

/** Gives the number of rows that found no place. */
async function loadSiblings({ world }: StoreBase, dumps: FitnessBackup['idb']): Promise<number> {
  let skipped = 0
  for (const [name, dump] of Object.entries(dumps)) {
    const rows = countRows(dump)
    if (name === TEAM_DATABASE && rows > 0 && world.databases) await makeStores(world.databases)
    skipped += rows - (await idbRestore(world, name, dump))
  }
  return skipped
}
