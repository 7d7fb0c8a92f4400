import { attempt } from '../../../../../kit/attempt.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf, parseJson } from '../../../../../kit/plain-data.ts'
import { pause } from '../../../../../kit/time/pause.ts'
import { HubError } from '../../hub-error.ts'
import type { StorageRoom } from './storage-room.ts'

/** Called right before a write: throws when the lock was lost meanwhile. */
export type LockGuard = () => void

export interface QueueLocks {
  /** Runs the work under the queue write lock. Strict: never without it. */
  write<T>(work: (guard: LockGuard) => T | Promise<T>, strict?: boolean): Promise<T>
  /** Runs the work unless another page is flushing; then resolves to undefined. */
  flush<T>(work: (guard: LockGuard) => Promise<T>): Promise<T | undefined>
}

const WRITE = { name: 'pe-m-queue-write', lease: 'pe-m-queue-write-lock', ttl: 1200 }
const FLUSH = { name: 'pe-m-queue-flush', lease: 'pe-m-queue-flush-lock', ttl: 15_000 }

/** Keys that come and go with the work of any page. */
export const LEASE_KEYS: readonly string[] = [WRITE.lease, FLUSH.lease]

/** With the shortest waits between them they still outlast the write lease of a page that was killed. */
const MOST_ATTEMPTS = 72
const SHORTEST_WAIT_MS = 18
/** Long enough for a page that took the lease at the same moment to be seen; the last writer wins. */
const SETTLE_MS = 24
const NO_LOCK = '队列写入锁不可用，原记录仍保留'

/** How long one page may keep the lease for its own queue, and how long it then stands back for the others. */
const TURN_MS = 300
const STAND_BACK_MS = 40

type World = Pick<Env, 'local' | 'locks' | 'clock' | 'random'>
type Kind = typeof WRITE

/** One page at a time changes the outbox, and one at a time sends it: by the platform's locks, or by stored leases. */
export function createQueueLocks(env: World, room: StorageRoom, newOwner: () => string): QueueLocks {
  // A full phone must find room for a lease: the work that frees the storage waits behind it.
  const set = (key: string, text: string) => room.writeWithReserve(() => env.local.set(key, text))
  // The reserve comes back with the lease's room, before a draft can take it.
  const remove = (key: string) => room.writeWithReserve(() => env.local.remove(key))
  const leasing = { ...env, local: { ...env.local, set, remove } }
  const writeLease = createLeaseLine(leasing, WRITE, newOwner)
  const flushLease = createLeaseLine(leasing, FLUSH, newOwner)
  const free: LockGuard = () => undefined
  return {
    write: (work, strict = false) =>
      holdOr(
        env,
        WRITE,
        {},
        () => work(free),
        () => writeLease(work, strict),
      ),
    flush: (work) =>
      holdOr(
        env,
        FLUSH,
        { ifAvailable: true },
        (isFree) => (isFree ? work(free) : undefined),
        () => flushLease(work, false),
      ),
  }
}

/** Where the platform has no locks, or refuses this page one, the work goes on `otherwise`. */
async function holdOr<T>(
  { locks }: World,
  { name }: Kind,
  options: { ifAvailable?: boolean },
  work: (isFree: boolean) => T | Promise<T>,
  otherwise: () => Promise<T>,
): Promise<T> {
  if (!locks) return otherwise()
  let answered = false
  try {
    return await locks.hold(name, options, (lock) => {
      answered = true
      return work(lock !== undefined)
    })
  } catch (error) {
    if (answered) throw error
    return otherwise()
  }
}

interface Lease {
  owner: string
  until: number
}

interface Waiting {
  strict: boolean
  run(guard: LockGuard): Promise<void>
  refuse(): void
}

/** The page's own callers stand in one line, so that only one of them competes with other pages. */
function createLeaseLine(env: World, kind: Kind, newOwner: () => string) {
  const line: Waiting[] = []
  let serving = false

  const serve = async () => {
    while (line.length > 0) {
      const lease = await takeLease(env, kind, newOwner())
      const began = env.clock.monotonic()
      do {
        const next = line.shift()
        if (!next) break
        if (!lease && next.strict) next.refuse()
        else await next.run(lease?.guard ?? (() => undefined))
      } while (lease && env.clock.monotonic() - began < TURN_MS)
      lease?.release()
      // Also with nobody in the line: a busy page's next caller comes sooner than another page looks again.
      await pause(env.clock, STAND_BACK_MS)
    }
  }
  const serveAll = async () => {
    serving = true
    try {
      await serve()
    } catch {
      // Only a page that is going away fails here; its callers go with it.
    } finally {
      serving = false
    }
  }

  return <T>(work: (guard: LockGuard) => T | Promise<T>, strict: boolean): Promise<T> =>
    new Promise((resolve, reject) => {
      line.push({
        strict,
        run: async (guard) => {
          try {
            resolve(await work(guard))
          } catch (error) {
            reject(error)
          }
        },
        refuse: () => reject(new HubError(NO_LOCK)),
      })
      if (!serving) void serveAll()
    })
}

async function takeLease(env: World, { lease: key, ttl }: Kind, owner: string) {
  const owned = () => readLease(env, key)?.owner === owner
  const renew = () => env.local.set(key, JSON.stringify({ owner, until: env.clock.now() + ttl }))
  if (!(await acquire(env, key, ttl, owner, renew))) return undefined
  const renewal = env.clock.every(ttl / 3, () => {
    if (owned()) attempt(renew)
  })
  return {
    guard() {
      if (!owned()) throw new HubError(NO_LOCK)
      attempt(renew)
    },
    release() {
      renewal()
      attempt(() => {
        if (owned()) env.local.remove(key)
      })
    },
  }
}

/** False when the storage refuses, or others never let go. */
async function acquire(
  env: World,
  key: string,
  ttl: number,
  owner: string,
  take: () => void,
): Promise<boolean> {
  for (let attempt = 0; attempt < MOST_ATTEMPTS; attempt++) {
    try {
      const other = readLease(env, key)
      if (other && other.owner !== owner && holds(other, env.clock.now(), ttl)) {
        await pause(env.clock, SHORTEST_WAIT_MS + Math.floor(env.random.fraction() * SHORTEST_WAIT_MS))
        continue
      }
      take()
      await pause(env.clock, SETTLE_MS)
      if (readLease(env, key)?.owner === owner) return true
    } catch {
      return false
    }
  }
  return false
}

/** A lease that ends later than any lease can was written by a clock that has since been set back. */
function holds({ until }: Lease, now: number, ttl: number): boolean {
  return until > now && until <= now + 2 * ttl
}

/** An unreadable lease is nobody's. */
function readLease({ local }: Pick<Env, 'local'>, key: string): Lease | undefined {
  const { owner, until } = fieldsOf(parseJson(local.get(key)))
  return typeof owner === 'string' && typeof until === 'number' ? { owner, until } : undefined
}
