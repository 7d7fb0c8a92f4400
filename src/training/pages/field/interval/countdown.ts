import { type ReadonlySignal, signal } from '@preact/signals'
import type { Clock, Stop } from '../../../../kit/env/env.ts'
import type { TimerPreset } from '../../../presets/whitelists.ts'
import { intervalView } from './intervals.ts'

/** A run by the wall clock, so that a page which was hidden shows the right phase again. */
export interface Countdown {
  /** As it was at the start; none while there is no run. */
  preset: ReadonlySignal<TimerPreset | undefined>
  running: ReadonlySignal<boolean>
  elapsed: ReadonlySignal<number>
  start(preset: TimerPreset): void
  pause(): void
  resume(): void
  clear(): void
}

const TICK_MS = 100

export function createCountdown(clock: Clock): Countdown {
  const preset = signal<TimerPreset>()
  const running = signal(false)
  const elapsed = signal(0)
  let startMark = 0
  let stopTicking: Stop | undefined

  function halt(): void {
    stopTicking?.()
    running.value = false
  }

  function tick(): void {
    elapsed.value = clock.now() - startMark
    if (preset.value && intervalView(preset.value, elapsed.value).phase === 'done') halt()
  }

  function resume(): void {
    halt()
    startMark = clock.now() - elapsed.value
    running.value = true
    stopTicking = clock.every(TICK_MS, tick)
  }

  return {
    preset,
    running,
    elapsed,
    resume,
    start(chosen) {
      preset.value = chosen
      elapsed.value = 0
      resume()
    },
    pause() {
      tick()
      halt()
    },
    clear() {
      halt()
      preset.value = undefined
      elapsed.value = 0
    },
  }
}
