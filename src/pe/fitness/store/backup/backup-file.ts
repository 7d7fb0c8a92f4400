import { fieldsOf, isMap } from '../../../../kit/plain-data.ts'
import type { FitnessDetailRecord } from '../../record.ts'
import type { FitnessBatchMeta } from '../batch-index.ts'
import { type StoreWorld, timeStamp } from '../world.ts'
import type { FitnessArchiveEntry } from './archives.ts'
import type { DatabaseDump } from './dumps.ts'

interface WithRows<Meta> {
  meta: Meta
  records: FitnessDetailRecord[]
}

/** What a backup holds: no voided rows, no photos, and nothing of other devices' bindings. */
export interface BackupContent {
  localStorage: Record<string, string>
  fitness: { batches: WithRows<FitnessBatchMeta>[]; archives: WithRows<FitnessArchiveEntry>[] }
  idb: Record<string, DatabaseDump>
}

export interface FitnessBackup extends BackupContent {
  format: typeof BACKUP_FORMAT
  exported_at: string
}

export const BACKUP_FORMAT = 'mingtai.pe-backup.v1'

/** The databases of team training, class lessons and leave. */
export const SIBLING_DATABASES = ['mingtai-pe-team', 'mingtai-pe-class', 'mingtai-pe-classroom']

/** Whether a storage key belongs to one of the shared cores. No other is read or written by a backup. */
export function isBackedUp(key: string): boolean {
  return key.startsWith('mingtai.pe-')
}

export function buildBackupPayload(
  world: Pick<StoreWorld, 'clock'>,
  keys: BackupContent['localStorage'],
  batches: BackupContent['fitness']['batches'],
  archives: BackupContent['fitness']['archives'],
  dumps: BackupContent['idb'],
): FitnessBackup {
  return {
    format: BACKUP_FORMAT,
    exported_at: timeStamp(world),
    localStorage: keys,
    fitness: { batches, archives },
    idb: dumps,
  }
}

/** The content of a backup file. Throws for one that would empty the store by mistake, or reach beyond it. */
export function readBackup(file: unknown): BackupContent {
  const { format, localStorage, fitness, idb } = fieldsOf(file)
  const { batches, archives } = fieldsOf(fitness)
  const dumps = idb ?? {}
  const isSound =
    format === BACKUP_FORMAT &&
    isMap(localStorage) &&
    Object.entries(localStorage).every(([key, text]) => isBackedUp(key) && typeof text === 'string') &&
    isMap(dumps) &&
    Object.keys(dumps).every((name) => SIBLING_DATABASES.includes(name))
  if (!isSound) throw notABackup()
  return {
    localStorage: localStorage as BackupContent['localStorage'],
    fitness: { batches: readParts(batches, 'batch_id'), archives: readParts(archives ?? [], 'archive_id') },
    idb: dumps as BackupContent['idb'],
  }
}

function readParts<Meta>(parts: unknown, id: keyof Meta & string): WithRows<Meta>[] {
  if (!Array.isArray(parts)) throw notABackup()
  return parts.map(fieldsOf).map(({ meta, records = [] }) => {
    if (!fieldsOf(meta)[id] || !Array.isArray(records) || !records.every(isMap)) throw notABackup()
    return { meta: meta as Meta, records }
  })
}

const notABackup = () => new Error(`不是合法的备份包（${BACKUP_FORMAT}）`)
