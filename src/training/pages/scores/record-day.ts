import { type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Clock } from '../../../kit/env/env.ts'
import { todayStrUtc8 } from '../../catalogue/utc8-dates.ts'

/** The day that a score page records for: today, until a day is picked or results are typed. */
export interface RecordDay {
  readonly date: Signal<string>
  /** Today when the page was last looked at. */
  readonly today: ReadonlySignal<string>
  /** The coach's choice, which stays while it `lasts`. */
  pick(date: string): void
  /** No choice: a look at what was left there, for this day at most. */
  visit(date: string): void
  /** For each later show, and before the first thing that is done: the page may have stood open over night. */
  follow(holdsResults: (isVisit: boolean) => boolean): void
}

export function createRecordDay(clock: Clock, lasts: 'for the day' | 'for good'): RecordDay {
  const now = () => todayStrUtc8(clock.now())
  const today = signal(now())
  const date = signal(today.peek())
  let pickedOn = ''
  let visitedOn = ''
  const isPicked = () => (lasts === 'for good' ? pickedOn !== '' : pickedOn === today.peek())
  return {
    date,
    today,
    pick(day) {
      pickedOn = now()
      date.value = day
    },
    visit(day) {
      pickedOn = ''
      visitedOn = now()
      date.value = day
    },
    follow(holdsResults) {
      today.value = now()
      if (date.peek() === today.peek() || isPicked() || holdsResults(visitedOn === today.peek())) return
      date.value = today.peek()
    },
  }
}
