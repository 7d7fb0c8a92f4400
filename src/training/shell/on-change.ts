import { effect, untracked } from '@preact/signals'
import type { Stop } from '../../kit/env/env.ts'

/** Runs at once, and whenever one of the facts is another. Signals that only `run` reads start nothing. */
export function onChange<Facts extends Record<string, unknown>>(
  read: () => Facts,
  run: (now: Facts, before: Facts | undefined) => void,
): Stop {
  let last: Facts | undefined
  return effect(() => {
    const now = read()
    const before = last
    if (before && Object.keys(now).every((name) => now[name] === before[name])) return
    last = now
    untracked(() => run(now, before))
  })
}

export const stopAll =
  (...stops: Stop[]): Stop =>
  () => {
    for (const stop of stops) stop()
  }
