/*
 * Turns the rows of a draft into the message that reports them. recordsOf groups assigned rows
 * into one record per student, built from emptyRecord and resultOf, and submissionOf wraps such
 * records with the class, batch and task. The drafts also use recordsOf to rebuild their pending
 * records whenever rows change.
 */
import { sexCode } from '../../../../fitness-task/items.ts'
import { studentUid } from '../../../recording/class/roster.ts'
import { type Batch, type BatchMeta, computerBatches, phoneBatchMeta } from '../opening/batches.ts'
import { gradeNumber } from '../opening/grades.ts'
import type { FitnessTest } from '../opening/open-test.ts'
import type { Pupil } from '../opening/pupils.ts'
import { injectTaskId } from '../opening/tasks.ts'
import type { FitnessLap, FitnessSubmissionRecord, ItemResult } from './work.ts'

export interface FitnessSubmission {
  classId: string
  batch_id: string
  batch_mode: 'daily' | 'existing'
  batch: BatchMeta
  records: FitnessSubmissionRecord[]
  task_id?: string
  task_revision?: number
  task_rule_fingerprint?: string
}

/** One record for each student of the assigned rows, by key, in the order of their first rows. */
export function recordsOf(
  test: FitnessTest,
  rows: readonly FitnessLap[],
): Map<string, FitnessSubmissionRecord> {
  const records = new Map<string, FitnessSubmissionRecord>()
  for (const row of rows.filter(({ assigned }) => assigned)) {
    // Ids that are not in the test's pupils are dropped without an error.
    for (const pupil of row.ids.flatMap((id) => test.pupils.find(({ key }) => key === id) ?? [])) {
      const record = records.get(pupil.key) ?? emptyRecord(test, pupil)
      // A later row of the same item replaces the earlier result, while the student keeps the
      // first place. Rows a=200, b=210, a=190 give a with 190, then b with 210.
      records.set(pupil.key, { ...record, items: { ...record.items, [row.project]: resultOf(row) } })
    }
  }
  return records
}

export function submissionOf(
  test: FitnessTest,
  batch: Batch,
  records: Iterable<FitnessSubmissionRecord>,
): FitnessSubmission {
  const contract = test.task?.__contract
  // A new batch counts as daily only without a contract and while the computer does not list its
  // id.
  const isDaily = batch.isNew && !contract && !computerBatches(test.config).some(({ id }) => id === batch.id)
  const submission: FitnessSubmission = {
    classId: test.roster.classId,
    batch_id: batch.id,
    batch_mode: isDaily ? 'daily' : 'existing',
    batch: batchMeta(test, batch),
    records: [...records],
  }
  const underTask = injectTaskId(submission, test.task?.task_id)
  if (!contract) return underTask
  return { ...underTask, task_revision: contract.revision, task_rule_fingerprint: contract.ruleFingerprint }
}

export const businessIdOf = ({ id }: Batch): string => `fitness:${id}`

function emptyRecord({ roster, task, grade }: FitnessTest, pupil: Pupil): FitnessSubmissionRecord {
  // Without a contract, a gender in any other form is sent as 0 and does not go through sexCode.
  const inWords = pupil.gender === '男' || pupil.gender === '女'
  return {
    student_uid: studentUid(pupil),
    name: pupil.row.name,
    class_text: pupil.className || roster.className,
    classId: roster.classId,
    gender: task?.__contract || inWords ? sexCode(pupil.gender) : 0,
    grade: grade ?? gradeNumber(pupil.grade) ?? pupil.grade ?? '',
    items: {},
  }
}

function resultOf({ raw, needsReview, expectedRaw, ids }: FitnessLap): ItemResult {
  const result = { raw, mobile_needs_review: needsReview }
  // An expected value belongs to one student, so a row shared by several is sent without it.
  return expectedRaw !== undefined && ids.length === 1 ? { ...result, expected_raw: expectedRaw } : result
}

function batchMeta({ task }: FitnessTest, { id, isNew, round }: Batch): BatchMeta {
  if (!task && isNew) return phoneBatchMeta(id, round)
  // Without a task the year is empty and the term 1; a term of 0 or one that is not a number also
  // becomes 1.
  return {
    school_year: String(task?.batch['school_year'] ?? ''),
    term: Number(task?.batch['term']) || 1,
    round: round || (isNew ? '手机登记' : '测试'),
  }
}
