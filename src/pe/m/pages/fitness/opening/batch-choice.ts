import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { DAY_MS } from '../../../../../kit/time/cloud-days.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { type Batch, type BatchOffer, chooseBatch, computerBatches, isDayBatch } from './batches.ts'
import { type KnownTests, readTests, storedTests, testFor, withTest } from './known-tests.ts'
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
}

const KIND = 'fitness-exam'
const LONGEST_REST_MS = 14 * DAY_MS

export function openBatchChoice(
  { config, task, roster }: FitnessTest,
  { env, hub, drafts, asked, unfinished }: Deps,
): BatchChoice {
  const offers = signal<readonly BatchOffer[]>([])
  if (task) {
    const own = () => {
      const { batchId, batchNew, round } = resolveBatch(task, config, hub.localDate())
      return { id: batchId, isNew: batchNew, round }
    }
    return { offers, open: (kept) => kept ?? own(), remember: () => undefined }
  }

  const days = () => ({
    today: hub.localDate(),
    earliest: hub.localDate(env.clock.now() - LONGEST_REST_MS),
  })
  // Read anew each time: another tab may have gone on with another class.
  const known = () => readTests(config.__local ? undefined : drafts.read(KIND, 'current'))
  function keep(before: KnownTests, next: KnownTests): void {
    if (config.__local || JSON.stringify(next) === JSON.stringify(before)) return
    try {
      drafts.write(KIND, 'current', storedTests(next))
    } catch {
      // The next page then opens with the batch before.
    }
  }

  /** The computer has these by now: should they go from there, the phone does not make them again. */
  function noteBooked(before: KnownTests): void {
    const listed = new Set(computerBatches(config).map(({ id }) => id))
    const tests = before.tests.map((test) =>
      listed.has(test.id) ? { ...test, temporaryPending: false } : test,
    )
    keep(before, { ...before, tests })
  }

  return {
    offers,
    open(kept) {
      const own = kept && isDayBatch(kept.id) ? [...unfinished(), kept.id] : unfinished()
      const before = known()
      const remembered = testFor(before, roster.key, days())
      const sources = { config, today: hub.localDate(), remembered, unfinished: own }
      const chosen = chooseBatch(sources, kept?.id ?? asked())
      offers.value = chosen.offers
      noteBooked(before)
      return kept ?? chosen.batch
    },
    remember(batch) {
      const before = known()
      if (!batch.unavailable) keep(before, withTest(before, roster.key, batch, days()))
    },
  }
}
