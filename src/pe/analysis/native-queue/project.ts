/*
 * Turns a snapshot of registrations into an analysis feed. The input is copied and checked against
 * the lease, tasks are resolved and bound, and registrations are read into groups; each group then
 * gives a result to enter or is marked as unscored. Totals come last, because they need all
 * results of a student. A failed demand or an ended lease rejects the whole projection.
 */
import type { Clock } from '../../../kit/env/env.ts'
import { fieldsOf, hasExactly, isCount, isSet } from '../../../kit/plain-data.ts'
import { pause } from '../../../kit/time/pause.ts'
import { emptyFeed } from '../feed/empty-feed.ts'
import type { AnalysisFeed } from '../feed/feed.ts'
import type { IdentityLease } from '../lease.ts'
import {
  type BoundTask,
  bindTask,
  changeOf,
  enterResult,
  enterTotals,
  scoredItem,
  widenWindow,
} from './bound-task.ts'
import { chooseCorrection } from './corrections.ts'
import { demand, isText, isUuid, type QueueOwner, readTaskRef, taskKey } from './forms.ts'
import {
  type CorrectionGroup,
  isOfGeneration,
  isValid,
  type NativeRecordEntry,
  type Queue,
  type RegistrationStatus,
  readRegistrations,
  STATUSES,
} from './registrations.ts'
import { contextFor } from './task-context.ts'

export type NativeQueueSummary = Record<
  RegistrationStatus | 'totalRecords' | 'validRecords' | 'archivedTaskCount',
  number
>

export interface QueueProjection {
  feed: AnalysisFeed & {
    nativeQueue: {
      owner: QueueOwner
      dataGeneration: string
      records: NativeRecordEntry[]
      summary: NativeQueueSummary
    }
  }
  summary: NativeQueueSummary
}

type Lease = Pick<IdentityLease, 'check' | 'accountId' | 'workspaceId'>

const SNAPSHOT_FIELDS = [
  'format',
  'version',
  'owner',
  'dataGeneration',
  'tasks',
  'batches',
  'archivedTaskCount',
] as const
const RESULTS_PER_TURN = 16

/** The app's registration queue as a feed, each task scored by its own frozen rules: all of it, or nothing. */
export async function project(
  input: unknown,
  lease: Lease,
  clock: Pick<Clock, 'now' | 'after'>,
): Promise<QueueProjection> {
  // Comes before the first use, so a missing lease gives this message and not a type error.
  demand(typeof lease?.check === 'function', '请先确认教师身份')
  lease.check()
  // The JSON copy keeps later changes by the caller out of the projection, which awaits in
  // between. Input without JSON text, such as undefined, reaches the field check as null.
  const snapshot = readSnapshot(JSON.parse(JSON.stringify(input) ?? 'null'), lease)
  const { owner, dataGeneration } = snapshot
  const queue = { owner, dataGeneration, tasks: await resolveTasks(snapshot.tasks, owner, lease) }
  const { entries, groups } = readRegistrations(snapshot.batches, queue)

  let scored = 0
  for (const group of groups) {
    const head = chooseCorrection(group)
    // A registration that fails `changeOf` became `invalid` when it was read and cannot be the
    // head. A missing change therefore means that no head was chosen.
    const change = head && changeOf(head.entry.record, group.student)
    if (!change) {
      markUnscored(group, queue)
      continue
    }
    // The counter is tested before it rises, so the pause comes before results 1, 17, 33 and so
    // on; unscored groups do not count. The lease may end during the pause, hence the check after
    // it.
    if (scored++ % RESULTS_PER_TURN === 0) {
      await pause(clock, 0)
      lease.check()
    }
    enterResult(group.student, head.entry.record.recordId, change)
    // The time is that of the first measurement: a result taken at 100 and corrected at 900 counts
    // as taken at 100.
    widenWindow(group.student, head.firstTakenAt, owner.sourceDeviceId)
  }

  const feed = emptyFeed('native-queue', { label: '本机登记预览' }, clock.now())
  for (const task of queue.tasks.values()) {
    // A task without context has no batch to add; its registrations still appear in the records,
    // as `unassigned`.
    if (!task) continue
    for (const student of task.students.values()) enterTotals(student)
    feed.fitness.batches.push(task.batch)
  }
  lease.check()
  const summary = summaryOf(entries, snapshot.archivedTaskCount)
  return { feed: { ...feed, nativeQueue: { owner, dataGeneration, records: entries, summary } }, summary }
}

