import { attempt } from '../../../../../kit/attempt.ts'
import type { Env } from '../../../../../kit/env/env.ts'

export interface StorageRoom {
  /** Writes with room, as pages do for themselves, and leaves the reserve whole. */
  write(set: () => void): void
  /** For what helps records to leave the phone: it uses the reserve, and makes room only where that is not enough. */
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
        set()
      } catch {
        env.local.remove(RESERVE_KEY)
        env.local.withRoom(set)
      } finally {
        // It comes back when there is room again.
        attempt(keepReserve)
      }
    },
  }
}
