import type { Clock } from './env/env.ts'

/** How long one step may hold up the page, and what it leaves the page for itself. */
const STEP_MS = 3
const REST_MS = 10

type StepClock = Pick<Clock, 'after' | 'monotonic'>

/** Works through thousands of things while the page draws and answers taps. */
export async function inSteps<T>(clock: StepClock, all: Iterable<T>, work: (one: T) => void): Promise<void> {
  const pause = pauses(clock)
  for (const one of all) {
    await pause()
    work(one)
  }
}

/** The same for work that waits by itself: awaited between its parts, the page never stands still for long. */
export function pauses(clock: StepClock): () => Promise<void> {
  let began = clock.monotonic()
  return async () => {
    if (clock.monotonic() - began <= STEP_MS) return
    await new Promise<void>((resolve) => clock.after(REST_MS, resolve))
    began = clock.monotonic()
  }
}

export function inGroups<T>(items: readonly T[], size: number): T[][] {
  return Array.from({ length: Math.ceil(items.length / size) }, (_, at) =>
    items.slice(at * size, (at + 1) * size),
  )
}
