/*
 * Sets out, in types alone, what pages can ask of the hub and what shape the answers take. Pages
 * pair and read the config first, then submit records and follow their receipts by `qid`; records
 * that need another way are staged in parts as transfers. Nothing here runs or checks data, so
 * fields typed `unknown` have to be narrowed by whoever reads them. Several answers report failure
 * as a value, not as an exception.
 */
import type {
  AccountIdentity,
  BusinessReceipt,
  ComputerIdentity,
  Connection,
  HubConfig,
  LocalRosterEntry,
  LogEntry,
  MessageType,
  OwnerIds,
  PairOperation,
  Payload,
  QueueSummaryRow,
  ReceiptRecordRow,
  ReceiptRow,
  ReceiptState,
  StagingTarget,
  SubmissionBinding,
  SubmitMeta,
  SubmitResult,
} from './records.ts'

export interface StablePair {
  computerIdentity: ComputerIdentity
  /**
   * `stablePair` digests the current token, while `storagePair` takes the digest kept in the
   * storage binding. Two of these may therefore name the same computer and still differ here.
   */
  tokenDigest: string
}

/**
 * Check `ok` before reading anything else. `reason` is a plain string, so the compiler does not
 * notice a misspelt one; `noteOf` gives `storage-source` and `queue-recovery` words of their own.
 */
export type DiscoveryResult =
  { ok: true; origin: string; recovered: number } | { ok: false; reason: string; message: string }

export interface DiscoverySettings {
  concurrency: number
  probeTimeoutMs: number
  budgetMs: number
  cooldownMs: number
}

export interface ScoresQuery {
  domain: 'fitness' | 'final' | 'entrance'
  classId: string
  batchId?: string
  project?: string
  /**
   * `nextCursor` in the reply is `unknown`, so it must be shown to be a string before it can serve
   * as `cursor` for the next page.
   */
  cursor?: string
  revision?: string
  limit?: number
}

export interface ScoresPage {
  ok: true
  rows: unknown[]
  revision?: string
  total?: number
  nextCursor?: unknown
  omitted?: number
  mirrorAt?: string
  /**
   * Lets further fields through as `unknown`. It also means that a misspelt field name compiles.
   */
  [more: string]: unknown
}

export interface ClassscoreChange {
  target_qid?: string
  student_uid?: string
  student_name?: string
  /**
   * Zero is a possible value, so test for `undefined` and not for falsiness.
   */
  base_raw?: number
  base_revision?: number
  reason?: string
  className?: string
  classId?: string
  peClassId?: string
  date?: string
  projectName?: string
  unit?: string
}

export interface StudentMark {
  student_uid?: string
  name?: string
  class_text?: string
}

/** A record as a transfer carries it. */
export interface TransferSource {
  qid: string
  type: string
  data: Payload
  at: string
  originalDestination?: string
  recoveryMode?: 'manual-original-computer'
  originalComputerIdentity?: ComputerIdentity
}

export interface StagedTransfer {
  ok: true
  transferId: string
  /**
   * Success means staged and no more. The two literal types keep a caller from taking this answer
   * for a committed record.
   */
  stagedOnly: true
  businessCommitted: false
}

/** One piece of a transfer. Whatever else it carries goes to the computer unchanged. */
export interface TransferPart {
  transferId: string
  revision: string
  owner: OwnerIds
}

export interface IdentityFingerprint {
  state: 'fingerprint' | 'no-proof' | 'no-pair' | 'invalid' | 'unverifiable'
  /**
   * Not tied to `state` by the type, so even under `fingerprint` the compiler treats it as
   * possibly missing.
   */
  fingerprint?: string
}

export interface LegacyPreview extends OwnerIds {
  /**
   * `claimLegacy` asks for a revision together with the item's id, so keep this one with the items
   * it came with.
   */
  revision: number
  items: {
    id: string
    kind: 'roster' | 'queue' | 'draft'
    title: string
    count: number
    className: string
    reason: string
    sample: string[]
  }[]
}

export interface SheetAction {
  k: string
  label: string
  hint?: string
  tone?: string
}

