import type { SharedStore } from './env.ts'

/** Some texts, such as photos, need more room than is made at a time. One that fits nowhere must not cost everything. */
const MOST_TRIES = 4

/** The members by which a shared storage makes room. */
export function createRoom(): Pick<SharedStore, 'withRoom' | 'onFull'> {
  let makeRoom = () => false
  return {
    withRoom(write) {
      for (let left = MOST_TRIES; ; left--) {
        try {
          write()
          return
        } catch (error) {
          if (left === 0 || !makeRoom()) throw error
        }
      }
    },
    onFull(giveUp) {
      makeRoom = giveUp
    },
  }
}

/** What a refused write says to a teacher: the platform's own words are English, and some name the key. */
export function storageRefusal(cause: unknown): Error {
  const name = cause instanceof Error ? cause.name : 'SecurityError'
  return Object.assign(new Error('手机存储空间不足或不可用', { cause }), { name })
}
