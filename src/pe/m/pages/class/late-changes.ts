/*
 * Gives the page its withdrawing and recovery objects at once, while their code is imported only
 * when a method needs it. Failures of what the teacher asked for become warnings; those of
 * settling and resuming in the background are dropped.
 */
import { signal } from '@preact/signals'
import { errorText } from '../../hub/hub-error.ts'
import { later } from '../../hub/later.ts'
import type { createRecovery, Recovery } from './records/recovery.ts'
import type { createWithdrawing, Withdrawing } from './records/withdrawing.ts'

/** Scores are rarely taken back: the code for it comes with the first need. */
export function lateWithdrawing(deps: Parameters<typeof createWithdrawing>[0]): Withdrawing {
  const { life, history, say } = deps
  const withdrawing = later(
    async () => {
      const made = (await import('./records/withdrawing.ts')).createWithdrawing(deps)
      return {
        ...made,
        async settle() {
          // Asked again once the code has arrived, as the answer may have changed during the
          // import.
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
      // Without an unanswered strike request in the history, settling does not even start the
      // import.
      const isAsked = history.entries.peek().some(({ voidQid }) => voidQid)
      if (isAsked) withdrawing.settle().catch(() => undefined)
    },
  }
}

/** Nor does the computer refuse many. */
export function lateRecovery(deps: Omit<Parameters<typeof createRecovery>[0], 'busy'>): Recovery {
  // Created out here so that buttons can read it before the recovery code is loaded, which then
  // receives this same signal.
  const busy = signal(false)
  const recovery = later(
    async () => (await import('./records/recovery.ts')).createRecovery({ ...deps, busy }),
    'sendAgain',
    'giveUp',
    'resume',
  )
  const tell = (error: unknown) => deps.say('warn', errorText(error))
  return {
    busy,
    sendAgain: (refused) => recovery.sendAgain(refused).catch(tell),
    giveUp: (refused) => recovery.giveUp(refused).catch(tell),
    resume: () => recovery.resume().catch(() => undefined),
  }
}
