import type { Env } from '../../../kit/env/env.ts'
import { createAccountGate, type Gate } from './account/account-gate.ts'
import { createShellBridge } from './account/shell-bridge.ts'
import { createConfigCache } from './config/config-cache.ts'
import { createConfigReader } from './config/config-reader.ts'
import { createEpochs } from './epochs.ts'
import { createHubBus } from './hub-bus.ts'
import type { HubServices, StatePill } from './hub-services.ts'
import { lateDelivery, lateLink } from './late-services.ts'
import { later } from './later.ts'
import { createConnectionState } from './link/connection-state.ts'
import { createDiscovery } from './link/discovery.ts'
import { createHubTransport } from './link/hub-transport.ts'
import { createPairRecord } from './link/pair-record.ts'
import { createStorageWitnesses } from './link/storage-witnesses.ts'
import { createDigests } from './link/text-digest.ts'
import { createActivityLog } from './outbox/activity-log.ts'
import { createOutboxStore, randomText } from './outbox/outbox-store.ts'
import { createQueueLocks } from './outbox/queue-locks.ts'
import { createReceiptStore } from './outbox/receipt-store.ts'
import { createRecordContexts } from './outbox/record-context.ts'
import { createScoreChanges } from './outbox/score-changes.ts'
import { createStorageRoom } from './outbox/storage-room.ts'
import { createSubmission } from './outbox/submission.ts'
import { createOwnerScope } from './owner-scope.ts'
import { createSurroundings } from './surroundings.ts'
import { dropStoredBoxes } from './sync/stored-boxes.ts'
import { createTransferMarks } from './transfer/transfer-marks.ts'

/** The hub's services, each knowing the few others that it needs. */
export interface Services extends HubServices {
  account: Gate
}

/** Makes them all for one page; nothing is read, sent or timed yet. */
export function createServices(env: Env, pill: (hub: HubServices) => StatePill): Services {
  // Each service reads the others only when it works, so the table can fill up in any order.
  const hub = {} as Services
  const pageId = `m-${env.clock.now().toString(36)}-${randomText(env, 7)}`
  hub.bus = createHubBus()
  hub.surroundings = createSurroundings(env)
  hub.scope = createOwnerScope(env, hub)
  hub.epochs = createEpochs(hub)
  hub.bridge = createShellBridge(env, () => hub.account.invalidate())
  hub.account = createAccountGate(env, hub)
  hub.pairs = createPairRecord(env, hub)
  hub.digests = createDigests(env)
  Object.assign(hub, lateLink(env, hub))
  hub.witnesses = createStorageWitnesses(env, hub)
  hub.transport = createHubTransport(hub)
  hub.connection = createConnectionState(env, hub)
  hub.pill = pill(hub)
  hub.config = createConfigReader(env, hub, createConfigCache(env, hub))
  hub.discovery = createDiscovery(env, hub)
  hub.pairing = later(
    async () => (await import('./pairing/pairing.ts')).createPairing(env, hub),
    'connect',
    'resume',
    'moveTo',
  )
  hub.locks = createQueueLocks(env, () => `${pageId}-${hub.outbox.newId()}`)
  hub.room = createStorageRoom(env, () => {
    const droppedBoxes = dropStoredBoxes(env.local)
    return hub.receipts.dropOldest() || droppedBoxes
  })
  hub.outbox = createOutboxStore(env, hub)
  hub.receipts = createReceiptStore(env, hub)
  hub.contexts = createRecordContexts(hub)
  hub.transfers = createTransferMarks(env, hub)
  hub.changes = createScoreChanges(hub)
  hub.submission = createSubmission(env, hub)
  Object.assign(hub, lateDelivery(env, hub))
  hub.log = createActivityLog(env, hub)
  return hub
}
