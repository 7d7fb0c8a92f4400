import type {
  BusinessReceipt,
  ComputerIdentity,
  InboxItem,
  LogEntry,
  PairOperation,
  Payload,
  QueueItem,
  ReceiptRow,
  RecordContext,
  SubmissionBinding,
  SubmitMeta,
  SubmitResult,
} from '../records.ts'
import type { LegacyQueue } from './storage/legacy-queue.ts'
import type { LockGuard } from './storage/queue-locks.ts'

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
  /** The account's records that still await delivery, and the boxes that the phone carries for its computers. */
  waiting(): readonly QueueItem[]
  /** How many of them are the teacher's own. */
  waitingCount(): number
  /** Numbers of all such boxes, whichever account's. */
  boxes(): string[]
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
  /** Takes out what nobody will miss, in the middle of a write that a full phone refuses: that may hold the lock. */
  giveUp(qid: string): void
  digestOf(item: QueueItem): Promise<string>
  /** Whether the stored original is this very item, for this teacher and computer. */
  sourceCurrent(item: QueueItem, operation: PairOperation): Promise<boolean>
  /** Whether the computer's row answers this phone's own post: another phone may have used the number. */
  acknowledged(item: QueueItem, row: ReceiptRow, destination: string): boolean
  /** Notes that these records are leaving right now; throws when one has been taken back meanwhile. */
  beginPost(qids: readonly string[]): void
  /** The computer has answered that it holds these records. */
  endPost(qids: readonly string[]): void
  /** Whether the computer may have the record without the phone knowing; `leaving`: it may be on its way. */
  posted(qid: string): 'no' | 'maybe' | 'leaving'
  legacy: LegacyQueue
  announce(kind: HubEventKind, n: number): void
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
  /** Removes a receipt. A record that is still here awaits delivery again. */
  withdraw(qid: string): void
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

export interface ActivityLog {
  add(type: string, meta?: SubmitMeta & { qid?: string; destination?: string }): void
  /** Drops the entry of a record that nobody has any more. */
  forget(qid: string): void
  /** The last six days, or the calendar week, newest first. */
  week(type?: string, options?: { calendarWeek?: boolean }): LogEntry[]
}
