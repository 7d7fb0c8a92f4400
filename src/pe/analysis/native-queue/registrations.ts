/*
 * Reads the batches of a snapshot into entries with a status, and groups them so that corrections
 * can be weighed afterwards. The receipts give the first status; the data generation and the
 * task's rules may then replace it. Tasks must be resolved beforehand, since students are found
 * through them. The list and the groups share the same entry objects, so a status settled later
 * within a group changes in the list too.
 */
import { entryOf, type Fields, fieldsOf, hasExactly, isCount, isMap } from '../../../kit/plain-data.ts'
import { canonicalText } from '../../../kit/text/canonical-text.ts'
import { type BoundStudent, type BoundTask, changeOf } from './bound-task.ts'
import { demand, isText, isUuid, type NativeTaskRef, type QueueOwner, readTaskRef, taskKey } from './forms.ts'

export const STATUSES = [
  'pending',
  'received',
  'committed',
  'rejected',
  'stopped',
  'review',
  'unassigned',
  'conflict',
  'superseded',
  'invalid',
] as const

export type RegistrationStatus = (typeof STATUSES)[number]

/** One registration as the app keeps it. Its result is judged by the rules of its task. */
export interface NativeRecord {
  recordId: string
  localStudentId: string
  takenAt: number
  /** The registration that this one corrects. */
  revisionOf?: string
  /**
   * `isRecord` checks the ids and the time alone, so these three may hold anything until
   * `changeOf` has judged them.
   */
  item?: unknown
  value?: unknown
  unit?: unknown
}

export interface NativeRecordEntry {
  record: NativeRecord
  batchId: string
  task: NativeTaskRef | null
  dataGeneration: string
  analysisContextDigest: unknown
  /** What the receipts alone say. */
  transportState: RegistrationStatus
  /**
   * Starts as `transportState`; generation, rules and corrections may change it, while the other
   * stays as it was.
   */
  status: RegistrationStatus
  evidence: { accepted: boolean; rejected: unknown; stopped: unknown; business: unknown }
}

/** The registrations of one task, student and item, by their ids. */
export interface CorrectionGroup {
  student: BoundStudent
  entries: Map<string, NativeRecordEntry>
}

export interface Queue {
  owner: QueueOwner
  dataGeneration: string
  /** By task key; nothing for a task without context. */
  tasks: ReadonlyMap<string, BoundTask | undefined>
}

interface Batch
  extends Pick<NativeRecordEntry, 'batchId' | 'task' | 'dataGeneration' | 'analysisContextDigest'> {
  records: readonly unknown[]
  accepted: ReadonlySet<unknown>
  rejected: Fields
  stopped: Fields
  business: Fields
  underReview: boolean
}

/**
 * Only these statuses let a registration be scored or supersede another. `pending` is among them,
 * so a result counts before any receipt has come.
 */
export const isValid = (status: RegistrationStatus): boolean =>
  status === 'pending' || status === 'received' || status === 'committed'

/** Every registration with its status so far: corrections have not been weighed yet. */
export function readRegistrations(batches: readonly unknown[], queue: Queue) {
  const entries = new Map<string, NativeRecordEntry>()
  const groups = new Map<string, CorrectionGroup>()
  const pins = new Map<string, string>()

  // Ties an entry to its student and files it under task, student and item. An unknown student or
  // a different context digest refuses the whole snapshot, not just this record.
  function join(entry: NativeRecordEntry, task: BoundTask): void {
    const { record } = entry
    const student = task.students.get(record.localStudentId)
    demand(student && entry.analysisContextDigest === task.digest, '记录未绑定到原任务或稳定学生身份')
    // The order decides: a result that is both of another generation and impossible to score ends
    // as `invalid`, not `review`.
    if (!isOfGeneration(entry, student, queue)) entry.status = 'review'
    if (!changeOf(record, student)) entry.status = 'invalid'
    // The item is part of the key, so a correction that names another item lands in another group.
    // Its parent is not found there, which later counts as a conflict.
    const key = canonicalText([entry.task, record.localStudentId, record.item])
    const group = groups.get(key) ?? { student, entries: new Map() }
    group.entries.set(record.recordId, entry)
    groups.set(key, group)
  }

  for (const given of batches) {
    const batch = readBatch(given, pins)
    const task = batch.task && queue.tasks.get(taskKey(batch.task))
    for (const record of batch.records) {
      // Ids must be unique across all batches, because the entries of the whole snapshot are kept
      // in one map.
      demand(isRecord(record) && !entries.has(record.recordId), '记录编号重复或格式无效')
      const entry = entryFor(record, batch, queue.owner)
      entries.set(record.recordId, entry)
      // Without a bound task there are no rules to judge by and no student to join. This covers a
      // batch without a task, a task that the snapshot does not list and one without context.
      if (task) join(entry, task)
      else entry.status = 'unassigned'
    }
  }
  return { entries: [...entries.values()], groups: [...groups.values()] }
}

