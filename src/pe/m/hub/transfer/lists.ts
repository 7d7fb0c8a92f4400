/*
 * Draws up the lists of queued records that may be handed to a computer as a transfer, and tells
 * which were already sent across computers. The lists are built anew on each call from the queue,
 * the receipts, the markers and the present connection, so they can differ once another computer
 * is paired.
 */
import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import type { MHub, TransferSource } from '../mhub-api.ts'
import { PHONE_ONLY_TYPES } from '../outbox/submission.ts'
import type { QueueItem } from '../records.ts'
import { earlierItems, recoveryEntries } from './earlier-records.ts'
import { isMarkedFor, readMarker } from './marks.ts'
import { CROSS_COMPUTER_TYPES } from './recoverable.ts'

/**
 * Takes in whatever earlierItems() asks for, so that the same hub can be passed on to it whole.
 */
type Deps = Parameters<typeof earlierItems>[0] &
  Pick<HubServices, 'scope' | 'connection' | 'outbox' | 'transfers'>

export type TransferLists = Pick<
  MHub,
  | 'localTransferEntries'
  | 'crossComputerEntries'
  | 'crossComputerSentCount'
  | 'crossComputerSent'
  | 'pointsRecoveryEntries'
  | 'rollcallRecoveryEntries'
  | 'scoreRecoveryEntries'
>

/** Which records can go to the paired computer in another way than through its inbox. */
export function createTransferLists(env: Pick<Env, 'local'>, hub: Deps): TransferLists {
  const crossMarked = ({ qid }: Pick<QueueItem, 'qid'>) =>
    hub.transfers.crossComputerMarked({ qid }, hub.scope.required(), hub.connection.destination())

  const crossComputerEntries = (): TransferSource[] => {
    const scope = hub.scope.required()
    const current = hub.connection.destination()
    if (current === 'local') return []
    // A record staged for this owner and computer without the crossComputer mark already lies
    // there in another way, and offering it here would lay it there twice. Records marked
    // crossComputer stay in the list, which crossComputerSentCount() relies on.
    const sentForRecovery = ({ qid }: QueueItem) => {
      const marker = readMarker(env, qid)
      return marker !== undefined && marker.crossComputer !== true && isMarkedFor(marker, scope, current)
    }
    return earlierItems(hub)
      .filter((item) => CROSS_COMPUTER_TYPES.includes(item.type) && !sentForRecovery(item))
      .map(({ qid, type, data, at }) => ({ qid, type, data, at }))
  }

  const scoreRecoveryEntries = () =>
    ['fitness', 'final', 'entrance'].flatMap((type) => recoveryEntries(hub, type))

  return {
    // Staging alone takes no record off this list: pending() goes by the receipt, and a record
    // changed since its transfer was committed comes back.
    localTransferEntries() {
      hub.scope.required()
      return hub.outbox
        .read()
        .filter((item) => item.destination === 'local' && PHONE_ONLY_TYPES.includes(item.type))
        .filter((item) => hub.transfers.pending(item))
        .map(({ qid, type, data, at }) => ({ qid, type, data, at }))
    },
    crossComputerEntries,
    crossComputerSentCount: () => crossComputerEntries().filter(crossMarked).length,
    crossComputerSent(qid) {
      // An error while scope or connection is looked up counts as not sent.
      try {
        return hub.connection.destination() !== 'local' && crossMarked({ qid })
      } catch {
        return false
      }
    },
    pointsRecoveryEntries: () => recoveryEntries(hub, 'points'),
    rollcallRecoveryEntries: () => recoveryEntries(hub, 'rollcall'),
    scoreRecoveryEntries,
  }
}
