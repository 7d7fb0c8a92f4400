import { type ReadonlySignal, signal } from '@preact/signals'
import type { Stop } from '../../../kit/env/env.ts'
import type { Current } from '../people.ts'

export type LinkFailure =
  'no_bridge' | 'signed_out' | 'session_expired' | 'network' | 'bridge_unavailable' | 'exchange_failed'

export interface HostLinkState {
  phase: 'idle' | 'linking' | 'online' | 'offline' | 'retrying' | 'blocked'
  /** Why the last link did not come online. */
  reason: LinkFailure | undefined
  /** Attempts since the recovery began. */
  attempt: number
  nextRetryAt: number | null
  /** Where to go once the link is online again. */
  returnTo: string | null
}

export interface LinkStatus {
  readonly state: ReadonlySignal<HostLinkState>
  set(change: Partial<HostLinkState>): void
  subscribe(listener: () => void): Stop
  /** Take it before a wait: true afterwards unless a sign-out has begun since. */
  watch(): Current
  beginSignOut(): void
  /** Once true, it stays so for as long as the page lives. */
  signedOut: boolean
}

/** The only route that works on an offline session. */
export const OFFLINE_ROUTE = '/packages/stopwatch/index'

export function createLinkStatus(): LinkStatus {
  const state = signal<HostLinkState>({
    phase: 'idle',
    reason: undefined,
    attempt: 0,
    nextRetryAt: null,
    returnTo: null,
  })
  const listeners = new Set<() => void>()
  let signOuts = 0
  const status: LinkStatus = {
    state,
    signedOut: false,
    set(change) {
      state.value = { ...state.peek(), ...change }
      for (const listener of [...listeners]) listener()
    },
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    watch() {
      const began = signOuts
      return () => signOuts === began && !status.signedOut
    },
    beginSignOut: () => void signOuts++,
  }
  return status
}

/** Whether trying again can help. */
export function isTransient(reason: LinkFailure): boolean {
  return reason === 'network' || reason === 'bridge_unavailable'
}

export function isOfflineRoute(route: string): boolean {
  return route.split('?')[0] === OFFLINE_ROUTE
}
