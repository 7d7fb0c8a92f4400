/*
 * Stands in for the withdrawing code and loads it on the first call that needs it. Failures of
 * `remove` and `strike`, loading included, are told as warnings, while `settle` fails silently.
 */
import { errorText } from '../hub/hub-error.ts'
import { later } from '../hub/later.ts'
import type { createWithdrawing, Withdrawing } from './withdrawing.ts'

/** Scores are rarely taken back: the code for it comes with the first need. */
export function lateWithdrawing(deps: Parameters<typeof createWithdrawing>[0]): Withdrawing {
  const { life, history, say } = deps
  const withdrawing = later(
    async () => {
      const made = (await import('./withdrawing.ts')).createWithdrawing(deps)
      return {
        ...made,
        async settle() {
          // The screen's life may have ended while the code was loading.
          if (life.holds()) made.settle()
        },
      }
    },
    'remove',
    'strike',
    'settle',
  )
  const tell = (error: unknown) => say('warn', errorText(error))
  return {
    remove: (entry) => withdrawing.remove(entry).catch(tell),
    strike: (entry) => withdrawing.strike(entry).catch(tell),
    settle() {
      // Without an unanswered request nothing is loaded. `peek` reads the entries without
      // subscribing the caller to them.
      const isAsked = history.entries.peek().some(({ voidQid }) => voidQid)
      if (isAsked) withdrawing.settle().catch(() => undefined)
    },
  }
}
