/*
 * Narrows the store's athletes by event and by text found in the name or the class. `typed`
 * follows the box at once, but `shown` depends on `settled`, so the list is not filtered again at
 * each key.
 */
import { computed, signal } from '@preact/signals'
import type { Stop } from '../../../../../kit/env/env.ts'
import type { Training } from '../../../../create-training.ts'
import type { Athlete } from '../../../../store/state.ts'

export type Search = ReturnType<typeof createSearch>

const SETTLE_MS = 250

export function createSearch({ store, env }: Pick<Training, 'store' | 'env'>) {
  /** An event's key, or `all`. */
  const filter = signal('all')
  const typed = signal('')
  const settled = signal('')
  let stopWaiting: Stop | undefined

  return {
    filter,
    typed,
    shown: computed(() => matching(store.athletes.value, filter.value, settled.value)),
    type(text: string) {
      typed.value = text
      // Each key cancels the wait before it: keys at 0, 100 and 200 ms settle once, at 450 ms.
      stopWaiting?.()
      stopWaiting = env.clock.after(SETTLE_MS, () => {
        settled.value = text.trim()
      })
    },
  }
}

function matching(athletes: readonly Athlete[], filter: string, text: string): Athlete[] {
  // Empty text is contained in any name, so the event alone decides then.
  return athletes.filter(
    ({ event, name, className }) =>
      (filter === 'all' || event === filter) && (name.includes(text) || className.includes(text)),
  )
}
