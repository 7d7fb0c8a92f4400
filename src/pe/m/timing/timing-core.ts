/*
 * Publishes the timer factory bound to the platform's clocks; without `performance`, wall time
 * serves as the monotonic clock too.
 */
import { publish } from '../../../kit/publish.ts'
import { createTimer, type TimerOptions } from './timer/timer.ts'

const clock = {
  now: () => Date.now(),
  monotonic: () => globalThis.performance?.now() ?? Date.now(),
}

/** The timer that all timing rests on. */
export const PE_TIMING = publish('PE_TIMING', {
  VERSION: 2,
  createTimer: (options: TimerOptions) => createTimer(options, clock),
})
