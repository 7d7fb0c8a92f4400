/*
 * Sends account requests through one channel and turns each reply, or the lack of one, into an
 * Outcome. The variable out holds the request in progress; replies and cancel() both finish it
 * through end(), while a send() made meanwhile is answered BUSY at once and leaves the first
 * undisturbed.
 */
import { accountChannel, type ChannelEnv } from '../../../../kit/account/channel.ts'
import type { AccountErrorCode } from '../../../../kit/account/codes.ts'
import { type HostAccountSnapshot, readSnapshotReply } from '../../../../kit/account/snapshot.ts'

export type RequestError = AccountErrorCode | 'BUSY' | 'TIMEOUT' | 'CANCELLED' | 'BRIDGE_UNAVAILABLE'

export type Outcome = { snapshot: HostAccountSnapshot } | { error: RequestError }

/** The page's requests to the app, one at a time. */
export interface AccountRequests {
  available(): boolean
  send(method: string, params: object | undefined, done: (outcome: Outcome) => void): void
  /** Ends the request that is out: its reply will change nothing. */
  cancel(): void
}

interface Sent {
  done(outcome: Outcome): void
  stop?: () => void
}

const WAIT_MS = 8000

const SILENCES = {
  'no bridge': 'BRIDGE_UNAVAILABLE',
  'bridge replaced': 'CANCELLED',
  refused: 'INVALID_RESPONSE',
  timeout: 'TIMEOUT',
} as const

export function createAccountRequests(env: ChannelEnv): AccountRequests {
  const channel = accountChannel(env)
  let out: Sent | undefined

  // The slot is emptied before done runs, so done may send the next request without meeting BUSY.
  // With nothing out, the call has no effect.
  function end(outcome: Outcome): void {
    const request = out
    out = undefined
    request?.stop?.()
    request?.done(outcome)
  }

  return {
    available: channel.available,
    send(method, params, done) {
      if (out) return done({ error: 'BUSY' })
      const request: Sent = { done }
      // Set before the channel is called, so that even a reply given during that call would find
      // its request.
      out = request
      request.stop = channel.send({ method, params, waitMs: WAIT_MS }, (reply) =>
        end(typeof reply === 'string' ? { error: SILENCES[reply] } : readSnapshotReply(reply)),
      )
    },
    cancel: () => end({ error: 'CANCELLED' }),
  }
}
