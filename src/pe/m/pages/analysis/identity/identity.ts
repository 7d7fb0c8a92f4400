/*
 * Asks the app who is signed in, keeps the last confirmed answer in memory, and gives out leases
 * that fail once that answer no longer stands. A reply goes through `accept` to `become`, which
 * raises `generation` when the signature differs and sets the expiry timer anew. `invalidate`
 * drops the answer and raises `generation` in any case. `run` refreshes first, then checks its
 * lease before and after the action. Events of the app and the page lead to either a refresh or an
 * end.
 */
import {
  type AppMessage,
  accountChannel,
  type NoReply,
  UNREADABLE,
} from '../../../../../kit/account/channel.ts'
import type { Env, Stop } from '../../../../../kit/env/env.ts'
import type { IdentityLease } from '../../../../analysis/lease.ts'
import { type IdentitySnapshot, MALFORMED_REPLY, readIdentity, signatureOf } from './reply.ts'

type Listener = (identity: IdentitySnapshot | null) => void

/** Knows who the teacher is, from the app alone: never from storage or a file. */
export interface IdentityClient {
  /** Asks the app; null when nobody is signed in. Callers share a request that is under way. */
  refresh(): Promise<IdentitySnapshot | null>
  /** Asks the app, then works under a lease that must still hold when the result is there. */
  run<T>(action: (lease: IdentityLease) => T | Promise<T>): Promise<T>
  /**
   * What was last confirmed, without asking the app.
   */
  snapshot(): IdentitySnapshot | null
  /**
   * The listener hears later changes only; it is not called with the identity of the moment.
   */
  onChange(listener: Listener): Stop
  /** Ends the identity and every lease. */
  invalidate(reason?: string): void
  /**
   * Ends it for good: `refresh` and `run` reject from then on.
   */
  destroy(): void
}

/**
 * A question to the app that has no answer yet. `abandon` rejects everyone who waits for it.
 */
interface Request {
  result: Promise<IdentitySnapshot | null>
  abandon(reason: string): void
}

const ENDED = '教师身份已失效'
const DESTROYED = '身份客户端已销毁'
const NO_BRIDGE = '原生身份桥不可用'
const HIDDEN = '页面已隐藏'
/**
 * Browsers keep a timer's delay in 32 bits with a sign, about 24.8 days; a longer one would fire
 * at once.
 */
const LONGEST_TIMER_MS = 2 ** 31 - 1

