/*
 * Makes the clock's timer awaitable; a pause once begun cannot be cancelled.
 */
import type { Clock } from '../env/env.ts'

export function pause(clock: Pick<Clock, 'after'>, ms: number): Promise<void> {
  return new Promise((resolve) => clock.after(ms, resolve))
}
