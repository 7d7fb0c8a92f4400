import { visibleRows } from '../../batch/rows.ts'
import type { FitnessDetailRecord } from '../../record.ts'
import type { StoreBase } from '../base.ts'
import { readIndex } from '../batch-index.ts'
import { transact } from '../database.ts'
import { readArchiveIndex } from './archives.ts'
import { buildBackupPayload, type FitnessBackup, isBackedUp, SIBLING_DATABASES } from './backup-file.ts'
import { dumpDatabase, idbDump } from './dumps.ts'

/** Every row under its key: voided ones and orphans too, which a backup leaves out. */
export interface AllRows {
  records: FitnessDetailRecord[]
  archive: FitnessDetailRecord[]
}

/** A whole backup or none: it rejects when any part cannot be read. */
export async function exportAll(base: StoreBase): Promise<FitnessBackup> {
  return backupOf(base, await readAllRows(base), dumpDatabase)
}

/** What a rollback needs. Both parts share their rows, so that the database stores each once. */
export async function takeSnapshot(base: StoreBase): Promise<FitnessBackup & { rows: AllRows }> {
  const rows = await readAllRows(base)
  return { ...(await backupOf(base, rows, idbDump)), rows }
}

async function readAllRows(base: StoreBase): Promise<AllRows> {
  return transact(await base.open(), ['records', 'archive'], 'readonly', async (transaction) => ({
    records: await transaction.objectStore('records').getAll(),
    archive: await transaction.objectStore('archive').getAll(),
  }))
}

async function backupOf(
  { world }: StoreBase,
  rows: AllRows,
  dump: typeof dumpDatabase,
): Promise<FitnessBackup> {
  const { local } = world
  const texts = local
    .keys()
    .filter(isBackedUp)
    .map((key) => [key, local.get(key) ?? ''] as const)
  const batches = readIndex(local).batches.map((meta) => ({
    meta,
    records: visibleRows(rows.records.filter((row) => row.batch_id === meta.batch_id)),
  }))
  const archives = readArchiveIndex(local).map((meta) => ({
    meta,
    records: rows.archive.filter((row) => row.archive_id === meta.archive_id),
  }))
  const dumps = await Promise.all(
    SIBLING_DATABASES.map(async (name) => [name, await dump(world, name)] as const),
  )
  return buildBackupPayload(world, Object.fromEntries(texts), batches, archives, Object.fromEntries(dumps))
}
