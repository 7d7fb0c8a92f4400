import type { Clock } from '../../../../kit/env/env.ts'
import {
  freshState,
  limitOf,
  phaseAt,
  positive,
  type ReviewReason,
  readState,
  type TimerAction,
  type TimerSettings,
  type TimerState,
} from './state.ts'

/** An instant on both clocks; what is missing is read at the moment of the call. */
export interface ClockReading {
  /** Monotonic milliseconds. */
  m?: number
  /** Wall time in milliseconds since the epoch. */
  w?: number
}

export interface TimerOptions extends TimerSettings {
  /** A stored timer to go on with; it replaces the settings. */
  state?: Partial<TimerState>
  /** The instant at which a stored running timer is taken up again. */
  now?: ClockReading
}

export interface TimerSnapshot {
  elapsedMs: number
  remainingMs: number
  phase: number
  phaseElapsedMs: number
  phaseRemainingMs: number
  phaseDurationMs: number
  phaseLabel: string
  totalPhases: number
  ended: boolean
  running: boolean
  needsReview: boolean
}

/** Each call answers with what the timer shows after it; none of them throws. */
export interface Timer {
  /** For reading only. */
  readonly state: TimerState
  start(t?: ClockReading): TimerSnapshot
  resume(t?: ClockReading): TimerSnapshot
  pause(t?: ClockReading): TimerSnapshot
  /** Takes the zero once the limit is reached. The owner calls this regularly: the timer wakes nobody. */
  advance(t?: ClockReading): TimerSnapshot
  snapshot(t?: ClockReading): TimerSnapshot
  /** Jumps to the end of the present phase of an interval timer. */
  skip(t?: ClockReading): TimerSnapshot
  /** Lengthens a countdown, or the present phase of an interval timer. */
  extend(ms: number, t?: ClockReading): TimerSnapshot
  serialize(t?: ClockReading): TimerState
  reset(next?: TimerSettings): TimerSnapshot
  limit(): number
}

/** A wall clock that strays this far from the monotonic one has been set, or the phone has slept. */
const CLOCK_DRIFT_MS = 5000

