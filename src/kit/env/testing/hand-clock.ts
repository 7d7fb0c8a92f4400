import { vi } from 'vitest'
import type { Clock, Stop } from '../env.ts'
import type { Life } from './life.ts'
import { runApart, type Tasks } from './tasks.ts'

const FRAME_MS = 16

/** A module that code is loading comes in real time; no more than this passes on the phone before it is there. */
const LOADING_MS = 100

/** The phone's clock: it stands still until the test moves it. */
export interface HandClock {
  now(): number
  /** Lets time pass: runs what falls due in its order, and lets everything settle after each. */
  advance(ms: number): Promise<void>
  /** Lets as much time pass as this work needs, and gives its result; fails when it would wait for longer. */
  until<T>(work: Promise<T>, longestMs?: number): Promise<T>
  /** Sets the wall clock, as a person or the network does; timers and `monotonic` don't notice. */
  setWall(time: number | string): void
  /** Lets everything happen that needs no time. */
  settle(): Promise<void>
}

export interface PhoneTime extends HandClock {
  /** Runs this when the time has come; the test environment's own waits use it too. */
  after(ms: number, run: () => void): Stop
  /** The clock as one tab sees it. */
  forTab(life: Life, visible: () => boolean): Clock
}

interface Timer {
  due: number
  run: () => void
}

export function createPhoneTime(start: number | string, tasks: Tasks): PhoneTime {
  let passed = 0
  let wallAtStart = toTime(start)
  let settledAt = 0
  const timers = new Set<Timer>()

  function after(ms: number, run: () => void): Stop {
    const timer = { due: passed + Math.max(0, ms || 0), run }
    timers.add(timer)
    return () => void timers.delete(timer)
  }

  function nextDue(limit: number): Timer | undefined {
    let next: Timer | undefined
    for (const timer of timers) if (timer.due <= limit && (!next || timer.due < next.due)) next = timer
    return next
  }

  /** Ends when nothing more happens without time passing. */
  async function settle(): Promise<void> {
    await tasks.settle()
    await vi.dynamicImportSettled()
    await tasks.settle()
    settledAt = passed
  }

  /** The next timer that falls due until then, once everything has happened that needs no time. */
  async function upcoming(end: number): Promise<Timer | undefined> {
    await tasks.settle()
    const next = nextDue(end)
    if (next && next.due - settledAt <= LOADING_MS) return next
    await settle()
    return nextDue(end)
  }

  function fire(timer: Timer): void {
    timers.delete(timer)
    passed = timer.due
    runApart(timer.run)
  }

  return {
    now: () => wallAtStart + passed,
    after,
    settle,
    setWall(time) {
      wallAtStart = toTime(time) - passed
    },
    async advance(ms) {
      const end = passed + ms
      for (let timer = await upcoming(end); timer; timer = await upcoming(end)) fire(timer)
      passed = end
    },
    async until(work, longestMs = 60_000) {
      const end = passed + longestMs
      let done = false
      const finish = () => {
        done = true
      }
      work.then(finish, finish)
      await tasks.settle()
      while (!done) {
        const timer = await upcoming(end)
        if (done) break
        if (!timer) throw new Error(`The work is still waiting after ${longestMs} ms of the phone's clock`)
        fire(timer)
        await tasks.settle()
      }
      return work
    },
    forTab(life, visible) {
      const opened = passed
      const tabAfter = (ms: number, run: () => void): Stop => {
        life.check()
        let stopped = false
        const stop = after(ms, () => life.deliver(() => stopped || runApart(run)))
        return () => {
          stopped = true
          stop()
        }
      }
      const untilFrame = () => FRAME_MS - (passed % FRAME_MS)
      return {
        now() {
          life.check()
          return wallAtStart + passed
        },
        monotonic() {
          life.check()
          return passed - opened
        },
        after: tabAfter,
        every(ms, run) {
          const tick = () => {
            stop = tabAfter(Math.max(1, ms), tick)
            run()
          }
          let stop = tabAfter(Math.max(1, ms), tick)
          return () => stop()
        },
        frame(run) {
          const draw = () => {
            if (visible()) run()
            else stop = tabAfter(untilFrame(), draw)
          }
          let stop = tabAfter(untilFrame(), draw)
          return () => stop()
        },
      }
    },
  }
}

function toTime(time: number | string): number {
  return typeof time === 'string' ? Date.parse(time) : time
}
