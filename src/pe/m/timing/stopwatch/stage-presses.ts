import type { Clock, Stop } from '../../../../kit/env/env.ts'
import type { Instant } from '../tap-instant.ts'
import type { HeldLap } from './shared.ts'
import type { Phase } from './view.ts'

export type Side = 'left' | 'right'

/** What fingers on the two halves ask for, each with the instant of its first contact. */
export interface StageActions {
  lap(at: Instant): void
  /** A lap whose finger is still down, and may yet swipe. */
  holdLap(at: Instant): HeldLap
  /** Starts, or goes on after a pause. `lifted`: when the finger had left the glass. */
  go(at: Instant, lifted: Instant): void
  pause(at: Instant): void
  end(at: Instant): void
}

/** Follows every finger by itself: fingers that overlap bring no click at all, and each may be a runner. */
export interface StagePresses {
  down(finger: number, side: Side, at: Instant): void
  /** `inside`: the finger lifted over the half that it had touched. */
  up(finger: number, inside: boolean, at: Instant): void
  /** The finger has gone on to scroll the page: it asks for nothing. */
  swipe(finger: number): void
  /** The system has taken the finger away. A lap still counts: a lost one is worse than a false one. */
  cancel(finger: number): void
  /** A press without a finger: from the keyboard or a screen reader. */
  press(side: Side, at: Instant): void
}

const LONG_PRESS_MS = 600

interface Press {
  side: Side
  at: Instant
  /** Where the stopwatch stood at the contact. A finger means what it saw. */
  phase: Phase
  stopWaiting?: Stop
  lap?: HeldLap
}

export function createStagePresses(
  clock: Pick<Clock, 'after'>,
  phase: () => Phase,
  actions: StageActions,
): StagePresses {
  const presses = new Map<number, Press>()

  function take(finger: number): Press | undefined {
    const press = presses.get(finger)
    press?.stopWaiting?.()
    presses.delete(finger)
    return press
  }

  function press(side: Side, at: Instant, lifted = at): void {
    const now = phase()
    if (side === 'left') now === 'running' ? actions.lap(at) : actions.go(at, lifted)
    else if (now === 'running') actions.pause(at)
    else if (now === 'paused') actions.end(at)
  }

  return {
    down(finger, side, at) {
      take(finger)?.lap?.take()
      const touched = { side, at, phase: phase() }
      const longPress = () => {
        presses.delete(finger)
        actions.end(at)
      }
      if (side === 'left') {
        presses.set(finger, touched.phase === 'running' ? { ...touched, lap: actions.holdLap(at) } : touched)
      } else if (touched.phase !== 'idle') {
        presses.set(finger, { ...touched, stopWaiting: clock.after(LONG_PRESS_MS, longPress) })
      }
    },
    up(finger, inside, at) {
      const ended = take(finger)
      if (ended?.lap) ended.lap.take()
      else if (ended && inside && ended.phase === phase()) press(ended.side, ended.at, at)
    },
    swipe: (finger) => take(finger)?.lap?.drop(),
    cancel: (finger) => take(finger)?.lap?.take(),
    press,
  }
}
