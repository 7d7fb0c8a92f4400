import { type IDBPDatabase, type IDBPTransaction, type StoreNames, wrap } from 'idb'
import type { Databases } from './env.ts'

export interface DatabasePlan<Schema> {
  name: string
  version: number
  /** Brings a new or an older database to this version; when it throws, the database stays as it was. */
  upgrade(
    database: IDBPDatabase<Schema>,
    change: IDBPTransaction<Schema, StoreNames<Schema>[], 'versionchange'>,
    oldVersion: number,
  ): void
  /** The connection has ended, for another page's upgrade or by the browser: whoever kept it opens a new one. */
  closed?(): void
  /** Another page holds on to an older version; the opening goes on waiting. */
  blocked?(): void
}

/** A connection to the database, made or upgraded first. It waits for pages that hold on to an older version. */
export async function openDatabase<Schema = unknown>(
  databases: Databases,
  { name, version, upgrade, closed, blocked }: DatabasePlan<Schema>,
): Promise<IDBPDatabase<Schema>> {
  const request = databases.open(name, version)
  request.addEventListener('blocked', () => blocked?.())
  request.addEventListener('upgradeneeded', ({ oldVersion }) => {
    if (!request.transaction) return
    const change = wrap(request.transaction) as unknown as Parameters<typeof upgrade>[1]
    // The opening fails with it.
    change.done.catch(() => undefined)
    upgrade(change.db, change, oldVersion)
  })
  return (await connection(request, closed)) as IDBPDatabase<Schema>
}

/** A connection to the database as it stands; nothing when there is none, and looking makes none. */
export async function openExistingDatabase(
  databases: Databases,
  name: string,
): Promise<IDBPDatabase | undefined> {
  const request = databases.open(name)
  let missing = false
  request.addEventListener('upgradeneeded', () => {
    missing = true
    request.transaction?.abort()
  })
  try {
    return await connection(request)
  } catch (error) {
    if (missing) return undefined
    throw error
  }
}

/** No connection stands in the way of another page's upgrade. */
async function connection(request: IDBOpenDBRequest, closed?: () => void): Promise<IDBPDatabase> {
  const database = await wrap(request)
  if (!database) throw new Error('The database gave no connection')
  database.addEventListener('versionchange', () => {
    database.close()
    closed?.()
  })
  database.addEventListener('close', () => closed?.())
  return database
}
