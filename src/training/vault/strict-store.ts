import type { IDBPDatabase } from 'idb'
import { openDatabase } from '../../kit/env/database.ts'
import type { Databases } from '../../kit/env/env.ts'

/** A database with one store, and the teacher's words for what can go wrong with it. */
export interface StorePlan {
  database: string
  store: string
  cannotOpen: string
  notDurable: string
  notWritten: string
}

export interface StrictStore {
  get(key: string): Promise<unknown>
  /**
   * Shows `decide` what stands under the key, and puts there what it gives, in one transaction that has reached
   * the disk when this ends. Nothing is written when it gives what it was shown, or throws.
   */
  update<T>(key: string, decide: (found: unknown) => T): Promise<T>
}

/** Runs the work over a connection of its own. */
export async function withStrictStore<T>(
  databases: Databases | undefined,
  plan: StorePlan,
  work: (store: StrictStore) => Promise<T>,
): Promise<T> {
  const database = await connect(databases, plan)
  try {
    return await work({
      get: (key) => database.get(plan.store, key),
      update: (key, decide) => update(database, plan, key, decide),
    })
  } finally {
    database.close()
  }
}

function connect(databases: Databases | undefined, plan: StorePlan): Promise<IDBPDatabase> {
  return new Promise((resolve, reject) => {
    const fail = (cause?: unknown) => reject(new Error(plan.cannotOpen, { cause }))
    if (!databases) return fail()
    openDatabase(databases, {
      name: plan.database,
      version: 1,
      upgrade: (database) => void database.createObjectStore(plan.store),
      blocked: () => reject(new Error('请关闭其他训练页面后重试')),
    }).then(resolve, fail)
  })
}

async function update<T>(
  database: IDBPDatabase,
  plan: StorePlan,
  key: string,
  decide: (found: unknown) => T,
) {
  /** What the platform says of a failure is not for the teacher. */
  async function ask<Result>(request: () => Result | Promise<Result>): Promise<Result> {
    try {
      return await request()
    } catch (cause) {
      throw new Error(plan.notWritten, { cause })
    }
  }

  const { store, done, durability } = await ask(() =>
    database.transaction(plan.store, 'readwrite', { durability: 'strict' }),
  )
  done.catch(() => undefined)
  if (durability !== 'strict') throw new Error(plan.notDurable)
  const found: unknown = await ask(() => store.get(key))
  const next = decide(found)
  if (next !== found) await ask(() => store.put(next, key))
  await ask(() => done)
  return next
}
