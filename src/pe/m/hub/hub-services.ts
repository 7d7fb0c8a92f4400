import type { Stop } from '../../../kit/env/env.ts'
import type { HubBus } from './hub-bus.ts'
import type { DiscoveryResult, DiscoverySettings } from './mhub-api.ts'
import type {
  AccountIdentity,
  BusinessReceipt,
  ComputerIdentity,
  Connection,
  ConnectionMode,
  HubConfig,
  InboxItem,
  LogEntry,
  PairBinding,
  PairCandidate,
  PairedComputer,
  PairOperation,
  Payload,
  QueueItem,
  ReceiptRow,
  RecordContext,
  StorageWitness,
  SubmissionBinding,
  SubmitMeta,
  SubmitResult,
  TrustedOwner,
  WitnessSource,
} from './records.ts'

/**
 * What the hub's services offer one another. Each service is created with the few others that it names:
 * `createFlush(env, hub: Pick<HubServices, 'outbox' | 'receipts'>)`. It reads them when it works, not when
 * it is created, so the order of creation does not matter. Only `create-hub.ts` knows them all.
 */
export interface HubServices {
  bus: HubBus
  surroundings: Surroundings
  epochs: Epochs
  scope: OwnerScope
  bridge: ShellBridge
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

/** Where the page runs; asked afresh on each call. */
export interface Surroundings {
  /** The app, its account bridge or its own address scheme is there: a teacher account is needed. */
  insideApp(): boolean
  /** The app reports a native platform: its plugins can be used. */
  isNative(): boolean
}

/** The counters and marks by which a late step notices that its teacher or computer is gone. */
export interface Epochs {
  /** The account was confirmed during this page's life and not hidden or dropped since. Always true in a plain browser. */
  verified: boolean
  accountGeneration: number
  pairGeneration: number
  storageGeneration: number
  /** A pairing is being made. */
  connecting: boolean
  snapshot(): PairOperation
  /** Whether the snapshot still holds; never throws. */
  holds(operation: PairOperation | undefined): boolean
  /** Throws the pair-changed error unless the snapshot holds. */
  require(operation: PairOperation): void
  /** The same after a wait: while the page is hidden for a return check it waits on, and does not judge. */
  confirm(operation: PairOperation): Promise<void>
}

/** The owner scope: the text that binds stored work to one teacher and school. */
export interface OwnerScope {
  /** The scope of the session's account record, verified or not; empty without one. */
  stored(): string
  /** The verified scope, or the owner-scope refusal. */
  required(): string
  ownedKey(key: string): string
  /** The role is parent or locked: rosters are hidden and teacher work is refused. */
  restrictedRole(): boolean
  formScope(): string
}

/** Requests to the app through its account bridge, beside whoever else uses the bridge's one handler. */
export interface ShellBridge {
  available(): boolean
  /** Opens a slot: replies with its id reach the receiver until it is closed. */
  open(receiver: (reply: Readonly<Record<string, unknown>>) => void): BridgeSlot
}

export interface BridgeSlot {
  readonly id: number
  /** Sends {id, method, params}; throws when the bridge refuses. */
  post(method: string, params?: Payload): void
  close(): void
}

export interface AccountGate {
  /** The whole gate: account, then the pairing's storage binding. */
  verifyNativeAccount(force?: boolean | 'navigation'): Promise<void>
  /** The account alone. */
  verifyIdentity(force?: boolean | 'navigation'): Promise<void>
  setAccountScope(account: AccountIdentity | null): void
  returnPending(): boolean
  /** Resolves when no return check runs: at once on a page that is not masked. */
  settled(): Promise<void>
}

export interface PairRecord {
  /** The pairing that this page may use, or null; never throws. */
  computer(): PairedComputer | null
  /** The raw text under the owned pairing key, or null. */
  rawText(): string | null
  token(): string
  navigationToken(given?: string): string
  bindingOf(computer: PairCandidate | null, scope: string): PairBinding | null
  verifyOwner(reply: unknown, scope: string): void
}

export interface Digests {
  /** SHA-256 as 64 lower-case hex digits. */
  bytes(bytes: Uint8Array<ArrayBuffer>): Promise<string>
  /** The same of the text's UTF-8 bytes. */
  text(text: string): Promise<string>
}

export interface DeviceProofs {
  /** 32 fresh random bytes as text. */
  nonce(): string
  canVerify(): boolean
  /** Throws unless the signature is the identity's own over this message. */
  verifySignature(identity: ComputerIdentity, signature: unknown, message: string): Promise<void>
  /** HMAC-SHA256 of the message as hex, keyed with the text's own characters. */
  hmac(key: string, message: string): Promise<string>
}

export interface HubRequest {
  method?: 'GET' | 'POST'
  headers?: Record<string, string>
  body?: string
  /** Called when nothing stands between the request and the network any more; what it throws stops the request. */
  onLeaving?: () => void
}

/** One request to a computer through the app's client. */
export interface ComputerCall {
  computer: PairCandidate
  path: string
  options: HubRequest
  headers: Record<string, string>
  /** Fails when account or pairing are no longer those that the request began with. */
  stillTheSame(): Promise<void>
}

/** The bare requests, without a look at who may ask. */
export interface Requests {
  throughApp(call: ComputerCall): Promise<unknown>
  /** Asks whoever served the page. */
  ownOrigin(path: string, options: HubRequest): Promise<unknown>
}

export interface HubTransport {
  /** Asks this computer through the app's HTTP client. */
  computerRequest(computer: PairCandidate, path: string, options?: HubRequest): Promise<unknown>
  /** Asks the paired computer, or in a plain browser the page's own origin. */
  fetchJSON(path: string, options?: HubRequest, networkChecked?: boolean): Promise<unknown>
  authHeaders(headers?: Record<string, string>): Record<string, string>
  networkPairCurrent(): boolean
  /** Notes, or forgets, under which snapshot the computer was last proven on the network. */
  setNetworkPair(operation: PairOperation | undefined): void
  ensureNetworkPairVerified(): Promise<void>
}

export interface ComputerTrust {
  trustedOwner(
    computer: PairCandidate | null,
    scope: string,
    allowLegacyBrowser?: boolean,
  ): Promise<TrustedOwner>
  /** Proves that the computer holds the key of the identity it named, and notes that identity on `computer`. */
  verifyPairIdentity(computer: PairCandidate, preflight: TrustedOwner, scope: string): Promise<void>
}

export interface HelloProbe {
  /** Whether the computer at this origin holds the key, asked without the token; never fails. */
  probe(origin: string, identity: ComputerIdentity, timeoutMs: number, pairToken?: string): Promise<boolean>
}

export interface StorageBindingReply {
  binding: StorageWitness | null
  ownerScope: string
  accountRevision: number
  selectionRevision: number
  selectedTokenDigest: string | null
}

/** Carries the app's account revision through the requests of one operation: it must not change on the way. */
export interface AccountRevision {
  accountRevision?: number
}

export interface WitnessProposal {
  version: 1
  computerIdentity: ComputerIdentity
  logicalDestination: string
  finalConfigTokenDigest?: string
  source: WitnessSource
}

/** Run after every wait: throws when what an operation began with is gone. */
export type Check = () => void | Promise<void>

export interface StorageWitnesses {
  read(
    selection: { tokenDigest: string } | { computerIdentity: ComputerIdentity },
    scope: string,
    check: Check,
    revision: AccountRevision,
  ): Promise<StorageBindingReply>
  install(witness: StorageWitness, scope: string, computer: PairCandidate): void
  /** The loaded witness when it counts for this computer's token. */
  loaded(computer: PairCandidate): StorageWitness | null
  ensureReady(): Promise<void>
  /** Throws unless data of the current pairing may be touched. */
  requireReady(): void
  ready(): boolean
}

export interface ConnectionState {
  now(): Connection
  set(mode: ConnectionMode): void
  /** Puts the state to "本机模式" without painting or telling anybody. */
  reset(): void
  destinationOf(computer: { origin: string; token: string }): string
  /** The destination key that records are filed under now. */
  destination(): string
  queuedText(subject: string, reply?: SubmitResult | null): string
}

export interface StatePill {
  /** Without a style the pill keeps the one it has; the empty style clears it. */
  show(text: string, style?: 'ok' | 'warn' | 'bad' | ''): void
}

export interface LiveConfig {
  /** Asks the computer, for the teacher and pairing that the operation began with. */
  readConfig(operation: PairOperation): Promise<HubConfig>
}

export interface ConfigReader {
  getConfig(force?: boolean, accountChecked?: boolean): Promise<HubConfig>
  getConfigFast(): Promise<HubConfig>
  cached(): HubConfig | null
  /** The page works from the phone's own roster inside the app. */
  localOnly: boolean
  /** The home page's first configuration, without any request. */
  homeInitial(): HubConfig
  isLoopback(): boolean
  /** Whether the session's copy was read live for this teacher and computer. */
  readThisSession(): boolean
  persistOffline(config: HubConfig, scope: string, computer: PairCandidate): void
  /** Writes the session's copy with what it was read for. */
  keepForSession(config: HubConfig, scope: string, computer: PairCandidate | null): void
}

/** Called right before a write: throws when the lock was lost meanwhile. */
export type LockGuard = () => void

export interface QueueLocks {
  /** Runs the work under the queue write lock. Strict: never without it. */
  write<T>(work: (guard: LockGuard) => T | Promise<T>, strict?: boolean): Promise<T>
  /** Runs the work unless another page is flushing; then resolves to undefined. */
  flush<T>(work: (guard: LockGuard) => Promise<T>): Promise<T | undefined>
}

export interface OutboxStore {
  newId(): string
  /** The account's records, oldest first. The list is shared: whoever wants another one copies it. */
  read(): readonly QueueItem[]
  /** The record stored under this number, whoever it belongs to. */
  stored(qid: string): QueueItem | undefined
  /** The account's record of this number. */
  find(qid: string): QueueItem | undefined
  /** Asks the storage itself whether something stands under this number. */
  isStored(qid: string): boolean
  /** The account's records that still await delivery. */
  waiting(): readonly QueueItem[]
  waitingCount(): number
  /**
   * Stores the record and reads it back; it then carries its place in the send order. `reuse`: it was handed
   * over before, and what is already known of it is the answer.
   */
  enqueue(
    item: QueueItem,
    reuse: boolean,
    operation?: PairOperation,
  ): Promise<QueueItem | { alreadyReceived: true; qid: string; state: BusinessReceipt['state'] }>
  /** Booked records leave the phone, each in one step with the storing of its receipt. */
  settle(
    confirmed: readonly { item: QueueItem; receipt: BusinessReceipt }[],
    operation: PairOperation,
  ): Promise<void>
  /** Replaces or deletes a record; only under the queue write lock, whose guard is handed in. */
  change(qid: string, item: QueueItem | undefined, guard: LockGuard): void
  digestOf(item: QueueItem): Promise<string>
  /** Whether the stored original is this very item, for this teacher and computer. */
  sourceCurrent(item: QueueItem, operation: PairOperation): Promise<boolean>
  /** Whether the computer's row answers this phone's own post: another phone may have used the number. */
  acknowledged(item: QueueItem, row: ReceiptRow, destination: string): boolean
  /** Notes that these records are leaving right now; throws when one has been taken back meanwhile. */
  beginPost(qids: readonly string[]): void
  /** Whether the computer may have the record without the phone knowing; `leaving`: it may be on its way. */
  posted(qid: string): 'no' | 'maybe' | 'leaving'
  legacy: LegacyQueue
  announce(kind: HubEventKind, n: number): void
}

/** The one list of earlier versions: read and trimmed, never added to. */
export interface LegacyQueue {
  text(): string | null
  read(): QueueItem[]
  write(items: readonly QueueItem[]): void
  remove(qids: readonly string[]): void
  textOf(qid: string): string | null
}

export interface StorageRoom {
  /** Writes; on a full phone drops what nobody needs any more and tries once more. The reserve stays whole. */
  write(set: () => void): void
  /** The same for what helps records to leave the phone: it may use the reserve as well. */
  writeWithReserve(set: () => void): void
}

export type HubEventKind =
  'connection' | 'queue' | 'queued' | 'sent' | 'receipt' | 'receipt-invalid' | 'retry'

export interface ReceiptStore {
  /** Reads thousands of receipts in short steps. Whoever asks for a whole list before waits for all of them at once. */
  load(): Promise<void>
  /** The same for whoever is about to list them: `all` then costs next to nothing. */
  loadAll(): Promise<void>
  version(): number
  /** The account's receipt of this number, as last heard of; `get` asks the storage itself. */
  peek(qid: string): BusinessReceipt | null
  get(qid: string): BusinessReceipt | null
  /** Something stands under this number, readable or not, whoever it belongs to. */
  isStored(qid: string): boolean
  /** All of the account's receipts, newest first: for lists that a person reads. */
  all(): BusinessReceipt[]
  /** Those not yet committed, and those that name another record or a to-do, newest first. */
  live(): readonly BusinessReceipt[]
  /** Whether the stored receipt says all that the row says. */
  repeats(row: ReceiptRow, scope: string, destination: string): boolean
  /** What the row makes of the stored receipt; nothing when it changes nothing. */
  prepare(row: ReceiptRow, scope: string, destination: string): BusinessReceipt | undefined
  write(receipt: BusinessReceipt): void
  save(row: ReceiptRow, scope: string, destination: string): void
  sourceCurrent(receipt: BusinessReceipt, destination: string): boolean
  /** Gives up the oldest committed receipts whose records have left the phone; false when there are none. */
  dropOldest(): boolean
}

export interface ReceiptRefresh {
  refresh(qids: readonly string[]): Promise<ReceiptRow[]>
  refreshKnown(): Promise<ReceiptRow[]>
  /** Whether the computer has a record under this number and has not refused it; fails when it doesn't say. */
  knownThere(qid: string): Promise<boolean>
  /** How many unreadable receipts the last background refresh skipped for the current teacher and computer. */
  invalidCount(): number
}

export interface Submission {
  submit(
    type: string,
    data: Payload,
    meta?: SubmitMeta | null,
    options?: unknown,
    localFirst?: boolean,
  ): Promise<SubmitResult>
  binding(): SubmissionBinding
  /** Posts records to the computer's inbox; the reply has `ok` true or the call fails. */
  post(items: readonly InboxItem[]): Promise<SubmitResult>
  requireEntranceSnapshotSupport(items: readonly InboxItem[], scope: string): Promise<void>
}

export interface Flush {
  /** Sends what waits and tells how many records the computer took; never fails. */
  flushQueue(): Promise<number>
  /** Whether the record may be posted by itself now, overtaking nothing. */
  mayGoNow(item: QueueItem): Promise<boolean>
}

/** Records that take something back. */
export interface ScoreChanges {
  /** The committed cancellation that names this class-test record. */
  cancelledClassscore(qid: string): BusinessReceipt | null
}

/** What of the computer's configuration records are held against. */
export interface KnownClasses {
  /** Teacher and school, as the text that records carry. */
  owner: string
  classes: readonly { id: string; name: string }[]
  peClasses: readonly { id: string; classId: string }[]
  fitnessBatches: readonly { id: string; locked: boolean }[]
  /** Read from this computer since the app was opened: good enough to send the teacher somewhere. */
  live: boolean
}

/** For whom and which computer the phone works at this moment. One serves a whole list of records. */
export interface RecordBasis {
  scope: string
  destination: string
  insideApp: boolean
  computer: ComputerIdentity | undefined
  known: KnownClasses | null
}

export interface RecordContexts {
  /** The same object as long as nothing of it has changed. Fails while the pairing's binding is not ready. */
  basis(): RecordBasis
  /** What a receipt keeps of its record; never fails. */
  ofItem(item: QueueItem): RecordContext | null
  clean(value: unknown): RecordContext | null
}

/** Marks of records that went to a computer as a transfer. */
export interface TransferMarks {
  /** Whether the record still awaits delivery, judged by its receipt. */
  pending(item: QueueItem): boolean
  /** The computer that took the record over has it, as it stands now, in its books. */
  confirmed(item: QueueItem): boolean
  crossComputerMarked(item: Pick<QueueItem, 'qid'>, scope: string, destination: string): boolean
  /** The record lies before that computer, just as it stands now, for a teacher to save it there. */
  staged(item: QueueItem, scope: string, destination: string): boolean
}

export interface ActivityLog {
  add(type: string, meta?: SubmitMeta & { qid?: string; destination?: string }): void
  /** The last six days, or the calendar week, newest first. */
  week(type?: string, options?: { calendarWeek?: boolean }): LogEntry[]
}

export interface Discovery {
  running(): boolean
  note(): string
  clearNote(): void
  readonly probeTimeoutMs: number
  state(): { running: boolean; lastAt: number; ok: boolean; note: string }
  configure(options: Partial<Record<keyof DiscoverySettings, unknown>>): DiscoverySettings
  /** Joins a search that is already running; `computer`: the one whose request failed. */
  rediscover(options?: { manual?: boolean; computer?: PairCandidate }): Promise<DiscoveryResult>
}

export interface Pairing {
  connect(address: string): Promise<HubConfig>
  resume(): Promise<HubConfig>
  /** The computer was proven at another address: the pairing goes there, and no record is touched. */
  moveTo(saved: PairedComputer, origin: string, operation: PairOperation): Promise<void>
}

/** Tells a page or module what became of the teacher it was opened for. */
export interface TeacherWatch {
  /** Waits while a return check runs, then tells whether the same teacher and school are still there. */
  same(): Promise<boolean>
  /** `checking` while the page is masked: wait, do not judge. */
  state(): 'same' | 'checking' | 'gone'
  stop: Stop
}

export interface TeacherWatchers {
  /** The same teacher is back: go on, and refresh what may have changed meanwhile. */
  returned?(): void
  /** Another teacher or school, or none: show nothing of the first, and stop. */
  gone?(): void
}

export type WatchTeacherContext = (watchers: TeacherWatchers) => TeacherWatch
