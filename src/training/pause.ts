/*
 * Turns a timer callback of the given clock into an awaitable promise.
 */
import type { Clock } from '../kit/env/env.ts'

export function pause(clock: Clock, ms: number): Promise<void> {
  return new Promise((resolve) => clock.after(ms, resolve))
}
