import { unwrap } from 'idb'
import { openExistingDatabase } from '../../../../kit/env/database.ts'
import { fieldsOf, listOf } from '../../../../kit/plain-data.ts'
import type { StoreWorld } from '../world.ts'

/** The rows of another module's database, store by store. */
export interface DatabaseDump {
  stores: Record<string, { key?: IDBValidKey; value: unknown }[]>
}

type World = Pick<StoreWorld, 'databases'>

/** A database as it stands; a missing one is empty, and one that cannot be read rejects. */
export async function dumpDatabase(world: World, name: string): Promise<DatabaseDump> {
  const database = await openExisting(world, name)
  try {
    const names = [...(database?.objectStoreNames ?? [])]
    if (!database || names.length === 0) return { stores: {} }
    const transaction = database.transaction(names)
    const dumpStore = async (store: string) => {
      const source = transaction.objectStore(store)
      const [keys, values] = await Promise.all([source.getAllKeys(), source.getAll()])
      return [store, keys.map((key, i) => ({ key, value: values[i] as unknown }))] as const
    }
    const [stores] = await Promise.all([Promise.all(names.map(dumpStore)), transaction.done])
    return { stores: Object.fromEntries(stores) }
  } finally {
    database?.close()
  }
}

/** The same, but one that cannot be read is empty too. */
export function idbDump(world: World, name: string): Promise<DatabaseDump> {
  return dumpDatabase(world, name).catch(() => ({ stores: {} }))
}

/** Puts a dump's rows into the stores that the database has, beside those that are there; gives how many. */
export async function idbRestore(
  world: World,
  name: string,
  dump: DatabaseDump | null | undefined,
): Promise<number> {
  const stores = storesOf(dump)
  const database = stores.length > 0 ? await openExisting(world, name) : undefined
  try {
    const taken = stores.filter(([store]) => database?.objectStoreNames.contains(store))
    if (!database || taken.length === 0) return 0
    const transaction = database.transaction([...database.objectStoreNames], 'readwrite')
    const puts = taken.flatMap(([store, rows]) =>
      rows.map((row) => tryPut(unwrap(transaction).objectStore(store), row)),
    )
    await transaction.done
    return (await Promise.all(puts)).filter(Boolean).length
  } finally {
    database?.close()
  }
}

export function countRows(dump: DatabaseDump): number {
  return storesOf(dump).reduce((count, [, rows]) => count + rows.length, 0)
}

function storesOf(dump: unknown): (readonly [string, readonly unknown[]])[] {
  return Object.entries(fieldsOf(fieldsOf(dump)['stores'])).map(([store, rows]) => [store, listOf(rows)])
}

async function openExisting({ databases }: World, name: string) {
  if (!databases) throw new Error('当前浏览器没有可用的本地数据库')
  return openExistingDatabase(databases, name)
}

/** A row that its store refuses does not take the others with it. */
function tryPut(store: IDBObjectStore, row: unknown): Promise<boolean> {
  const { key, value } = fieldsOf(row)
  return new Promise<boolean>((resolve) => {
    const request =
      store.keyPath === null ? store.put(value, key as IDBValidKey | undefined) : store.put(value)
    request.addEventListener('success', () => resolve(true))
    request.addEventListener('error', (event) => {
      event.preventDefault()
      event.stopPropagation()
      resolve(false)
    })
  }).catch(() => false)
}
