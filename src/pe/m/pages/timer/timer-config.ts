/*
 * Translates between the numbers in the timer's fields and the milliseconds and interval lists
 * that the timer works with. `settingsOf` leads from the fields to the timer, `configOf` leads
 * back from its state, and `fields` turns typed text into numbers within limits. `firstConfig`
 * gives the interval values that stand in where a number is missing.
 */
import { clamp } from '../../../../kit/numbers.ts'
import type { TimerSettings, TimerState } from '../../timing/timer/state.ts'

/** What the fields of a countdown or of interval practice say. */
export type TimerConfig =
  | { mode: 'countdown'; minutes: number; seconds: number }
  | { mode: 'interval'; work: number; rest: number; groups: number }

export type CountingMode = TimerConfig['mode']

/**
 * The type ties each key to its own variant, so `firstConfig.interval.work` can be read without
 * checking `mode` first.
 */
export const firstConfig: { [M in CountingMode]: Extract<TimerConfig, { mode: M }> } = {
  countdown: { mode: 'countdown', minutes: 0, seconds: 30 },
  interval: { mode: 'interval', work: 30, rest: 15, groups: 6 },
}

/** The fields follow the timer: what was added to it also holds for the next round. */
export function configOf({ mode, durationMs, intervals }: TimerState): TimerConfig {
  if (mode === 'countdown') {
    // Rounded before it is split, so the seconds stay below 60: 89,600 ms becomes 90 s, which is 1
    // minute and 30 seconds.
    const total = Math.round(durationMs / 1000)
    return { mode, minutes: Math.floor(total / 60), seconds: total % 60 }
  }
  // A state without intervals gives zeros below, and `||` then puts in these values.
  const { work, rest, groups } = firstConfig.interval
  return {
    mode: 'interval',
    work: Math.round((intervals[0] ?? 0) / 1000) || work,
    rest: Math.round((intervals[1] ?? 0) / 1000) || rest,
    groups: Math.round(intervals.length / 2) || groups,
  }
}

export function settingsOf(config: TimerConfig): TimerSettings {
  if (config.mode === 'countdown') {
    return { mode: 'countdown', durationMs: (config.minutes * 60 + config.seconds) * 1000 }
  }
  const { work, rest, groups } = config
  // With 2 groups, 30 s of work and 15 s of rest this gives 30000, 15000, 30000, 15000. The labels
  // are repeated the same way, so each shares its index with its interval. The last rest stays in,
  // and `configOf` relies on that when it halves the length to get the groups.
  const repeat = <T>(...pair: T[]) => Array.from({ length: groups }, () => pair).flat()
  return {
    mode: 'interval',
    intervals: repeat(work * 1000, rest * 1000),
    intervalLabels: repeat('运动', '休息'),
  }
}

/** How what was typed into a field is taken; an empty field says nothing. */
export const fields = {
  // Empty or unreadable text counts as 0, "2.7" becomes 2 and "1200" becomes 999.
  minutes: (text: string) => clamp(Math.floor(Number(text) || 0), 0, 999),
  seconds: (text: string) => clamp(Math.floor(Number(text) || 0), 0, 59),
  // Empty text gives the usual 30 and "0" is raised to 1; a fraction such as "12.5" is kept.
  work: (text: string) => Math.max(1, numberOr(firstConfig.interval.work, text)),
  rest: (text: string) => Math.max(1, numberOr(firstConfig.interval.rest, text)),
  // Rounded up before the limits apply: "2.1" gives 3 groups, "40" gives 30.
  groups: (text: string) => clamp(Math.ceil(numberOr(firstConfig.interval.groups, text)), 1, 30),
}

function numberOr(usual: number, text: string): number {
  const number = Number(text)
  // The trimmed text is tested as well because `Number('')` is 0, which would pass as a finite
  // number.
  return text.trim() && Number.isFinite(number) ? number : usual
}
