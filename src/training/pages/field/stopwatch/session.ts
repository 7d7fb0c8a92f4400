import { type Signal, signal } from '@preact/signals'
import { type Binding, createBinding } from './binding.ts'
import { createKeeper, type Keeper, type RoundPlace, type StopwatchServices } from './keeper.ts'
import { createRoster, type Roster } from './roster.ts'
import { createSaving, type Saving } from './saving.ts'
import { createTiming, type Timing } from './timing.ts'

/** The stopwatch of one coach, school and team. Another place gets a new one. */
export interface Watch extends Keeper, Timing, Binding, Saving {
  roster: Roster
  /** The open picker: of the event, or of one lap's athlete. */
  sheet: Signal<'event' | { lapId: string } | undefined>
  /** The page is shown again. */
  comeBack(): Promise<void>
}

export function createWatch(services: StopwatchServices, place: RoundPlace): Watch {
  const keeper = createKeeper(services, place)
  const roster = createRoster(services, keeper)
  return {
    ...keeper,
    ...createTiming(services, keeper, roster),
    ...createBinding(keeper),
    ...createSaving(services, keeper, roster),
    roster,
    sheet: signal(),
    async comeBack() {
      keeper.readReceipts()
      const { running, rosterIds } = keeper.round.peek()
      // An ended session would take the running clock off the screen, for a roster that can't change any more.
      if (!running || rosterIds.length === 0) await roster.reload()
    },
  }
}
