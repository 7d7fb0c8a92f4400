import type { Clock } from '../../../kit/env/env.ts'

/** The limit for saving, and for switching pages. */
export const WATCHDOG_MS = 10_000

/** The work's outcome, or a failure with the message when none comes in time. The work itself goes on. */
export function withWatchdog<T>(
  clock: Pick<Clock, 'after'>,
  work: Promise<T>,
  ms: number,
  message: string,
): Promise<T> {
  return new Promise((resolve, reject) => {
    const stop = clock.after(ms, () => reject(new Error(message)))
    work.finally(stop).then(resolve, reject)
  })
}
