import { type Batch, type BatchOffer, isDayBatch, lockedBatches } from '../opening/batches.ts'
import type { FitnessTest } from '../opening/open-test.ts'
import { type FitnessProject, shortName } from '../opening/projects.ts'
import { baseDraftId, isDraftOf } from './find-draft.ts'
import type { Shelf } from './shelf.ts'
import { hasResults, type Work } from './work.ts'

/** Where results wait that nobody has handed in. */
export interface Elsewhere {
  batch: Batch
  project: FitnessProject
  /** The item, or else the batch, as the teacher knows it. */
  label: string
}

/** What the test still has in the drafts of a batch. */
export function unfinishedIn(
  shelf: Shelf,
  test: FitnessTest,
  batchId: string,
): { project: FitnessProject; work: Work }[] {
  const { ids } = shelf
  return test.projects.flatMap((project) => {
    const baseId = baseDraftId(test, batchId, project.k)
    return ids
      .filter((id) => isDraftOf(baseId, id))
      .flatMap((id) => shelf.peek(id) ?? [])
      .filter(hasResults)
      .map((work) => ({ project, work }))
  })
}

/** The phone's own batches in which this class, tested without a task, still has results in a draft. */
export function unfinishedBatches(shelf: Shelf, { roster }: FitnessTest): string[] {
  const prefix = `fitness:${roster.key}:`
  const batches = shelf.ids.flatMap((id) => {
    const [batchId = '', , part] = id.startsWith(prefix) ? id.slice(prefix.length).split(':') : []
    const work = isDayBatch(batchId) && part !== 't' ? shelf.peek(id) : undefined
    return work && hasResults(work) ? [batchId] : []
  })
  return [...new Set(batches)].sort()
}

/** The nearest place but the one on the screen: another item's results, then those of another batch. */
export function unfinishedElsewhere(
  shelf: Shelf,
  test: FitnessTest,
  offers: readonly BatchOffer[],
  { batch, project }: Pick<Elsewhere, 'batch' | 'project'>,
): Elsewhere | undefined {
  const item = unfinishedIn(shelf, test, batch.id).find(
    (left) => left.project !== project && left.work.laps.length > 0,
  )
  if (item) return { batch, project: item.project, label: shortName(item.project) }
  const all = test.task ? [] : [...offers, ...lockedBatches(test.config)]
  for (const offer of all.filter(({ id }) => id !== batch.id)) {
    const [left] = unfinishedIn(shelf, test, offer.id)
    if (left) return { batch: offer, project: left.project, label: offer.label }
  }
  return undefined
}