export function createIdentity(env: Env, { timeoutMs = 5000 } = {}): IdentityClient {
  const { clock, page } = env
  const channel = accountChannel(env)
  const listeners = new Set<Listener>()
  let current: IdentitySnapshot | null = null
  // Only grows. A lease remembers the value it was made in, so it cannot come back to life when
  // the same teacher is confirmed again after an end.
  let generation = 0
  let request: Request | undefined
  let stopExpiry: Stop | undefined
  let destroyed = false

  function tell(): void {
    // Goes through a copy, so listeners that come or go meanwhile do not disturb the round. One
    // that throws does not keep the rest from hearing.
    for (const listener of [...listeners]) {
      try {
        listener(current)
      } catch (error) {
        console.error('PE_M_IDENTITY onChange listener failed', error)
      }
    }
  }

  function become(identity: IdentitySnapshot | null): void {
    const changed = signatureOf(identity) !== signatureOf(current)
    current = identity
    // Raised before anyone is told: a listener that checks an older lease already sees it fail.
    if (changed) generation++
    watchExpiry()
    if (changed) tell()
  }

  // A far expiry is reached in steps. With 30 days left, 2,592,000,000 ms, the first timer runs
  // 2,147,483,647 ms, and the call it makes sets one for the remaining 444,516,353 ms.
  function watchExpiry(): void {
    stopExpiry?.()
    if (!current) return
    const left = current.account.expiresAt - clock.now()
    if (left <= 0) invalidate('教师身份已过期')
    else stopExpiry = clock.after(Math.min(left, LONGEST_TIMER_MS), watchExpiry)
  }

  // Tells the listeners even when there was no identity to end.
  function invalidate(reason = ENDED): void {
    generation++
    request?.abandon(reason)
    request = undefined
    current = null
    stopExpiry?.()
    tell()
  }

  function accept(reply: AppMessage | NoReply): IdentitySnapshot | null {
    let identity: IdentitySnapshot | null = null
    try {
      // A string stands for a failure of the channel itself, not for a message of the app.
      if (typeof reply === 'string')
        throw new Error(reply === 'timeout' ? '读取教师身份超时' : '读取教师身份失败')
      identity = readIdentity(reply, clock.now())
      return identity
    } finally {
      // What the last reply failed to confirm is not kept.
      become(identity)
    }
  }

  function refresh(): Promise<IdentitySnapshot | null> {
    if (destroyed) return Promise.reject(new Error(DESTROYED))
    if (request) return request.result
    if (!channel.available()) {
      invalidate(NO_BRIDGE)
      return Promise.reject(new Error(NO_BRIDGE))
    }
    let abandon: Request['abandon'] | undefined
    let answered = false
    const result = new Promise<IdentitySnapshot | null>((resolve, reject) => {
      const stop = channel.send({ method: 'analysisScope', waitMs: timeoutMs }, (reply) => {
        answered = true
        // Cleared before the reply is accepted, so a listener that refreshes in response asks anew
        // and does not get this request back.
        request = undefined
        try {
          resolve(accept(reply))
        } catch (error) {
          reject(error)
        }
      })
      abandon = (reason) => {
        stop()
        reject(new Error(reason))
      }
    })
    // The channel may answer within `send`. Keeping the request then would hand its settled result
    // to every later `refresh`.
    if (!answered) request = { result, abandon: (reason) => abandon?.(reason) }
    return result
  }

  function leaseOn(identity: IdentitySnapshot): IdentityLease {
    const { accountId, workspaceId, expiresAt } = identity.account
    const madeIn = generation
    const signature = signatureOf(identity)
    return Object.freeze({
      key: JSON.stringify([accountId, workspaceId]),
      accountId,
      workspaceId,
      revision: identity.revision,
      expiresAt,
      check() {
        // The clock is asked as well, since the expiry timer may not have fired yet.
        const holds = generation === madeIn && signatureOf(current) === signature && expiresAt > clock.now()
        if (!holds) throw new Error(ENDED)
        return true as const
      },
    })
  }

  async function run<T>(action: (lease: IdentityLease) => T | Promise<T>): Promise<T> {
    if (typeof action !== 'function') throw new Error('身份操作无效')
    // Remembered only when a teacher was known. A first answer raises `generation` from 0 to 1 and
    // the action goes on; if a1 was known in 1 and the app now names a2, it becomes 2 and the
    // action never starts.
    const askedIn = current ? generation : undefined
    const identity = await refresh()
    if (askedIn !== undefined && askedIn !== generation) throw new Error('教师身份已变化，请重新操作')
    if (!identity) throw new Error('教师未登录')
    const lease = leaseOn(identity)
    lease.check()
    const result = await action(lease)
    lease.check()
    return result
  }

  // A failure has ended the identity, which the listeners hear.
  const refreshIfShown = () => void (page.visible() && refresh().catch(() => {}))

  const stops = [
    channel.onEvent('analysisScopeInvalidated', (event) => {
      // An event that carries any further field is passed over.
      if (Object.keys(event).length === 1) invalidate('原生身份已失效')
    }),
    channel.onEvent(UNREADABLE, () => invalidate(MALFORMED_REPLY)),
    page.on('pagehide', () => invalidate(HIDDEN)),
    page.on('visibilitychange', () => (page.visible() ? refreshIfShown() : invalidate(HIDDEN))),
    page.on('focus', refreshIfShown),
  ]

  return Object.freeze({
    refresh,
    run,
    snapshot: () => current,
    onChange(listener: Listener) {
      if (typeof listener !== 'function') throw new Error('监听函数无效')
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    invalidate,
    destroy() {
      if (destroyed) return
      // Set before the listeners are told, so that a refresh from one of them is refused.
      destroyed = true
      invalidate(DESTROYED)
      listeners.clear()
      for (const stop of stops) stop()
    },
  })
}
