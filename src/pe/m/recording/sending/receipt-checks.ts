import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env, Stop } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { PageLife } from '../page-life.ts'

/** Seconds after a send at which the computer is asked; most records are booked by the first. */
const CHECKS_S = [4, 10, 25, 60]

export interface ReceiptChecks {
  /** Changes whenever a stored receipt may have changed: read it where verdicts are computed. */
  readonly news: ReadonlySignal<number>
  /** The computer has taken a record: asks it 4, 10, 25 and 60 seconds from now. */
  sent(): void
  /** Asks now. Fails with what the hub says; the checks that run by themselves never do. */
  ask(): Promise<void>
}

interface Deps {
  hub: Pick<MHub, 'refreshReceipts'>
  life: Pick<PageLife, 'wait' | 'holds'>
}

/**
 * Asks the computer what became of the page's records: a while after each send, and whenever the teacher comes
 * back. `open` gives the numbers of those whose fate is not settled; without any, nobody is asked.
 */
export function createReceiptChecks(
  { clock, page }: Pick<Env, 'clock' | 'page'>,
  { hub, life }: Deps,
  open: () => readonly string[],
): ReceiptChecks {
  const news = signal(0)
  let planned: Stop[] = []

  const ask = async () => {
    const qids = open()
    if (qids.length > 0) await life.wait(hub.refreshReceipts(qids))
  }
  const quietly = () => {
    if (open().length > 0) ask().catch(() => undefined)
    else cancel()
  }
  const cancel = () => {
    for (const stop of planned) stop()
    planned = []
  }

  page.listen('pe-m-hub', () => {
    news.value++
  })
  page.on('visibilitychange', () => {
    if (page.visible()) quietly()
  })
  return {
    news,
    ask,
    sent() {
      cancel()
      planned = CHECKS_S.map((seconds) => clock.after(seconds * 1000, quietly))
    },
  }
}
