/*
 * Archives live in two places: their rows in the database's archive store, and a list of them as
 * JSON text under one storage key. Importing stores the rows before listing the archive, and
 * deleting removes the rows before the entry. The functions ending in Locked take no lock
 * themselves, so their caller has to hold it. Deletion also runs under a journal, with a snapshot
 * from which the rows and the list's exact text can be put back.
 */
import type { KeyStore } from '../../../../kit/env/env.ts'
import { fieldsOf, isMap, parseJson } from '../../../../kit/plain-data.ts'
import type { FitnessDetailRecord } from '../../record.ts'
import type { StoreBase } from '../base.ts'
import { deleteRows, loadBatch, rowKey } from '../batch-rows.ts'
import { bulk, type Reading, transact } from '../database.ts'
import { underJournal } from '../rollback.ts'
import { ARCHIVE_INDEX_KEY, putBack, writeStrict } from '../storage-keys.ts'
import { timeStamp } from '../world.ts'

/** Which students an archive holds. */
export interface ArchiveOrigin {
  archive_id: string
  school_year?: string | undefined
  term?: number | undefined
  round?: string | undefined
  source_batch_id?: string | undefined
}

export interface FitnessArchiveEntry extends ArchiveOrigin {
  n: number
  created_at?: string | undefined
}

/** What the store needs of an archive's file. */
export interface ArchiveContent extends ArchiveOrigin {
  exported_at?: string | undefined
  records: readonly FitnessDetailRecord[]
}

export interface ArchiveSnapshot {
  archive_id: string
  records: FitnessDetailRecord[]
  arch_index_raw: string | null
}

export const ARCHIVE_FORMAT = 'mingtai.pe-archive.v1'

const ARCHIVE_PREFIX = 'arch:'

/** Newest first. */
export function readArchiveIndex(local: KeyStore): FitnessArchiveEntry[] {
  return parseArchiveIndex(local.get(ARCHIVE_INDEX_KEY))
}

export function parseArchiveIndex(text: string | null): FitnessArchiveEntry[] {
  const entries = parseJson(text)
  // Any other JSON value counts as an empty list. The elements themselves are not checked, hence
  // the entry?.archive_id in the code that searches them.
  return Array.isArray(entries) ? entries : []
}

export function writeArchiveIndex(local: KeyStore, entries: readonly FitnessArchiveEntry[]): void {
  writeStrict(local, ARCHIVE_INDEX_KEY, JSON.stringify(entries))
}

/** Lists an archive, unless it is listed already. */
export function registerArchive({ world }: StoreBase, archive: ArchiveContent): void {
  const { archive_id, school_year, term, round, source_batch_id } = archive
  const entries = readArchiveIndex(world.local)
  if (entries.some((entry) => entry?.archive_id === archive_id)) return
  // An empty exported_at gets the present time too. A restore passes the old created_at in this
  // field, so the entry keeps its date.
  const created_at = archive.exported_at || timeStamp(world)
  const entry = {
    archive_id,
    school_year,
    term,
    round,
    n: archive.records.length,
    created_at,
    source_batch_id,
  }
  writeArchiveIndex(world.local, [entry, ...entries])
}

/** Copies of an archive's rows under the keys that they are stored by. */
export function archiveRowsOf({ archive_id, records }: ArchiveContent): FitnessDetailRecord[] {
  // The new pk and archive_id come after the spread and so override those that a row brought from
  // its batch.
  return records.map((row, position) => ({ ...row, pk: rowKey(archive_id, row, position), archive_id }))
}

export async function loadArchive(base: StoreBase, archiveId: string): Promise<FitnessDetailRecord[]> {
  return transact(await base.open(), ['archive'], 'readonly', (transaction) => rowsOf(transaction, archiveId))
}

/** For lists that show batches and archives side by side: an archive's id follows "arch:". */
export function loadAny(base: StoreBase, id: string): Promise<FitnessDetailRecord[]> {
  // "arch:arch-5-7" loads the archive "arch-5-7". The bare id has a hyphen, not a colon, after
  // "arch" and would be looked up as a batch.
  return id.startsWith(ARCHIVE_PREFIX)
    ? loadArchive(base, id.slice(ARCHIVE_PREFIX.length))
    : loadBatch(base, id)
}

/** Takes in an archive's file and gives its id; a second time changes nothing. */
export async function importArchive(base: StoreBase, file: unknown): Promise<string> {
  const { format, archive_id, records } = fieldsOf(file)
  // This runs before the lock is taken, so a refused file changes nothing. An empty records list
  // passes and gives an archive with n 0.
  if (format !== ARCHIVE_FORMAT || !archive_id || !Array.isArray(records) || !records.every(isMap)) {
    throw new Error(`不是合法的归档包（${ARCHIVE_FORMAT}）`)
  }
  return base.withLock(() => importArchiveLocked(base, file as ArchiveContent))
}

export async function importArchiveLocked(base: StoreBase, archive: ArchiveContent): Promise<string> {
  await putRows(base, archiveRowsOf(archive)).catch((error: Error) => {
    // The wrapped cause decides the message: none gives the general one, an AbortError gives its
    // own, and another error is thrown on as it is.
    if (!(error.cause instanceof Error)) throw new Error('归档明细写入失败')
    throw error.cause.name === 'AbortError' ? new Error('归档明细写入中止') : error.cause
  })
  registerArchive(base, archive)
  return archive.archive_id
}

export function deleteArchive(base: StoreBase, archiveId: string): Promise<true> {
  return base.withLock(async () => {
    const snapshot: ArchiveSnapshot = {
      archive_id: archiveId,
      records: await loadArchive(base, archiveId),
      arch_index_raw: base.world.local.get(ARCHIVE_INDEX_KEY),
    }
    return underJournal(base.journal, {
      kind: `deleteArchive:${archiveId}`,
      snapshot,
      work: () => deleteArchiveLocked(base, archiveId),
      undo: () => restoreDeletedArchive(base, snapshot),
      undoFailed: '删除归档失败后回滚也失败',
    })
  })
}

export async function deleteArchiveLocked(base: StoreBase, archiveId: string): Promise<true> {
  const { local } = base.world
  // Finding and deleting share one readwrite transaction, so no row can be added to the store
  // between the two.
  await transact(await base.open(), ['archive'], 'readwrite', async (transaction) => {
    deleteRows(transaction, 'archive', await rowsOf(transaction, archiveId))
  })
  const others = readArchiveIndex(local).filter((entry) => entry?.archive_id !== archiveId)
  writeArchiveIndex(local, others)
  return true
}

export async function restoreDeletedArchive(base: StoreBase, snapshot: ArchiveSnapshot): Promise<void> {
  // Putting overwrites rows that are still there, so this works however far the deletion got.
  await putRows(base, snapshot.records)
  putBack(base.world.local, ARCHIVE_INDEX_KEY, snapshot.arch_index_raw)
}

async function rowsOf(transaction: Reading, archiveId: string): Promise<FitnessDetailRecord[]> {
  // Reads the whole archive store and filters in memory, so the cost grows with the rows of all
  // archives; an unknown id gives an empty list.
  const rows = await transaction.objectStore('archive').getAll()
  return rows.filter((row) => row.archive_id === archiveId)
}

async function putRows(base: StoreBase, rows: readonly FitnessDetailRecord[]): Promise<void> {
  await transact(await base.open(), ['archive'], 'readwrite', (transaction) => {
    for (const row of rows) bulk(transaction, 'archive').put(row)
  })
}
