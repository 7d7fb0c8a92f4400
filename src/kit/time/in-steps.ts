import type { Clock } from '../env/env.ts'
import { pause } from './pause.ts'

/** How long one step may hold up the page, and what it leaves the page for itself. */
const STEP_MS = 3
const REST_MS = 10

type StepClock = Pick<Clock, 'after' | 'monotonic'>

/** Works through thousands of things while the page draws and answers taps. */
export async function inSteps<T>(clock: StepClock, all: Iterable<T>, work: (one: T) => void): Promise<void> {
  const breathe = pauses(clock)
  for (const one of all) {
    await breathe()
    work(one)
  }
}

/** The same for work that waits by itself: awaited between its parts, the page never stands still for long. */
export function pauses(clock: StepClock): () => Promise<void> {
  let began = clock.monotonic()
  return async () => {
    if (clock.monotonic() - began <= STEP_MS) return
    await pause(clock, REST_MS)
    began = clock.monotonic()
  }
}
