import type { AccountChannel } from '../../../kit/account/channel.ts'
import type { AccountGate, Epochs, OwnerScope } from './account/services.ts'
import type { Surroundings } from './account/surroundings.ts'
import type { ConfigReader, LiveConfig } from './config/services.ts'
import type { HubBus } from './hub-bus.ts'
import type { Digests } from './link/proof/text-digest.ts'
import type {
  ComputerTrust,
  ConnectionState,
  Discovery,
  HelloProbe,
  HubTransport,
  PairRecord,
  Requests,
  StatePill,
  StorageWitnesses,
} from './link/services.ts'
import type {
  ActivityLog,
  Flush,
  OutboxStore,
  ReceiptRefresh,
  ReceiptStore,
  RecordContexts,
  ScoreChanges,
  Submission,
} from './outbox/services.ts'
import type { QueueLocks } from './outbox/storage/queue-locks.ts'
import type { StorageRoom } from './outbox/storage/storage-room.ts'
import type { Pairing } from './pairing/services.ts'
import type { TransferMarks } from './transfer/services.ts'

/**
 * What the hub's services offer one another. Each service is created with the few others that it names:
 * `createFlush(env, hub: Pick<HubServices, 'outbox' | 'receipts'>)`. It reads them when it works, not when
 * it is created, so the order of creation does not matter. Only `create-services.ts` knows them all.
 *
 * A service that names others has its type in its folder's `services.ts`: in its own file it would close a circle.
 */
export interface HubServices {
  bus: HubBus
  surroundings: Surroundings
  epochs: Epochs
  scope: OwnerScope
  bridge: AccountChannel
  account: AccountGate
  pairs: PairRecord
  digests: Digests
  requests: Requests
  live: LiveConfig
  transport: HubTransport
  trust: ComputerTrust
  hello: HelloProbe
  witnesses: StorageWitnesses
  connection: ConnectionState
  pill: StatePill
  config: ConfigReader
  locks: QueueLocks
  room: StorageRoom
  outbox: OutboxStore
  receipts: ReceiptStore
  refresh: ReceiptRefresh
  submission: Submission
  flush: Flush
  contexts: RecordContexts
  transfers: TransferMarks
  changes: ScoreChanges
  log: ActivityLog
  discovery: Discovery
  pairing: Pairing
}
