import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { earliestToGoOn } from '../../../score-page/longest-rest.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { type Batch, type BatchOffer, chooseBatch, computerBatches, isDayBatch } from './batches.ts'
import { type KnownTest, readTests, storedTests, testFor, withTest } from './known-tests.ts'
import type { FitnessTest } from './open-test.ts'
import { resolveBatch } from './tasks.ts'

export interface BatchChoice {
  /** None under a task, which fixes its own. The phone's own are named as of the latest opening. */
  readonly offers: ReadonlySignal<readonly BatchOffer[]>
  /** The batch that the page opens with today; `kept`, where there is work in one. */
  open(kept?: Batch): Batch
  /** The class goes on with this batch, and so does one that was in none of late. */
  remember(batch: Batch): void
}

interface Deps {
  env: Pick<Env, 'clock'>
  hub: Pick<MHub, 'localDate'>
  drafts: FormDrafts
  /** `b` of the address. */
  asked(): string
  /** Day batches of which the class still has results in a draft. */
  unfinished(): readonly string[]
  /** The class's open timing was started in this batch. */
  isTimed(batchId: string): boolean
}

const KIND = 'fitness-exam'

export function openBatchChoice(
  { config, task, roster }: FitnessTest,
  { env, hub, drafts, asked, unfinished, isTimed }: Deps,
): BatchChoice {
  const offers = signal<readonly BatchOffer[]>([])
  if (task) {
    const own = () => {
      const { batchId, batchNew, round } = resolveBatch(task, config, hub.localDate())
      return { id: batchId, isNew: batchNew, round }
    }
    return { offers, open: (kept) => kept ?? own(), remember: () => undefined }
  }

  // Read anew each time: another tab may have gone on with another class.
  const known = () => readTests(config.__local ? undefined : drafts.read(KIND, 'current'))
  function keep(change: (tests: readonly KnownTest[]) => readonly KnownTest[]): void {
    if (config.__local) return
    try {
      const before = known()
      const next = change(before)
      if (JSON.stringify(next) !== JSON.stringify(before)) drafts.write(KIND, 'current', storedTests(next))
    } catch {
      // The next page then opens with the batch before.
    }
  }

  return {
    offers,
    open(kept) {
      const listed = new Set(computerBatches(config).map(({ id }) => id))
      // Should the computer lose one that it has by now, the phone does not make it again.
      keep((tests) =>
        tests.map((test) => (listed.has(test.id) ? { ...test, temporaryPending: false } : test)),
      )
      const remembered = testFor(known(), roster.key, earliestToGoOn(env.clock))
      const wanted = kept?.id ?? asked()
      const own = isDayBatch(wanted) && isTimed(wanted) ? [...unfinished(), wanted] : unfinished()
      const chosen = chooseBatch({ config, today: hub.localDate(), remembered, unfinished: own }, wanted)
      offers.value = chosen.offers
      return kept ?? chosen.batch
    },
    remember(batch) {
      if (!batch.unavailable) keep((tests) => withTest(tests, roster.key, batch, hub.localDate()))
    },
  }
}