/** The phone's only road to the teacher's computer, and the one place that knows who the teacher is. */
export interface MHub {
  accountGeneration(): number
  accountReturnPending(): boolean
  setAccountScope(account: AccountIdentity | null): void
  verifyNativeAccount(force?: boolean | 'navigation'): Promise<void>
  token(): string
  navigationToken(given?: string): string
  verifiedOwner(): OwnerIds
  ownedKey(key: string): string
  formScope(): string
  localDate(value?: number | string | Date | null): string
  displayName(name: unknown): string
  escape(value: unknown): string
  localRoster(): LocalRosterEntry[]
  saveLocalRoster(rows: readonly LocalRosterEntry[]): void

  parseComputerAddress(text: string): { origin: string; token: string }
  computerAddress(): string
  /**
   * Take the snapshot before a wait and hand it to `pairOperationCurrent` afterwards; a false
   * answer means that the result belongs to an earlier pairing or account.
   */
  pairOperationSnapshot(): PairOperation
  pairOperationCurrent(operation: PairOperation | undefined): boolean
  storagePairBinding(): Promise<StablePair | null>
  stablePairBinding(): Promise<StablePair | null>
  hasStorageAlias(): boolean
  connectComputer(address: string): Promise<HubConfig>
  resumeSavedComputer(): Promise<HubConfig>
  /**
   * A search that throws is turned into `ok: false` with the reason `not-found`, so look at the
   * result and do not rely on a rejection.
   */
  rediscoverComputer(options?: { manual?: boolean }): Promise<DiscoveryResult>
  discoveryState(): { running: boolean; lastAt: number; ok: boolean; note: string }
  /**
   * Values come in as `unknown` and may be partial; the settings returned are complete and typed.
   */
  configureDiscovery(options: Partial<Record<keyof DiscoverySettings, unknown>>): DiscoverySettings

  isLoopback(): boolean
  getConfig(force?: boolean, accountChecked?: boolean): Promise<HubConfig>
  getConfigFast(): Promise<HubConfig>
  getScores(query: ScoresQuery): Promise<ScoresPage>
  cachedConfig(): HubConfig | null
  homeInitialConfig(): HubConfig
  connection(): Connection
  draftScope(): string
  queuedText(subject: string, reply?: SubmitResult | null): string

  /**
   * A resolved promise does not mean committed. The state may be `hub_received`, with the record
   * still in the outbox until its receipt says `committed`.
   */
  submit(
    type: MessageType,
    data: Payload,
    meta?: SubmitMeta | null,
    options?: unknown,
    localFirst?: boolean,
  ): Promise<SubmitResult>
  queueScore(type: string, data: Payload, meta?: SubmitMeta | null): Promise<SubmitResult>
  submissionBinding(): SubmissionBinding
  withSubmissionDraftLock<T>(work: () => T | Promise<T>): Promise<T>
  queueCount(): number
  flushQueue(): Promise<number>
  receipt(qid: string): BusinessReceipt | null
  refreshReceipts(qids: readonly string[]): Promise<ReceiptRow[]>
  receiptSummary(): BusinessReceipt[]
  receiptRecordSummary(): readonly ReceiptRecordRow[]
  queueSummary(): QueueSummaryRow[]
  todoCompletionStatus(
    id: unknown,
    version: unknown,
  ): { qid: string; state: 'committed' | 'pending' | 'failed'; reason?: string } | null
  findFinalConfigSubmission(
    sourceBatchId: string,
  ): { qid: string; state: ReceiptState | 'local_pending' } | null
  /**
   * `qid` may be null, but the batch and the pairing must be named in any case.
   */
  refreshFinalConfigReceipt(
    qid: string | null,
    sourceBatchId: string,
    binding: StablePair,
  ): Promise<BusinessReceipt | null>

  retryFailedClassscore(qid: string): Promise<SubmitResult>
  cancelFailedClassscore(qid: string, data: Payload, options: unknown): Promise<SubmitResult>
  cancelledClassscore(qid: string): BusinessReceipt | null
  discardUnsentClassscore(qid: string): Promise<boolean>
  /**
   * May answer with a number, so comparing with `true` would miss a count such as 2; 0 and false
   * are both falsy.
   */
  discardUnsentFitness(qid: string, studentUid?: string): Promise<boolean | number>
  discardRefusedEntrance(qid: string): Promise<boolean>
  voidClassscore(qid: string, change: ClassscoreChange): Promise<SubmitResult>
  voidFitnessRecord(
    marks: readonly StudentMark[],
    context: { batchId: string; className?: string; project?: string },
  ): Promise<SubmitResult>
  voidFinalStudent(
    marks: readonly StudentMark[],
    context: { batchId: string; batchName?: string },
  ): Promise<SubmitResult>
  /**
   * Here all three fields are present, unlike in the marks that the void methods accept.
   */
  submittedFitnessStudents(batchId: string): Required<StudentMark>[]

