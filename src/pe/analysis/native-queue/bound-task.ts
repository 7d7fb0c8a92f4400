/*
 * Keeps, for each student of a task, the feed record being filled and the scored items that
 * calculations start from. The task is bound first; then each accepted result is entered and its
 * window widened, and totals are calculated once all results are in. The batch and the student map
 * hold the same record objects, so what is entered through a student shows up in the batch.
 */
import { canonicalText } from '../../../kit/text/canonical-text.ts'
import { type ItemKey, keysOf, SYNC_CHANGE_ITEMS, UNITS } from '../../fitness/items.ts'
import { calculateBoundFitness } from '../../fitness/rules/bound-calculator.ts'
import type { BoundFitnessInput } from '../../fitness/rules/bound-input.ts'
import type { FeedFitnessBatch, FeedFitnessRecord } from '../feed/feed.ts'
import type { NativeTaskRef } from './forms.ts'
import { boundExpected, type ContextStudent, type ResolvedNativeTask } from './task-context.ts'

type Change = NonNullable<BoundFitnessInput['change']>

/** A student of a task, and their record in the feed as it fills. */
export interface BoundStudent {
  task: ResolvedNativeTask
  row: ContextStudent
  record: FeedFitnessRecord
  scored: BoundFitnessInput['items']
}

export interface BoundTask {
  digest: string
  batch: FeedFitnessBatch
  /** By `localStudentId`. */
  students: ReadonlyMap<string, BoundStudent>
}

/** The task's batch, with an empty record for each of its students. */
export function bindTask(reference: NativeTaskRef, task: ResolvedNativeTask): BoundTask {
  const { batchId, schoolYear, term, round, testDate } = task.target
  const students = task.students.map((row) => ({ task, row, record: emptyRecord(row), scored: {} }))
  return {
    digest: task.digest,
    batch: {
      batch_id: canonicalText([reference, batchId]),
      source_batch_id: batchId,
      school_year: schoolYear,
      term,
      round,
      test_date: testDate,
      boundRuleKey: reference.ruleRef,
      boundExpected: boundExpected(task.fixed.rule),
      records: students.map(({ record }) => record),
    },
    students: new Map(students.map((student) => [student.row.localStudentId, student])),
  }
}

/** The item, if the task's rules score it for this student. */
export function scoredItem(item: unknown, { task, row }: BoundStudent): ItemKey | undefined {
  // An item that is no key of the table gives nothing, and so does a grade without a table.
  return keysOf(task.fixed.rule.lookup.tables[row.gender][row.grade] ?? {}).find((key) => key === item)
}

/** A registered result, if the task's rules can score it. */
export function changeOf(
  result: Partial<Record<keyof Change, unknown>>,
  student: BoundStudent,
): Change | undefined {
  const { value, unit } = result
  const scored = scoredItem(result.item, student)
  const item = SYNC_CHANGE_ITEMS.find((key) => key === scored)
  const range = item && student.task.fixed.rule.physicalRanges[item]
  // Being scored by the rules is not enough: the item must also be a sync item with a physical
  // range, in its own unit.
  if (!item || !range || unit !== UNITS[item] || typeof value !== 'number') return undefined
  const mayBeFraction = unit !== '个' && unit !== 'ms'
  // Both bounds are inclusive, and NaN fails them. With the unit 个 or ms, 12.5 is refused even
  // within the range.
  const sound = value >= range[0] && value <= range[1] && (mayBeFraction || Number.isInteger(value))
  return sound ? { item, value, unit: UNITS[item] } : undefined
}

/**
 * Stores the outcome twice: `scored` feeds later calculations, `record.items` is what the feed
 * shows. If the calculation gives no item, nothing is stored, not even the record id.
 */
export function enterResult(student: BoundStudent, recordId: string, change: Change): void {
  const { item } = calculate(student, change)
  if (!item) return
  const { raw, score, grade } = item
  student.scored[change.item] = { raw, score }
  student.record.items[change.item] = { raw, score, grade }
  student.record.native_record_ids?.push(recordId)
}

/** The window orders two tests of one day. It is hidden from copies and texts: no file may claim one. */
export function widenWindow({ record }: BoundStudent, takenAt: number, sourceDeviceId: string): void {
  // Without a window the given time is both ends: 500 gives 500 to 500, and a following 300 gives
  // 300 to 500.
  const { start = takenAt, end = takenAt } = record._comparison_window ?? {}
  const value = { start: Math.min(start, takenAt), end: Math.max(end, takenAt), sourceDeviceId }
  // Not enumerable, so spreading and JSON leave it out. It must be configurable, because a later
  // call defines it again with a new value.
  Object.defineProperty(record, '_comparison_window', { value, configurable: true })
}

export function enterTotals(student: BoundStudent): void {
  const { totals } = calculate(student)
  // The national totals stand in when the rules give no single ones.
  const single = totals.single ?? totals.national
  student.record.total = JSON.parse(JSON.stringify({ ...totals, single }))
}

function calculate({ task, row, scored }: BoundStudent, change?: Change) {
  const { gender, grade } = row
  return calculateBoundFitness(task.fixed, {
    gender,
    grade,
    state: 'active',
    items: scored,
    ...(change && { change }),
  })
}

function emptyRecord({
  student_uid,
  recordPk,
  name,
  class_text,
  grade,
  gender,
}: ContextStudent): FeedFitnessRecord {
  return {
    student_uid,
    record_pk: recordPk,
    name,
    class_text,
    grade,
    gender,
    flags: [],
    items: {},
    total: {},
    native_record_ids: [],
  }
}