/** Counts on the monotonic clock alone; the wall clock only carries a running timer over a reload. */
export function createTimer(options: TimerOptions, clock: Pick<Clock, 'now' | 'monotonic'>): Timer {
  let state = options.state ? readState(options.state) : freshState(options)
  let base = { m: 0, elapsedMs: state.elapsedMs }
  let compared = { m: 0, w: 0 }

  const mono = (t?: ClockReading) => t?.m ?? clock.monotonic()
  const wall = (t?: ClockReading) => t?.w ?? clock.now()

  function flag(reason: ReviewReason, detail: Record<string, number>, t?: ClockReading): void {
    state.needsReview = true
    if (!state.reviewReasons.includes(reason)) state.reviewReasons.push(reason)
    state.clockWarning = { reason, detail, at: wall(t) }
  }

  function commit(elapsedMs: number, t?: ClockReading): void {
    state.elapsedMs = elapsedMs
    state.checkpointWallMs = wall(t)
    base = { m: mono(t), elapsedMs }
  }

  function begin(t?: ClockReading): void {
    commit(state.elapsedMs, t)
    compared = { m: mono(t), w: wall(t) }
    state.running = true
  }

  function elapsed(t?: ClockReading): number {
    if (!state.running) return state.elapsedMs
    const now = mono(t)
    const wallDeltaMs = wall(t) - compared.w
    const monotonicDeltaMs = now - compared.m
    if (Math.abs(wallDeltaMs - monotonicDeltaMs) > CLOCK_DRIFT_MS) {
      flag('clockChanged', { wallDeltaMs, monotonicDeltaMs }, t)
    }
    return Math.min(limitOf(state), base.elapsedMs + Math.max(0, now - base.m))
  }

  function snapshot(t?: ClockReading): TimerSnapshot {
    const elapsedMs = elapsed(t)
    const limit = limitOf(state)
    const counts = state.mode !== 'stopwatch'
    const phase = phaseAt(state, elapsedMs)
    const phaseElapsedMs = Math.min(phase.durationMs, Math.max(0, elapsedMs - phase.startMs))
    return {
      elapsedMs,
      remainingMs: counts ? Math.max(0, limit - elapsedMs) : 0,
      phase: phase.index,
      phaseElapsedMs,
      phaseRemainingMs: phase.durationMs - phaseElapsedMs,
      phaseDurationMs: phase.durationMs,
      phaseLabel: phase.label,
      totalPhases: state.mode === 'interval' ? state.intervals.length : 1,
      ended: counts && elapsedMs >= limit,
      running: state.running,
      needsReview: state.needsReview,
    }
  }

  function log(type: TimerAction['type'], t?: ClockReading, data: TimerAction['data'] = null): void {
    const { elapsedMs, phase } = snapshot(t)
    state.actions.push({ type, at: wall(t), elapsedMs, phase, data })
  }

  function end(): void {
    state.elapsedMs = limitOf(state)
    base.elapsedMs = state.elapsedMs
    state.running = false
    state.ended = true
    state.zeroFired = true
  }

  /** Both clocks at one moment: on a slow phone, time passes between two looks. */
  const look = (t?: ClockReading) => ({ m: mono(t), w: wall(t) })

  function recover(t: ClockReading): void {
    const checkpoint = state.checkpointWallMs
    let wallDeltaMs = checkpoint === null ? 0 : wall(t) - checkpoint
    if (wallDeltaMs < 0) {
      flag('wallClockBackwards', { wallDeltaMs }, t)
      wallDeltaMs = 0
    }
    state.elapsedMs = Math.min(limitOf(state), state.elapsedMs + wallDeltaMs)
    flag('wallRecovery', { wallDeltaMs }, t)
    if (state.elapsedMs === limitOf(state)) end()
    else begin(t)
  }

  const timer: Timer = {
    get state() {
      return state
    },
    start(t) {
      if (!state.running && !state.ended) {
        begin(t)
        log(state.elapsedMs > 0 ? 'resume' : 'start', t)
      }
      return snapshot(t)
    },
    resume: (t) => timer.start(t),
    pause(t) {
      if (state.running) {
        commit(elapsed(t), t)
        state.running = false
        log('pause', t)
      }
      return snapshot(t)
    },
    advance(t) {
      if (snapshot(t).ended && !state.zeroFired) {
        end()
        log('zero', t)
      }
      return snapshot(t)
    },
    snapshot,
    skip(t) {
      if (state.mode === 'interval' && !state.ended) {
        const phase = phaseAt(state, elapsed(t))
        commit(phase.startMs + phase.durationMs, t)
        log('skip', t, { fromPhase: phase.index })
      }
      return timer.advance(t)
    },
    extend(ms, t) {
      const more = positive(ms)
      if (more > 0 && !state.ended) {
        const phase = phaseAt(state, elapsed(t)).index
        if (state.mode === 'countdown') state.durationMs += more
        if (state.mode === 'interval' && phase in state.intervals) {
          state.intervals[phase] = (state.intervals[phase] ?? 0) + more
        }
        log('extend', t, { ms: more, phase })
      }
      return snapshot(t)
    },
    serialize(t) {
      const now = look(t)
      // Read first: it may find that the clock was set, and the copy has to say so.
      const elapsedMs = elapsed(now)
      return { ...readState(state), elapsedMs, checkpointWallMs: now.w }
    },
    reset(next = {}) {
      state = freshState({ ...next, mode: next.mode ?? state.mode })
      base = { m: 0, elapsedMs: 0 }
      return snapshot()
    },
    limit: () => limitOf(state),
  }

  if (options.state && state.running) recover(look(options.now))
  return timer
}
