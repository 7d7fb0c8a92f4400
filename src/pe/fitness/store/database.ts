import { type DBSchema, type IDBPDatabase, type IDBPTransaction, type StoreNames, unwrap } from 'idb'
import { openDatabase } from '../../../kit/env/database.ts'
import type { Databases } from '../../../kit/env/env.ts'
import { type Fields, fieldsOf } from '../../../kit/plain-data.ts'
import type { FitnessDetailRecord, RecordKey } from '../record.ts'
import { codeOf, demand, failingAs, Refusal, syncError } from './errors.ts'

/** The one write that is under way, and how to take it back. */
export interface RecoveryJournalEntry {
  key: 'active'
  kind: string
  created_at?: string
  /** Written in the same transaction as the rows: it is there exactly when they have changed. */
  phase?: 'details'
  snapshot: unknown
}

/** What concerns other devices is checked each time it is read. */
export interface FitnessSchema extends DBSchema {
  records: { key: RecordKey; value: FitnessDetailRecord }
  archive: { key: RecordKey; value: FitnessDetailRecord }
  sync_bindings: { key: string; value: unknown }
  sync_inbound: { key: string; value: unknown }
  sync_rules: { key: string; value: unknown }
  recovery_journal: { key: string; value: RecoveryJournalEntry }
}

export type FitnessDatabase = IDBPDatabase<FitnessSchema>

export type StoreName = StoreNames<FitnessSchema>

export type Transaction<Mode extends IDBTransactionMode = 'readwrite'> = IDBPTransaction<
  FitnessSchema,
  StoreName[],
  Mode
>

/** For what only reads, in a transaction of either kind. */
export type Reading = Transaction<'readonly'> | Transaction

export const DB_NAME = 'mingtai-pe-fitness'
export const DB_VERSION = 5

const KEY_PATHS: readonly (readonly [StoreName, string])[] = [
  ['records', 'pk'],
  ['archive', 'pk'],
  ['sync_bindings', 'key'],
  ['sync_inbound', 'key'],
  ['sync_rules', 'key'],
  ['recovery_journal', 'key'],
]

/** A database of any earlier version keeps its rows and gains the stores that it lacks. */
export function connect(databases: Databases, closed: () => void): Promise<FitnessDatabase> {
  return openDatabase<FitnessSchema>(databases, {
    name: DB_NAME,
    version: DB_VERSION,
    upgrade(database) {
      for (const [name, keyPath] of KEY_PATHS) {
        if (!database.objectStoreNames.contains(name)) database.createObjectStore(name, { keyPath })
      }
    },
    closed,
  })
}

/**
 * The work's result once all its writes have landed; when it fails, none has. The work may wait only for its
 * own requests: the database ends a transaction that has none left.
 */
export async function transact<Mode extends 'readonly' | 'readwrite', T>(
  database: FitnessDatabase,
  stores: StoreName[],
  mode: Mode,
  work: (transaction: Transaction<Mode>) => T | Promise<T>,
): Promise<T> {
  const transaction = failingAs('FITNESS_SYNC_STORAGE_FAILED', () => database.transaction(stores, mode))
  const ended = transaction.done.catch(() => undefined)
  try {
    const result = await work(transaction)
    await transaction.done
    return result
  } catch (error) {
    try {
      transaction.abort()
    } catch {
      // The database has ended it already.
    }
    await ended
    throw codeOf(error) || error instanceof Refusal ? error : syncError('FITNESS_SYNC_STORAGE_FAILED', error)
  }
}

/** For thousands of writes that nobody waits for one by one: a failure of any ends the transaction. */
export function bulk(transaction: Transaction, name: 'records' | 'archive'): IDBObjectStore {
  return unwrap(transaction).objectStore(name)
}

/** The bindings that a test accepts, in the order of their keys and not yet checked. */
export async function findBindings(
  transaction: Reading,
  accepts: (row: Fields) => boolean,
): Promise<Fields[]> {
  const rows = await transaction.objectStore('sync_bindings').getAll()
  return rows.map(fieldsOf).filter(accepts)
}

/** Rows that another device is bound to change only through that device's operations. */
export async function refuseBoundBatch(transaction: Reading, batchId: string): Promise<void> {
  const bindings = await findBindings(transaction, (row) => row['batchId'] === batchId)
  demand(bindings.length === 0, 'FITNESS_SYNC_PROTECTED')
}

export async function refuseAnyBinding(transaction: Reading): Promise<void> {
  demand((await transaction.objectStore('sync_bindings').count()) === 0, 'FITNESS_SYNC_PROTECTED')
}
