import { type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Clock } from '../../../kit/env/env.ts'
import { todayStrUtc8 } from '../../catalogue/utc8-dates.ts'

/** The day that a score page records for: today, until a day is picked or results are typed. */
export interface RecordDay {
  readonly date: Signal<string>
  /** Today when the page was last looked at. */
  readonly today: ReadonlySignal<string>
  /** The coach's choice stays. */
  pick(date: string): void
  /** For each later show, and before the first thing that is done: the page may have stood open over night. */
  follow(holdsResults: () => boolean): void
}

export function createRecordDay(clock: Clock): RecordDay {
  const today = signal(todayStrUtc8(clock.now()))
  const date = signal(today.peek())
  let picked = false
  return {
    date,
    today,
    pick(day) {
      picked = true
      date.value = day
    },
    follow(holdsResults) {
      today.value = todayStrUtc8(clock.now())
      if (date.peek() !== today.peek() && !picked && !holdsResults()) date.value = today.peek()
    },
  }
}
