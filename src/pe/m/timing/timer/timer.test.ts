/*
 * Drives timers through hand-made instants instead of waiting, so each expected number can be
 * worked out from the readings passed in. A timer is built, moved by calls that each carry a
 * reading, and then judged by the returned snapshot and by the log in its state. The last group
 * passes a serialized state into a second timer, as a reload would.
 */
import { describe, expect, test } from 'vitest'
import { type ClockReading, createTimer, type TimerOptions } from './timer.ts'

const clock = { monotonic: () => 0, now: () => 0 }
const timerOf = (options: TimerOptions) => createTimer(options, clock)
/**
 * An arbitrary wall time far from the monotonic zero, so that mixing up the two clocks would show
 * at once.
 */
const WALL = 1_800_000_000_000

/** Both clocks after the same time; `shift` sets the wall clock forward. */
const at = (ms: number, shift = 0): ClockReading => ({ m: ms, w: WALL + ms + shift })

describe('a stopwatch', () => {
  // Pausing commits 1100 - 100 = 1000 ms; the 3900 ms of pause add nothing, and resuming counts
  // 500 more from a new base. Without a limit, the remaining time shows 0 but the phase remainder
  // is infinite.
  test('counts only while it runs, and never ends', () => {
    const timer = timerOf({})
    timer.start(at(100))
    timer.pause(at(1100))
    timer.resume(at(5000))
    expect(timer.advance(at(5500))).toMatchObject({
      elapsedMs: 1500,
      remainingMs: 0,
      phaseRemainingMs: Number.POSITIVE_INFINITY,
      ended: false,
      running: true,
      needsReview: false,
    })
    expect(timer.state.actions.map(({ type, elapsedMs }) => [type, elapsedMs])).toEqual([
      ['start', 0],
      ['pause', 1000],
      ['resume', 1000],
    ])
  })

  test('follows the monotonic clock when the wall clock is set, and asks for review', () => {
    const timer = timerOf({})
    timer.start(at(0))
    // A drift of exactly 5000 ms is still tolerated; the next reading, 5001 ms off in the other
    // direction, is the first to be flagged.
    expect(timer.snapshot(at(2000, 5000)).needsReview).toBe(false)
    expect(timer.serialize(at(2000, -5001))).toMatchObject({ elapsedMs: 2000, needsReview: true })
    expect(timer.state.reviewReasons).toEqual(['clockChanged'])
    expect(timer.reset()).toMatchObject({ elapsedMs: 0, needsReview: false })
    expect(timer.state).toMatchObject({ actions: [], reviewReasons: [], checkpointWallMs: null })
    expect(timer.state).not.toHaveProperty('clockWarning')
  })
})

describe('a countdown', () => {
  // The limit grows to 60 000 ms, and elapsed time is capped there. A snapshot only reports the
  // end and leaves the timer running; `advance` takes the zero, and the second one finds it
  // already fired. Once ended, `extend` and `start` change and log nothing.
  test('takes its zero once, and cannot be lengthened after it', () => {
    const timer = timerOf({ mode: 'countdown', durationMs: 30_000 })
    timer.start(at(0))
    timer.extend(30_000, at(10_000))
    expect(timer.snapshot(at(60_500))).toMatchObject({ ended: true, running: true, remainingMs: 0 })
    timer.advance(at(60_500))
    timer.advance(at(61_000))
    timer.extend(5000, at(62_000))
    timer.start(at(63_000))
    expect(timer.state).toMatchObject({ durationMs: 60_000, elapsedMs: 60_000, running: false, ended: true })
    expect(timer.state.actions.map(({ type }) => type)).toEqual(['start', 'extend', 'zero'])
  })

  // NaN becomes a length of 0, so 0 ms elapsed already reaches the limit, even without a start.
  // The single action is the zero.
  test('of no length is over at once', () => {
    const timer = timerOf({ mode: 'countdown', durationMs: Number.NaN })
    expect(timer.advance(at(0)).ended).toBe(true)
    expect(timer.state.actions).toHaveLength(1)
  })
})

