import type { Fields } from '../../../kit/plain-data.ts'

/** The forms in which records, receipts and pairings are stored and sent. Member order is part of them. */

export interface ComputerIdentity {
  version: 1
  algorithm: 'ECDSA-P256-SHA256-DER'
  deviceId: string
  publicKeySpki: string
}

export interface OwnerIds {
  accountId: string
  workspaceId: string
}

export type { AccountIdentity } from '../../../kit/account/snapshot.ts'

/** A computer that is being admitted, before its pairing is saved. */
export interface PairCandidate {
  origin: string
  token: string
  computerIdentity?: ComputerIdentity
}

/** The pairing that this page sees: the saved record, completed by the protected storage witness. */
export interface PairedComputer extends PairCandidate {
  storageBinding?: {
    version: 1
    ownerScope: string
    computerIdentity: ComputerIdentity
    destination: string
    witnessId: string
    revision: number
    finalConfigTokenDigest?: string
  }
}

/** Ties a cache to one pairing. `origin` is empty for a computer with a valid identity: it may move. */
export interface PairBinding {
  owner: string
  token: string
  computerIdentity: ComputerIdentity | null
  origin: string
}

/** What an asynchronous step notes before it waits, and compares when it returns. */
export interface PairOperation {
  scope: string
  accountGeneration: number
  pairGeneration: number
  storageGeneration: number
  pair: string | null
  connecting: boolean
}

/** What pages can send. The stand-in computer and the record index have a row for each. */
export type MessageType =
  | 'fitness'
  | 'entrance'
  | 'final'
  | 'final_config'
  | 'roster'
  | 'avatar'
  | 'rollcall'
  | 'leave_close'
  | 'queueview'
  | 'classscore'
  | 'class_tools'
  | 'listen'
  | 'snap'
  | 'class_note'
  | 'todo'
  | 'todo_complete'
  | 'points'
  | 'team_attend'
  | 'team_record'
  | 'meet_score'
  | 'perf_result'
  | 'santiao_result'
  | 'syncsnap'

/** A record's payload, as the sending page built it. */
export type Payload = Fields

/** One record in the outbox, stored under its own key. */
export interface QueueItem {
  qid: string
  type: string
  data: Payload
  at: string
  destination: string
  ownerScope: string
  computerIdentity?: ComputerIdentity
  requestDigest?: string
  queueOrder?: number
  legacySource?: unknown
}

export type InboxItem = Pick<QueueItem, 'qid' | 'type' | 'data'>

export type ReceiptState = 'hub_received' | 'failed' | 'committed'

/** The computer's word on one record. */
export interface ReceiptRow {
  qid: string
  type: string
  state: ReceiptState
  readback?: boolean
  businessId?: string
  reason?: string
  requestDigest?: string
  [more: string]: unknown
}

/** Names the class, batch and projects of a record, so that a list can lead back to its page. */
export interface RecordContext {
  version: 1
  sourceOwner: string
  classId: string
  className: string
  peClassId: string
  batchId: string
  projects: string[]
  projectLabel: string
  businessDate: string
  originalQid: string
}

/** The phone's copy of the computer's word, with what it was given for. */
export interface BusinessReceipt extends ReceiptRow {
  awaitingLocalAck?: true
  ownerScope: string
  destination: string
  updatedAt: string
  recordContext?: RecordContext
  computerIdentity?: ComputerIdentity
  classscoreCancellation?: Payload
  todoCompletion?: { id: unknown; version: unknown }
  localTransfer?: true
  sourceFingerprint?: string
  reviewedDestination?: string
}

export interface SubmissionBinding {
  formScope: string
  destination: string
  computerIdentity: ComputerIdentity | null
}

/** Sends a record again under the number and time it got the first time. */
export interface ResubmitOptions {
  qid: string
  at: string
  binding: SubmissionBinding
}

/** What the activity log shows of a record. */
export interface SubmitMeta {
  cls?: string
  n?: number
  label?: string
  day?: string
}

