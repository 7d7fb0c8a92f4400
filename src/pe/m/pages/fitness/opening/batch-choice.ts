import { type ReadonlySignal, signal } from '@preact/signals'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { type Batch, type BatchOffer, chooseBatch, isDayBatch, type RememberedBatch } from './batches.ts'
import type { FitnessTest } from './open-test.ts'
import { resolveBatch } from './tasks.ts'

export interface BatchChoice {
  /** None under a task, which fixes its own. The phone's own are named as of the latest opening. */
  readonly offers: ReadonlySignal<readonly BatchOffer[]>
  /** The batch that the page opens with today; `kept`, where there is work in one. */
  open(kept?: Batch): Batch
  /** The next page opens with this batch. */
  remember(batch: Batch): void
}

interface Deps {
  hub: Pick<MHub, 'localDate'>
  drafts: FormDrafts
  /** `b` of the address. */
  asked(): string
  /** Day batches of which the class still has results in a draft. */
  unfinished(): readonly string[]
}

const KIND = 'fitness-exam'

export function openBatchChoice(
  { config, task }: FitnessTest,
  { hub, drafts, asked, unfinished }: Deps,
): BatchChoice {
  const offers = signal<readonly BatchOffer[]>([])
  if (task) {
    const own = () => {
      const { batchId, batchNew, round } = resolveBatch(task, config, hub.localDate())
      return { id: batchId, isNew: batchNew, round }
    }
    return { offers, open: (kept) => kept ?? own(), remember: () => undefined }
  }

  let remembered = config.__local ? undefined : readRemembered(drafts.read(KIND, 'current'))
  function remember({ id, isNew, unavailable }: Batch): void {
    const isKnown = remembered?.id === id && remembered.temporaryPending === isNew
    if (config.__local || unavailable || isKnown) return
    try {
      remembered = { id, temporaryPending: isNew }
      drafts.write(KIND, 'current', remembered)
    } catch {
      // The next page then opens with the batch before.
      remembered = undefined
    }
  }

  return {
    offers,
    open(kept) {
      const own = kept && isDayBatch(kept.id) ? [...unfinished(), kept.id] : unfinished()
      const sources = { config, today: hub.localDate(), remembered, unfinished: own }
      const chosen = chooseBatch(sources, kept?.id ?? asked())
      offers.value = chosen.offers
      if (kept) return kept
      if (remembered?.temporaryPending && !chosen.batch.isNew) remember(chosen.batch)
      return chosen.batch
    },
    remember,
  }
}

function readRemembered(stored: unknown): RememberedBatch | undefined {
  const { id, temporaryPending } = Object(stored) as Partial<RememberedBatch>
  return typeof id === 'string' && id ? { id, temporaryPending: temporaryPending === true } : undefined
}
