import type { ReadonlySignal } from '@preact/signals'
import { failureText } from '../../kit/text/failure-text.ts'
import type { Current } from '../identity/people.ts'
import type { Overlays } from '../runtime/overlays/overlays.ts'
import type { Wait } from '../store/core.ts'
import { createWriteSlot } from './slots.ts'

/** A write slot for work of several steps, whose failure is a toast. */
export interface Changes {
  readonly busy: ReadonlySignal<boolean>
  /** Does nothing while another change runs. `failure` is said for an error without words of its own. */
  run(failure: string, work: (wait: Wait) => Promise<unknown>): Promise<void>
}

export function createChanges(overlays: Pick<Overlays, 'toast'>, holds: Current): Changes {
  const slot = createWriteSlot(holds)
  return {
    busy: slot.busy,
    async run(failure, work) {
      const outcome = await slot.run(() => work(waitWhile(holds)))
      if (outcome?.ok === false) overlays.toast(failureText(outcome.error, failure))
    },
  }
}

/** Work that waits through this ends at the first reply that is no longer wanted. */
export const waitWhile =
  (holds: Current): Wait =>
  async (call) => {
    const reply = await call
    if (!holds()) throw new Error('The page has moved on')
    return reply
  }
