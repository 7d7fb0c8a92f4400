import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { TransferSource } from '../mhub-api.ts'
import type { QueueItem } from '../records.ts'
import { sourceFingerprint } from './marks.ts'
import { recoverySource } from './recoverable.ts'

type Deps = Pick<HubServices, 'scope' | 'connection' | 'outbox' | 'receipts' | 'transfers'>

/** What was made for another computer than the one paired now and is in nobody's books yet. */
export function earlierItems(hub: Deps): QueueItem[] {
  hub.scope.required()
  const current = hub.connection.destination()
  return hub.outbox
    .read()
    .filter(({ destination }) => destination !== 'local' && destination !== current)
    .filter((item) => hub.receipts.peek(item.qid)?.state !== 'committed' || hub.transfers.pending(item))
}

/** The records of one type that can go back to the computer they were made for. */
export function recoveryEntries(hub: Deps, type: string): TransferSource[] {
  const scope = hub.scope.required()
  const current = hub.connection.destination()
  return earlierItems(hub)
    .filter((item) => item.type === type && !hub.transfers.crossComputerMarked(item, scope, current))
    .map(recoverySource)
}

/** Throws unless each record is still offered, just as the teacher saw it. */
export function requireOffered(
  sources: readonly TransferSource[],
  offered: readonly TransferSource[],
  message: string,
): void {
  const fingerprints = new Set(offered.map(sourceFingerprint))
  if (!sources.every((source) => fingerprints.has(sourceFingerprint(source)))) throw new HubError(message)
}
