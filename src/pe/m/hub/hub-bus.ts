import type { Stop } from '../../../kit/env/env.ts'
import type { PairCandidate, QueueItem } from './records.ts'

/** What the hub's services tell one another where direct calls would run in circles. */
export interface HubSignals {
  /** A request to this computer reached nobody. */
  unreachable: { computer: PairCandidate }
  /** The account was masked, cleared or replaced: forget what was shown or loaded for it. */
  scopeChanged: { reason: 'masked' | 'cleared' | 'replaced'; hadOwner: boolean }
  /** The same teacher and school were confirmed again after the page had been masked. */
  sameTeacher: Record<string, never>
  /** These records are in the computer's books and have left the phone. */
  settled: { items: readonly QueueItem[] }
  /** The teacher has taken back this record, which the computer had refused. */
  withdrawn: { qid: string }
  /** The connection mode was set to connected; `fresh` when it was another one before. */
  connected: { fresh: boolean }
}

export interface HubBus {
  on<K extends keyof HubSignals>(signal: K, listener: (detail: HubSignals[K]) => void): Stop
  /** Calls the listeners at once; what one of them throws reaches neither the others nor the caller. */
  send<K extends keyof HubSignals>(signal: K, detail: HubSignals[K]): void
}

export function createHubBus(): HubBus {
  const listeners = new Map<keyof HubSignals, Set<(detail: never) => void>>()
  return {
    on(signal, listener) {
      const heard = listeners.get(signal) ?? new Set()
      listeners.set(signal, heard.add(listener))
      return () => heard.delete(listener)
    },
    send(signal, detail) {
      for (const listener of [...(listeners.get(signal) ?? [])]) {
        try {
          listener(detail as never)
        } catch {
          // A listener's fault is its own: the sender has already done its work.
        }
      }
    },
  }
}
