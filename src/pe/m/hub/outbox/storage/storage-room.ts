import type { Env } from '../../../../../kit/env/env.ts'

export interface StorageRoom {
  /** Writes; on a full phone drops what nobody needs any more and tries once more. The reserve stays whole. */
  write(set: () => void): void
  /** The same for what helps records to leave the phone: it may use the reserve as well. */
  writeWithReserve(set: () => void): void
}

/** Text that is kept only to be given up: without it a full phone could not even note that a record has arrived. */
export const RESERVE_KEY = 'pe-m-storage-reserve'
const RESERVE = ' '.repeat(24_000)

/** `makeRoom` deletes what nobody needs any more and tells whether that was anything. */
export function createStorageRoom(env: Pick<Env, 'local'>, makeRoom: () => boolean): StorageRoom {
  const withRoom = (set: () => void) => {
    try {
      set()
    } catch (error) {
      if (!makeRoom()) throw error
      set()
    }
  }
  const keepReserve = () => {
    if (env.local.get(RESERVE_KEY) === null) env.local.set(RESERVE_KEY, RESERVE)
  }
  return {
    write: (set) =>
      withRoom(() => {
        keepReserve()
        set()
      }),
    writeWithReserve(set) {
      try {
        withRoom(set)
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
