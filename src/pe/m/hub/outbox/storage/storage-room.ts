import type { Env } from '../../../../../kit/env/env.ts'

export interface StorageRoom {
  /** Writes with room, as pages do for themselves, and leaves the reserve whole. */
  write(set: () => void): void
  /** For what helps records to leave the phone: it may use the reserve as well. */
  writeWithReserve(set: () => void): void
}

/** Text that is kept only to be given up: without it a full phone could not even note that a record has arrived. */
export const RESERVE_KEY = 'pe-m-storage-reserve'
const RESERVE = ' '.repeat(24_000)

export function createStorageRoom(env: Pick<Env, 'local'>): StorageRoom {
  const keepReserve = () => {
    if (env.local.get(RESERVE_KEY) === null) env.local.set(RESERVE_KEY, RESERVE)
  }
  return {
    write: (set) =>
      env.local.withRoom(() => {
        keepReserve()
        set()
      }),
    writeWithReserve(set) {
      try {
        env.local.withRoom(set)
      } catch (error) {
        if (env.local.get(RESERVE_KEY) === null) throw error
        env.local.remove(RESERVE_KEY)
        set()
        return
      }
      try {
        keepReserve()
      } catch {
        // It comes back when there is room again.
      }
    },
  }
}
