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
  }
}
