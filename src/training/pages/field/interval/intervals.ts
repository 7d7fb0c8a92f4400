import { type TimerPreset, timerPresetOf } from '../../../presets/whitelists.ts'

/** As typed: the seconds of work and of rest, and the rounds. */
export interface PresetInputs {
  work: string
  rounds: string
  rest: string
}

export interface IntervalView {
  phase: 'work' | 'rest' | 'done'
  round: number
  remainingMs: number
}

export const DEFAULT_PRESET: TimerPreset = { durationMs: 30_000, rounds: 8, restMs: 15_000 }

export const inputsOf = ({ durationMs, rounds, restMs }: TimerPreset): PresetInputs => ({
  work: String(durationMs / 1000),
  rounds: String(rounds),
  rest: String(restMs / 1000),
})

/** Null for inputs that are no whole numbers, or out of range. */
export const presetOf = ({ work, rounds, rest }: PresetInputs): TimerPreset | null =>
  timerPresetOf({ durationMs: Number(work) * 1000, rounds: Number(rounds), restMs: Number(rest) * 1000 })

export const describePreset = ({ durationMs, rounds, restMs }: TimerPreset): string =>
  `${durationMs / 1000}秒 × ${rounds}，休息 ${restMs / 1000}秒`

/** The last round has no rest. */
export function intervalView({ durationMs, rounds, restMs }: TimerPreset, elapsedMs: number): IntervalView {
  const elapsed = Math.max(0, elapsedMs)
  const cycle = durationMs + restMs
  if (elapsed >= rounds * cycle - restMs) return { phase: 'done', round: rounds, remainingMs: 0 }
  const round = Math.floor(elapsed / cycle) + 1
  const within = elapsed % cycle
  return within < durationMs
    ? { phase: 'work', round, remainingMs: durationMs - within }
    : { phase: 'rest', round, remainingMs: cycle - within }
}
