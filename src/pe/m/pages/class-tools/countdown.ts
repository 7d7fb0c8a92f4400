/*
 * Runs the timer tool's countdown. The field text gives a length, starting turns the seconds left
 * into a deadline, and each tick derives the seconds from that deadline, so late or skipped ticks
 * add no error.
 */
import { computed, signal } from '@preact/signals'
import type { Clock, Stop } from '../../../../kit/env/env.ts'
import { clamp } from '../../../../kit/numbers.ts'
import { twoDigits } from '../../../../kit/text/two-digits.ts'

const TICK_MS = 250

/** A silent countdown against the wall clock, so that it is right again after the phone has slept. */
export function createCountdown(clock: Clock) {
  const seconds = signal(60)
  const minutes = signal('1')
  const running = signal(false)
  let deadline = 0
  let stopTicks: Stop | undefined
  let used = false

  // Whole seconds from 1 to 60 minutes: "1.5" gives 90 and "90" gives 3600, while text that is no
  // number, or zero, counts as one minute.
  const secondsOfField = () => Math.round(clamp(Number(minutes.peek()) || 1, 1, 60) * 60)
  const stop = () => {
    stopTicks?.()
    running.value = false
  }
  const tick = () => {
    // Rounds up, so 59.2 seconds left still reads 60 and zero appears only when the time is over.
    seconds.value = Math.max(0, Math.ceil((deadline - clock.now()) / 1000))
    if (seconds.peek() === 0) stop()
  }
  const reset = () => {
    stop()
    seconds.value = secondsOfField()
  }

  return {
    seconds,
    minutes,
    running,
    face: computed(() => [Math.floor(seconds.value / 60), seconds.value % 60].map(twoDigits).join(':')),
    holdsWork: () => used,
    reset,
    setMinutes(text: string) {
      used = true
      minutes.value = text
      if (!running.peek()) reset()
    },
    toggle() {
      if (running.peek()) {
        // Brings the seconds up to date before pausing, because the next start builds its deadline
        // from them.
        tick()
        return stop()
      }
      used = true
      if (seconds.peek() === 0) reset()
      deadline = clock.now() + seconds.peek() * 1000
      running.value = true
      stopTicks = clock.every(TICK_MS, tick)
    },
  }
}