/** Whether the computer's data is still what it was when the result was taken. */
export function isOfGeneration(
  { dataGeneration }: NativeRecordEntry,
  student: BoundStudent,
  queue: Queue,
): boolean {
  // Batch, snapshot and task context must all agree: a batch of `g1` in a snapshot of `g2` fails
  // even if the task is of `g1`.
  return dataGeneration === queue.dataGeneration && dataGeneration === student.task.dataGeneration
}

function readBatch(given: unknown, pins: Map<string, string>): Batch {
  const {
    batchId,
    dataGeneration,
    analysisContextDigest,
    records,
    accepted,
    rejected,
    stopped,
    business,
    needsRecheck,
    reviewRequired,
    task: named,
  } = fieldsOf(given)
  demand(isUuid(batchId) && isText(dataGeneration) && Array.isArray(records) && Array.isArray(accepted))
  demand(isMap(rejected) && isMap(stopped) && isMap(business))
  demand(typeof needsRecheck === 'boolean' && typeof reviewRequired === 'boolean')
  const task = named === null ? null : readTaskRef(named)

  const pin = canonicalText([task, dataGeneration, analysisContextDigest])
  // A batch id may come more than once, but with the same task, generation and digest each time.
  // The first sets the pin, and a repeat that differs refuses the snapshot.
  demand((pins.get(batchId) ?? pin) === pin, '同编号批次出现归属冲突')
  pins.set(batchId, pin)

  // Receipts may name only records listed beside them; one stray id refuses the snapshot.
  const own = new Set(records.map((record) => fieldsOf(record)['recordId']))
  const receipted = [...accepted, ...[rejected, stopped, business].flatMap((marks) => Object.keys(marks))]
  demand(
    receipted.every((id) => own.has(id)),
    '回执包含不属于该批的记录',
  )
  const underReview = needsRecheck || reviewRequired
  return {
    batchId,
    task,
    dataGeneration,
    analysisContextDigest,
    records,
    accepted: new Set(accepted),
    rejected,
    stopped,
    business,
    underReview,
  }
}

function isRecord(record: unknown): record is NativeRecord {
  const { recordId, localStudentId, takenAt, revisionOf } = fieldsOf(record)
  return (
    isUuid(recordId) &&
    isUuid(localStudentId) &&
    isCount(takenAt) &&
    (revisionOf === undefined || isUuid(revisionOf))
  )
}

function entryFor(record: NativeRecord, batch: Batch, owner: QueueOwner): NativeRecordEntry {
  const { batchId, task, dataGeneration, analysisContextDigest } = batch
  const id = record.recordId
  // A falsy mark becomes null and so counts as no mark.
  const evidence = {
    accepted: batch.accepted.has(id),
    rejected: entryOf(batch.rejected, id) || null,
    stopped: entryOf(batch.stopped, id) || null,
    business: entryOf(batch.business, id) || null,
  }
  // Checked before any status is chosen, so a receipt that does not fit refuses the snapshot even
  // when the batch is under review.
  demand(!evidence.business || isReceipt(evidence.business, id, owner), '入账回执与原记录不一致')
  // Review of the batch outranks the single receipts: even a committed record then starts as
  // `review`.
  const transportState = batch.underReview ? 'review' : receiptState(evidence)
  return {
    record,
    batchId,
    task,
    dataGeneration,
    analysisContextDigest,
    transportState,
    status: transportState,
    evidence,
  }
}

/**
 * The receipt's target is the computer that the results go to, so it is compared with the owner's
 * `sourceDeviceId`, not with the phone's `targetDeviceId`. The operation carries the id of the
 * record itself.
 */
function isReceipt(receipt: unknown, recordId: string, owner: QueueOwner): boolean {
  return (
    hasExactly(receipt, ['operationId', 'targetDeviceId', 'status', 'revision']) &&
    receipt.operationId === recordId &&
    receipt.targetDeviceId === owner.sourceDeviceId &&
    receipt.status === 'committed' &&
    isCount(receipt.revision) &&
    receipt.revision >= 1
  )
}

function receiptState({
  stopped,
  rejected,
  business,
  accepted,
}: NativeRecordEntry['evidence']): RegistrationStatus {
  // The first mark found decides: a record both rejected and committed is `rejected`, and one both
  // committed and accepted is `committed`.
  if (stopped) return 'stopped'
  if (rejected) return 'rejected'
  if (business) return 'committed'
  return accepted ? 'received' : 'pending'
}
