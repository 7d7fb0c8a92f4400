import { type IDBPDatabase, type IDBPTransaction, unwrap } from 'idb'
import { type DatabasePlan, openDatabase, openExistingDatabase } from '../../../kit/env/database.ts'
import type { Databases } from '../../../kit/env/env.ts'
import { keyOf, STORES, type StoreName } from './rows.ts'

export const DB_NAME = 'mingtai-pe-team'

const PLAN: DatabasePlan<unknown> = { name: DB_NAME, version: 2, upgrade: addStores }

export type Writing = IDBPTransaction<unknown, StoreName[], 'readwrite'>

/** What is said of a transaction that ended without a reason of its own. */
export interface Fallbacks {
  failed: string
  aborted: string
}

export interface Connection {
  /** The connection that is held; null before the first use. */
  held(): IDBDatabase | null
  open(): Promise<IDBDatabase>
  read<Row>(store: StoreName): Promise<Row[]>
  /** Gives the work's result once it is committed. Whatever the work throws, nothing of it is stored. */
  write<T>(stores: StoreName[], words: Fallbacks, work: (writing: Writing) => Promise<T>): Promise<T>
}

export function createConnection(databases: Databases | undefined): Connection {
  let opening: Promise<IDBPDatabase> | undefined
  let held: IDBDatabase | null = null
  const forget = () => {
    opening = undefined
    held = null
  }

  async function connect(): Promise<IDBPDatabase> {
    if (!databases) throw new Error('IndexedDB 不可用')
    opening ??= openDatabase(databases, { ...PLAN, closed: forget })
    try {
      const database = await opening
      held = unwrap(database)
      return database
    } catch (error) {
      forget()
      throw error
    }
  }

  return {
    held: () => held,
    open: async () => unwrap(await connect()),
    read: async (store) => (await connect()).getAll(store),
    async write(stores, words, work) {
      const writing = (await connect()).transaction(stores, 'readwrite')
      // The work hears of a failure first, and with the better reason.
      writing.done.catch(() => undefined)
      try {
        const result = await work(writing)
        await writing.done
        return result
      } catch (error) {
        abort(writing)
        const bareAbort = (error as Error | null)?.name === 'AbortError'
        throw bareAbort ? (writing.error ?? new Error(words.aborted)) : (error ?? new Error(words.failed))
      }
    },
  }
}

/** For whoever brings rows to a computer on which no team page was ever opened. Stores that are there stay. */
export async function makeStores(databases: Databases): Promise<void> {
  const found = await openExistingDatabase(databases, DB_NAME)
  const hasStores = found !== undefined && found.objectStoreNames.length > 0
  found?.close()
  if (!hasStores) (await openDatabase(databases, PLAN)).close()
}

/** A backup may have made the database without any store, by opening it without a version. */
function addStores(database: IDBPDatabase): void {
  for (const name of STORES) {
    if (!database.objectStoreNames.contains(name)) database.createObjectStore(name, { keyPath: keyOf(name) })
  }
}

function abort(writing: Writing): void {
  try {
    writing.abort()
  } catch {
    // The database has ended it already.
  }
}
