import type { LockHost } from '../../../src/pe/points/commit/books.ts'

/** A window with one lock, whatever name is asked for: work takes its turn. */
export function lockHost(): LockHost {
  let free: Promise<unknown> = Promise.resolve()
  return {
    navigator: {
      locks: {
        request(_name, _options, work) {
          const done = free.then(work)
          free = done.catch(() => undefined)
          return done
        },
      },
    },
  }
}
