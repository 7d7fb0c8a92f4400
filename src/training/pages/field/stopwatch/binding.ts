/*
 * Turns the coach's choices of group, mode, event and athlete into new rounds, which the keeper's
 * `write` stores and shows. Each choice first passes a guard on the round as it is at that moment.
 * Group and mode are open until the round begins, while the event and the laps can still change
 * later, up to the point where a lap has been sent.
 */
import { computed, type ReadonlySignal } from '@preact/signals'
import type { StopwatchRound } from '../../../records/stopwatch-round.ts'
import type { Keeper } from './keeper.ts'
import { hasBegun, isSent, mayTakeLap, withEvent, withLapChanged } from './round.ts'
import { timedEvent } from './timed-events.ts'

/** Whose laps they are, and of which event. */
export interface Binding {
  eventLocked: ReadonlySignal<boolean>
  chooseGroup(groupId: string | null): void
  chooseMode(mode: StopwatchRound['mode']): void
  /** False when nothing changed. */
  selectEvent(key: string): boolean
  assignLap(lapId: string, athleteId: string): void
  unbindLap(lapId: string): void
}

export function createBinding({ round, offline, busy, mayAct, write }: Keeper): Binding {
  // One sent lap locks the event for the whole round, since its submission already carries that
  // event.
  const eventLocked = computed(() => busy.value || round.value.laps.some(isSent))
  const mayPrepare = () => mayAct() && !offline && !hasBegun(round.peek())
  const mayRebind = (lapId: string) =>
    mayAct() && round.peek().laps.some((lap) => lap.id === lapId && !isSent(lap))

  return {
    eventLocked,
    chooseGroup(groupId) {
      // A round that a clock fault put back to zero still has the names of its first start.
      if (mayPrepare()) write({ ...round.peek(), groupId, rosterIds: [], prepared: undefined })
    },
    chooseMode(mode) {
      if (mayPrepare()) write({ ...round.peek(), mode })
    },
    selectEvent(key) {
      const event = timedEvent(key)
      if (!event || !mayAct() || eventLocked.peek()) return false
      write(withEvent(round.peek(), event))
      return true
    },
    assignLap(lapId, athleteId) {
      // An athlete who has a lap in this round is refused, also when it is this same lap. A lap
      // bound to x can go straight to y if y has none.
      if (!mayRebind(lapId) || !mayTakeLap(round.peek(), athleteId)) return
      write(withLapChanged(round.peek(), lapId, { athleteId, saveState: 'pending' }))
    },
    unbindLap(lapId) {
      if (mayRebind(lapId))
        write(withLapChanged(round.peek(), lapId, { athleteId: undefined, saveState: undefined }))
    },
  }
}