export interface SubmitResult {
  ok?: boolean
  /** The record is safe on the phone and will be sent later. */
  queued?: true
  qid?: string
  state?: ReceiptState | 'local_pending'
  destination?: string
  alreadyReceived?: boolean
  auth?: true
  computerAccountRequired?: true
  [more: string]: unknown
}

export type ConnectionMode =
  'connecting' | 'connected' | 'cached' | 'local' | 'auth' | 'computer-account' | 'offline'

export interface Connection {
  mode: ConnectionMode
  label: string
}

/** A roster row as the computer sends it; a student is known by `student_uid`, never by name alone. */
export interface StudentRow {
  student_uid: string
  id?: string | number
  name: string
  classId?: string
  className?: string
  student_number?: string | number
  gender?: string | number
  grade?: string | number
  [more: string]: unknown
}

export interface ClassRow {
  id?: string
  class_id?: string
  name?: string
  className?: string
  [more: string]: unknown
}

export interface PeClassRow {
  peClassId: string
  rosterClassId?: string
  name?: string
  [more: string]: unknown
}

/**
 * The computer's configuration. The hub vouches for `ok` and `owner` alone; whoever uses another member
 * reads it through the function of the module that knows its form.
 */
export interface HubConfig {
  ok: true
  owner?: OwnerIds
  mirrorAt?: string | null
  students?: StudentRow[]
  classes?: ClassRow[]
  peClasses?: PeClassRow[]
  /** Set when no computer data is shown: the roster is the phone's own. */
  __local?: true
  [more: string]: unknown
}

/** A row of the phone's own roster. */
export interface LocalRosterEntry {
  uid: string
  name: string
  number?: string
  className?: string
  gender?: string
  grade?: string
}

export interface LogEntry {
  at: string
  type: string
  cls: string
  n: number
  label: string
  qid: string
  destination: string
  day: string
}

export type RecordTarget = 'local' | 'current' | 'other'
export type RecordState = 'local' | 'queued' | 'received' | 'committed' | 'needs'

export interface NavigationVerdict {
  navigationReady: boolean
  batchReady: boolean
  navigationNote: string
}

/** What may be shown of a queued record. */
export interface ItemDetails {
  target: RecordTarget
  contextAvailable: boolean
  classId: string
  className: string
  batchId: string
  projects: string[]
  projectLabel?: string
  studentCount: number
}

export interface QueueSummaryRow extends NavigationVerdict, ItemDetails {
  type: string
  at: string
  status: string
  qid: string
  state: RecordState
  retryMode: 'queue' | 'classscore' | ''
  pendingSend: boolean
  /** Made for another computer, it can go to the present one as a transfer. */
  transferable?: true
  peClassId?: string
  businessDate?: string
  originalQid?: string
}

export interface ReceiptRecordRow extends NavigationVerdict {
  qid: string
  type: string
  at: string
  state: 'committed' | 'received' | 'needs'
  target: RecordTarget
  contextAvailable: boolean
  status: string
  retryMode: ''
  classId?: string
  className?: string
  peClassId?: string
  batchId?: string
  projects?: string[]
  projectLabel?: string
  businessDate?: string
  originalQid?: string
}

/** The app's protected record of which earlier work belongs to a pairing. */
export interface StorageWitness {
  version: 1
  purpose: 'hub-storage-binding-v1'
  ownerScope: string
  computerIdentity: ComputerIdentity
  witnessId: string
  revision: number
  admittedAt: number
  logicalDestination: string
  finalConfigTokenDigest?: string
  source: WitnessSource
}

export interface WitnessSource {
  kind: 'paired-live' | 'legacy-queue' | 'legacy-points'
  reference?: string
  sourceDigest?: string
}

/** What the trusted-owner question brought; `legacy` only for old computers in a plain browser. */
export interface TrustedOwner {
  ticket: string
  capabilities: Fields
  owner?: OwnerIds
  computerIdentity?: ComputerIdentity
  legacy?: true
}

/** The computer that a transfer goes to, fixed when the teacher confirms it. */
export interface StagingTarget {
  scope: string
  destination: string
  computer: PairedComputer | null
  computerIdentity: string
  crossComputer?: true
}
