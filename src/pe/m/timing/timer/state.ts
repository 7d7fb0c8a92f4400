import { sumOf } from '../../../../kit/numbers.ts'
import { listOf } from '../../../../kit/plain-data.ts'

export type TimerMode = 'stopwatch' | 'countdown' | 'interval'

/** What a timer needs to be stored and to go on elsewhere. */
export interface TimerState {
  version: 2
  mode: TimerMode
  durationMs: number
  intervals: number[]
  intervalLabels: string[]
  /** Committed at the last checkpoint; in a stored copy, the time at the moment of storing. */
  elapsedMs: number
  running: boolean
  ended: boolean
  /** The zero of a countdown or interval timer is taken once. */
  zeroFired: boolean
  /** Oldest first. */
  actions: TimerAction[]
  /** The timing must be checked before its result counts. */
  needsReview: boolean
  reviewReasons: ReviewReason[]
  checkpointWallMs: number | null
  clockWarning?: ClockWarning
}

export type ReviewReason = 'clockChanged' | 'wallRecovery' | 'wallClockBackwards' | 'legacyWallClock'

export interface ClockWarning {
  reason: ReviewReason
  detail: Record<string, number> | null
  at: number
}

export interface TimerAction {
  type: 'start' | 'resume' | 'pause' | 'zero' | 'skip' | 'extend'
  at: number
  elapsedMs: number
  phase: number
  data: { fromPhase: number } | { ms: number; phase: number } | null
}

export interface TimerSettings {
  mode?: TimerMode
  durationMs?: number
  intervals?: readonly number[]
  intervalLabels?: readonly string[]
}

/** Where a timer stands after a given time. */
export interface Phase {
  index: number
  startMs: number
  durationMs: number
  label: string
}

/** A new timer that has not begun. */
export function freshState(settings: TimerSettings): TimerState {
  return {
    version: 2,
    mode: readMode(settings.mode),
    durationMs: positive(settings.durationMs),
    intervals: listOf(settings.intervals).map(positive),
    intervalLabels: listOf(settings.intervalLabels).map(String),
    elapsedMs: 0,
    running: false,
    ended: false,
    zeroFired: false,
    actions: [],
    needsReview: false,
    reviewReasons: [],
    checkpointWallMs: null,
  }
}

/** A copy of its own of a state from storage, with everything unusable put right. */
export function readState(stored: Partial<TimerState>): TimerState {
  const { clockWarning } = stored
  return {
    ...freshState(stored),
    elapsedMs: Math.max(0, Number(stored.elapsedMs) || 0),
    running: stored.running === true,
    ended: stored.ended === true,
    zeroFired: stored.zeroFired === true,
    actions: listOf(stored.actions).map((action) => ({ ...action })),
    needsReview: stored.needsReview === true,
    reviewReasons: [...listOf(stored.reviewReasons)],
    checkpointWallMs: Number.isFinite(stored.checkpointWallMs) ? Number(stored.checkpointWallMs) : null,
    ...(clockWarning && { clockWarning: { ...clockWarning } }),
  }
}

/** The time at which a timer ends; a stopwatch never does. */
export function limitOf({ mode, durationMs, intervals }: TimerState): number {
  if (mode === 'stopwatch') return Number.POSITIVE_INFINITY
  return mode === 'countdown' ? durationMs : sumOf(intervals)
}

/** An instant right at the end of a phase belongs to the next one; the last phase keeps all that follows. */
export function phaseAt(state: TimerState, elapsedMs: number): Phase {
  const { mode, intervals, intervalLabels } = state
  if (mode !== 'interval' || intervals.length === 0) {
    return { index: 0, startMs: 0, durationMs: limitOf(state), label: '' }
  }
  let index = 0
  let startMs = 0
  for (const ms of intervals.slice(0, -1)) {
    if (elapsedMs < startMs + ms) break
    startMs += ms
    index++
  }
  const label = intervalLabels[index] || (index % 2 === 0 ? '运动' : '休息')
  return { index, startMs, durationMs: intervals[index] ?? 0, label }
}

export function positive(ms: unknown): number {
  const number = Number(ms)
  return Number.isFinite(number) && number > 0 ? number : 0
}

function readMode(mode: unknown): TimerMode {
  return mode === 'countdown' || mode === 'interval' ? mode : 'stopwatch'
}
