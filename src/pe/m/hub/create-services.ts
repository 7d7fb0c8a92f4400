/*
 * Builds the table of services that one page's hub runs on. Every factory that takes the table
 * gets the same object, which starts empty, and finds its neighbours there later by name. That
 * lets services refer to each other in circles, as long as none reads a neighbour made further
 * down while it is being created. A few helpers are passed by hand and stay out of the table. The
 * last steps attach two reactions that need the finished table.
 */
import type { Env } from '../../../kit/env/env.ts'
import { randomText } from '../../../kit/text/random-text.ts'
import { createAccountGate, type Gate } from './account/account-gate.ts'
import { createEpochs } from './account/epochs.ts'
import { createOwnerScope } from './account/owner-scope.ts'
import { createShellBridge } from './account/shell-bridge.ts'
import { createSurroundings } from './account/surroundings.ts'
import { createConfigCache } from './config/config-cache.ts'
import { createConfigReader } from './config/config-reader.ts'
import { createLiveConfig } from './config/live-config.ts'
import { createHubBus } from './hub-bus.ts'
import type { HubServices } from './hub-services.ts'
import { createStorageWitnesses } from './link/binding/witnesses.ts'
import { createConnectionState } from './link/connection-state.ts'
import { createDiscovery } from './link/discovery/discovery.ts'
import { createPairRecord } from './link/pair-record.ts'
import { createComputerTrust } from './link/proof/computer-trust.ts'
import { createDeviceProofs } from './link/proof/device-proofs.ts'
import { createHelloProbe } from './link/proof/hello-probe.ts'
import { createDigests } from './link/proof/text-digest.ts'
import type { StatePill } from './link/services.ts'
import { createHubTransport } from './link/transport/hub-transport.ts'
import { createRequests } from './link/transport/requests.ts'
import { createActivityLog } from './outbox/activity-log.ts'
import { noteCommitted } from './outbox/receipts/committed-students.ts'
import { createReceiptRefresh } from './outbox/receipts/refresh.ts'
import { createReceiptStore } from './outbox/receipts/store.ts'
import { createRecordContexts } from './outbox/record-context.ts'
import { createScoreChanges } from './outbox/scores/changes.ts'
import { createFlush } from './outbox/sending/flush.ts'
import { createOutboxStore } from './outbox/storage/outbox-store.ts'
import { createQueueLocks } from './outbox/storage/queue-locks.ts'
import { giveUpSpare } from './outbox/storage/spare.ts'
import { createStorageRoom } from './outbox/storage/storage-room.ts'
import { createSubmission } from './outbox/submission.ts'
import { createPairing } from './pairing/pairing.ts'
import { createTransferMarks } from './transfer/marks.ts'

/** The hub's services, each knowing the few others that it needs. */
export interface Services extends HubServices {
  /**
   * Code that gets the table from here sees the fuller Gate, while services typed against
   * HubServices see only AccountGate.
   */
  account: Gate
}

/** Makes them all for one page; nothing is read, sent or timed yet. */
export function createServices(env: Env, pill: (hub: HubServices) => StatePill): Services {
  // Each service reads the others only when it works, so the table can fill up in any order.
  const hub = {} as Services
  // Base 36 keeps the time short: a clock reading of 1000 gives 'm-rs-' and then the random text.
  // That text tells apart two pages opened at the same reading.
  const pageId = `m-${env.clock.now().toString(36)}-${randomText(env, 7)}`
  // One instance serves both the hello probe and the computer trust, so the two share whatever it
  // holds.
  const proofs = createDeviceProofs(env)
  // The cast above hides that the table is empty, so the compiler does not report a service that
  // is never assigned here.
  hub.bus = createHubBus()
  hub.surroundings = createSurroundings(env)
  hub.scope = createOwnerScope(env, hub)
  hub.epochs = createEpochs(hub)
  // The account is made on the next line, so it is looked up when the bridge calls; passing
  // hub.account.invalidate itself would fail here on undefined.
  hub.bridge = createShellBridge(env, () => hub.account.invalidate())
  hub.account = createAccountGate(env, hub)
  hub.pairs = createPairRecord(env, hub)
  hub.digests = createDigests(env)
  hub.requests = createRequests(env, hub)
  hub.hello = createHelloProbe(env, hub, proofs)
  hub.trust = createComputerTrust(env, hub, proofs)
  hub.witnesses = createStorageWitnesses(hub)
  hub.transport = createHubTransport(hub)
  hub.connection = createConnectionState(env, hub)
  // This runs at once, when the services below it do not exist yet: the callback may keep the
  // table but must not read those during the call.
  hub.pill = pill(hub)
  hub.live = createLiveConfig(env, hub)
  // The cache goes to the reader alone; other services reach the configuration through hub.config.
  hub.config = createConfigReader(env, hub, createConfigCache(env, hub))
  hub.discovery = createDiscovery(env, hub)
  hub.pairing = createPairing(env, hub)
  hub.room = createStorageRoom(env)
  // The room is handed over as a value and so must be made before this line. The outbox is made
  // after it and is read only when an id is asked for. The page's id in front keeps the ids of two
  // open pages apart.
  hub.locks = createQueueLocks(env, hub.room, () => `${pageId}-${hub.outbox.newId()}`)
  hub.outbox = createOutboxStore(env, hub)
  hub.receipts = createReceiptStore(env, hub)
  hub.contexts = createRecordContexts(hub)
  hub.transfers = createTransferMarks(env, hub)
  hub.changes = createScoreChanges(hub)
  hub.submission = createSubmission(env, hub)
  hub.flush = createFlush(env, hub)
  hub.refresh = createReceiptRefresh(env, hub)
  hub.log = createActivityLog(env, hub)
  noteCommitted(env, hub)
  // Only registers the handler: the spare is given up when local storage reports that it is full.
  env.local.onFull(() => giveUpSpare(env, hub))
  return hub
}