  stageLocalTransferParts(
    parts: readonly TransferPart[],
    onProgress?: (done: number, total: number) => void,
    sources?: readonly TransferSource[],
    confirmedTarget?: StagingTarget,
  ): Promise<StagedTransfer>
  localTransferEntries(): TransferSource[]
  /**
   * Unlike the other staging calls, the answer carries neither `stagedOnly` nor
   * `businessCommitted`, so it cannot stand in for a `StagedTransfer`.
   */
  stageFinalBatchParts(
    parts: readonly TransferPart[],
    onProgress?: (done: number, total: number) => void,
  ): Promise<{ ok: true; transferId: string }>
  /** Posts one part of a staged batch again; the answer tells what has become of the batch. */
  askFinalBatch(part: TransferPart): Promise<unknown>
  crossComputerEntries(): TransferSource[]
  crossComputerSentCount(): number
  crossComputerSent(qid: string): boolean
  stageCrossComputerTransfer(
    parts: readonly TransferPart[],
    sources: readonly TransferSource[],
    confirmed: boolean,
  ): Promise<StagedTransfer>
  pointsRecoveryEntries(): TransferSource[]
  rollcallRecoveryEntries(): TransferSource[]
  scoreRecoveryEntries(): TransferSource[]
  stagePointsRecovery(
    parts: readonly TransferPart[],
    sources: readonly TransferSource[],
    confirmed: boolean,
  ): Promise<StagedTransfer>
  stageRollcallRecovery(
    parts: readonly TransferPart[],
    sources: readonly TransferSource[],
    confirmed: boolean,
  ): Promise<StagedTransfer>
  stageScoreRecovery(
    parts: readonly TransferPart[],
    sources: readonly TransferSource[],
    confirmed: boolean,
  ): Promise<StagedTransfer>
  /**
   * Compare an entry with `paired` only when both have a fingerprint: two missing ones are both
   * `undefined` and would look equal.
   */
  scoreRecoveryIdentitySummary(): Promise<{
    entries: ({ qid: string } & IdentityFingerprint)[]
    paired: IdentityFingerprint
  }>
  /** `whileFree`: the page asks by itself, only for what is still open, and stops once this is false. */
  refreshLocalTransferReceipts(options: {
    teacherConfirmed?: boolean
    whileFree?: () => boolean
  }): Promise<ReceiptRow[]>
  legacyPreview(): Promise<LegacyPreview>
  claimLegacy(
    id: string,
    revision: number,
    confirmedAccountId: string,
    confirmedWorkspaceId: string,
  ): Promise<{ ok: true; kind: 'roster' | 'queue' | 'draft' }>

  startAuto(): void
  probeOfflineConnection(now?: number): Promise<boolean>
  /**
   * May return `undefined` instead of a promise: `await` copes with that, a bare `.then` does not.
   */
  syncTick(): Promise<unknown> | undefined
  shell(active: string, title: string, bodyHtml: string): string
  mountChrome(options?: { autoSend?: boolean }): void
  showState(text: string, stateClass?: string): void
  /**
   * Returns the handler and does not handle anything yet; pass the result to `catch`, not the
   * method itself.
   */
  handleAuthError(element?: Element | null): (error: unknown) => void
  press(element: Element, action: (element: Element) => void, ms?: number): { cancel(): void }
  snack(text: string, options?: { label?: string; onClick?: () => void; ms?: number }): void
  /**
   * Can resolve to `undefined`, so a caller needs a branch for no choice.
   */
  sheet(title: string, actions: readonly SheetAction[]): Promise<string | undefined>
  empty(kind: string, title: string, hint?: string): string
  log(type: string, meta?: SubmitMeta & { qid?: string; destination?: string }): void
  weekLog(type?: string, options?: { calendarWeek?: boolean }): LogEntry[]
}