describe('an interval timer', () => {
  const training = { mode: 'interval', intervals: [30_000, 0, 15_000], intervalLabels: ['冲刺'] } as const

  // At 30 000 ms the first phase is over and the empty second one ends at the same instant, so
  // phase 2 follows directly. It has no label of its own and gets the default for even indexes.
  test.each([
    [0, 0, '冲刺', 30_000],
    [29_999, 0, '冲刺', 1],
    [30_000, 2, '运动', 15_000],
    [45_000, 2, '运动', 0],
  ])('after %i ms is in phase %i (%s) with %i ms to go', (ms, phase, phaseLabel, phaseRemainingMs) => {
    const timer = timerOf(training)
    timer.start(at(0))
    expect(timer.snapshot(at(ms))).toMatchObject({ phase, phaseLabel, phaseRemainingMs, totalPhases: 3 })
  })

  // The first skip commits 30 000 ms. The second starts from 31 000 in phase 2 and commits 30 000
  // + 15 000, the limit, so the `advance` inside `skip` logs the zero.
  test('skips to the end of a phase and goes on; after the last one it is over', () => {
    const timer = timerOf(training)
    timer.start(at(0))
    expect(timer.skip(at(1000))).toMatchObject({ elapsedMs: 30_000, phase: 2, running: true })
    expect(timer.skip(at(2000))).toMatchObject({ elapsedMs: 45_000, ended: true, running: false })
    expect(timer.state.actions.map(({ type, data }) => [type, data])).toEqual([
      ['start', null],
      ['skip', { fromPhase: 0 }],
      ['skip', { fromPhase: 2 }],
      ['zero', null],
    ])
  })
})

describe('a stored timer', () => {
  // Stored while running, with 4000 ms elapsed and a wall checkpoint of WALL + 4000.
  const running = (options: TimerOptions) => {
    const timer = timerOf(options)
    timer.start(at(0))
    return timer.serialize(at(4000))
  }

  // Ten seconds of wall time are added to the stored 4000 ms. In the second row the wall clock
  // stands 3000 ms before the checkpoint, so nothing is added and the extra reason comes first.
  test.each([
    ['ten seconds later', 14_000, 14_000, ['wallRecovery']],
    ['before it was stored, says the clock', 1000, 4000, ['wallClockBackwards', 'wallRecovery']],
  ])('goes on %s', (_, wall, elapsedMs, reasons) => {
    // The monotonic clock restarts near zero, as after a reload; only the wall clock can bridge
    // the gap.
    const timer = timerOf({ state: running({}), now: { m: 50, w: WALL + wall } })
    expect(timer.snapshot({ m: 50, w: WALL + wall })).toMatchObject({ elapsedMs, running: true })
    expect(timer.snapshot({ m: 150, w: WALL + wall + 100 }).elapsedMs).toBe(elapsedMs + 100)
    expect(timer.state.reviewReasons).toEqual(reasons)
  })

  // Recovery caps 4000 + 16 000 at the limit and marks the zero as fired, so `advance` has none
  // left to log.
  test('whose end has passed comes back ended, without a zero of its own', () => {
    const state = running({ mode: 'countdown', durationMs: 10_000 })
    const timer = timerOf({ state, now: at(20_000) })
    expect(timer.advance(at(20_000))).toMatchObject({ ended: true, running: false, needsReview: true })
    expect(timer.state.actions.map(({ type }) => type)).toEqual(['start'])
  })

  // Only a running state is recovered, so the 90 seconds in storage do not count: 4000 + 1000 =
  // 5000. The resume is logged in the second timer's own list, and the stored one keeps its two
  // actions.
  test('that was paused needs no review, and shares nothing with its copy', () => {
    const first = timerOf({})
    first.start(at(0))
    first.pause(at(4000))
    const state = first.serialize(at(9000))
    const timer = timerOf({ state, now: at(99_000) })
    timer.resume(at(99_000))
    expect(timer.snapshot(at(100_000))).toMatchObject({ elapsedMs: 5000, needsReview: false })
    expect(state.actions).toHaveLength(2)
  })
})
