import type { MHub } from '../../../hub/mhub-api.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { type Batch, type BatchOffer, chooseBatch, type RememberedBatch } from './batches.ts'
import type { FitnessTest } from './open-test.ts'
import { resolveBatch } from './tasks.ts'

export interface BatchChoice {
  /** The batch that the page opens with. */
  readonly first: Batch
  /** None under a task, which fixes its own. */
  readonly offers: readonly BatchOffer[]
  /** The next page opens with this batch. */
  remember(batch: Batch): void
}

interface Deps {
  hub: Pick<MHub, 'localDate'>
  drafts: FormDrafts
  /** `b` of the address. */
  asked: string
  /** Day batches of which the class still has results in a draft. */
  unfinished: readonly string[]
}

const KIND = 'fitness-exam'

export function openBatchChoice(
  { config, task }: FitnessTest,
  { hub, drafts, asked, unfinished }: Deps,
): BatchChoice {
  const today = hub.localDate()
  if (task) {
    const { batchId, batchNew, round } = resolveBatch(task, config, today)
    return { first: { id: batchId, isNew: batchNew, round }, offers: [], remember: () => undefined }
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

  const { batch, offers } = chooseBatch({ config, today, remembered, unfinished }, asked)
  if (remembered?.temporaryPending && !batch.isNew) remember(batch)
  return { first: batch, offers, remember }
}

function readRemembered(stored: unknown): RememberedBatch | undefined {
  const { id, temporaryPending } = Object(stored) as Partial<RememberedBatch>
  return typeof id === 'string' && id ? { id, temporaryPending: temporaryPending === true } : undefined
}