function readSnapshot(snapshot: unknown, lease: Lease) {
  const refusal = '本机资料的账号、学校或来源无效'
  demand(hasExactly(snapshot, SNAPSHOT_FIELDS), refusal)
  const { format, version, owner, dataGeneration, tasks, batches, archivedTaskCount } = snapshot
  demand(format === 'lanyue-native-queue' && version === 1 && isOwner(owner, lease), refusal)
  demand(
    isText(dataGeneration) && Array.isArray(tasks) && Array.isArray(batches) && isCount(archivedTaskCount),
    refusal,
  )
  return { owner, dataGeneration, tasks, batches, archivedTaskCount }
}

/**
 * Account and school must equal those of the lease, while the two device ids are checked for their
 * form alone.
 */
function isOwner(owner: unknown, lease: Lease): owner is QueueOwner {
  return (
    hasExactly(owner, ['accountId', 'workspaceId', 'sourceDeviceId', 'targetDeviceId']) &&
    owner.accountId === lease.accountId &&
    owner.workspaceId === lease.workspaceId &&
    isUuid(owner.sourceDeviceId) &&
    isUuid(owner.targetDeviceId)
  )
}

async function resolveTasks(
  rows: readonly unknown[],
  owner: QueueOwner,
  lease: Lease,
): Promise<Queue['tasks']> {
  const tasks = new Map<string, BoundTask | undefined>()
  for (const { task, manifest } of rows.map(fieldsOf)) {
    const reference = readTaskRef(task)
    // Asks `has` and not `get`, because a task without context is stored as undefined and its
    // repeat would look new.
    demand(!tasks.has(taskKey(reference)), '任务重复或存在冲突')
    const resolved = await contextFor(reference, manifest, owner, lease)
    tasks.set(taskKey(reference), resolved && bindTask(reference, resolved))
  }
  return tasks
}

/** `pending`: a result was certainly taken, and only its value needs a look. Of the rest nothing can be said. */
function markUnscored({ student, entries }: CorrectionGroup, queue: Queue): void {
  // All entries of a group name the same item, so the first can speak for them.
  const [first] = entries.values()
  const { record } = student
  const item = scoredItem(first?.record.item, student)
  if (!first || !item) {
    // There is no scored item to mark, so the doubt falls on the student's coverage as a whole.
    record._itemCoverageUnknown = true
    return
  }
  // A single `received` result outside the physical range becomes `pending`; two of them in one
  // group become `unknown`. The generation is asked again here because `invalid` has overwritten a
  // possible `review`.
  const taken =
    entries.size === 1 &&
    first.status === 'invalid' &&
    isValid(first.transportState) &&
    isSet(first.record.value) &&
    isOfGeneration(first, student, queue)
  record._itemReview = { ...record._itemReview, [item]: taken ? 'pending' : 'unknown' }
}

function summaryOf(entries: readonly NativeRecordEntry[], archivedTaskCount: number): NativeQueueSummary {
  // Goes through the list of statuses, not the entries, so a status that does not occur still gets
  // a 0.
  const counts = STATUSES.map((status) => [status, entries.filter((entry) => entry.status === status).length])
  return {
    totalRecords: entries.length,
    validRecords: entries.filter(({ status }) => isValid(status)).length,
    ...(Object.fromEntries(counts) as Record<RegistrationStatus, number>),
    archivedTaskCount,
  }
}
