import type { KeyStore } from '../../../../kit/env/env.ts'

export const HANDOFF_KEY = 'pe-m-timer-handoff'

/** One round of the timer page on its way to the in-class test. */
export interface TimerHandoff {
  /** Times in milliseconds, in finish order. */
  laps: number[]
  /** The distance, such as `50米跑`. */
  project: string
  /** The class that ran; empty when the timer page had none. */
  cid: string
  at: number
}

export function leaveHandoff(session: KeyStore, handoff: TimerHandoff): boolean {
  const text = JSON.stringify(handoff)
  try {
    session.set(HANDOFF_KEY, text)
    return session.get(HANDOFF_KEY) === text
  } catch {
    return false
  }
}
