import { PHONE_ENTRY } from '../../../../entrance/record.ts'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import type { Exam } from '../opening/exam.ts'
import type { Pupil, Sex } from './pupils.ts'

/** One attempt as the computer gets it: the raw value and the standard that it was taken under, never a score. */
export interface PhoneRecord {
  student_uid: string
  name: string
  gender: Sex
  className: string
  classId: string
  project_id: string
  project_name: string
  /** In the project's unit; all times are seconds. */
  raw: number
  rawText: string
  selected_project_id: string
  selected_project_ids: readonly string[]
  record_id: string
  region_code: string
  cohort_year: number
  standard_id: string
  source: string
  standard_snapshot_key: string
  standard_fingerprint: string
  batch?: string
  task_id?: string
  task_revision?: number
  task_rule_fingerprint?: string
}

export interface EntranceTombstone extends PhoneRecord {
  deleted: true
  deleted_at: string
}

/** What a student has achieved, and the text that it was read from. */
export interface Result {
  pupil: Pupil
  raw: number
  rawText: string
}

interface Occasion {
  project: EntranceProject
  /** The page's: it stands in for a student's that is not known. */
  sex: Sex
  recordId: string
}

export function buildRecord(exam: Exam, { pupil, raw, rawText }: Result, occasion: Occasion): PhoneRecord {
  const { roster, standard, task } = exam
  const { project_id, name: project_name } = occasion.project
  return {
    student_uid: pupil.uid,
    name: pupil.name,
    gender: pupil.sex ?? occasion.sex,
    className: roster.className,
    classId: roster.classId,
    project_id,
    project_name,
    raw,
    rawText,
    selected_project_id: project_id,
    selected_project_ids: [project_id],
    record_id: occasion.recordId,
    region_code: standard.region_code,
    cohort_year: standard.cohort_year,
    standard_id: standard.standard_id,
    source: PHONE_ENTRY,
    standard_snapshot_key: exam.snapshotKey,
    standard_fingerprint: exam.fingerprint,
    ...(task && {
      batch: task.batchId,
      task_id: task.task_id,
      task_revision: task.revision,
      task_rule_fingerprint: task.ruleFingerprint,
    }),
  }
}

/** When the record was made, in milliseconds; its id tells. */
export const madeAt = ({ record_id }: Pick<PhoneRecord, 'record_id'>): number =>
  Number(record_id.split('-')[1]) || 0

export function tombstoneOf(record: PhoneRecord, at: string): EntranceTombstone {
  return { ...record, deleted: true, deleted_at: at }
}
