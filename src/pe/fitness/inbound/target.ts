import type { KeyStore } from '../../../kit/env/env.ts'
import { entryOf, fieldsOf, isMap, listOf } from '../../../kit/plain-data.ts'
import { type ClassReading, classOf, isSchoolGrade, normalizeClass } from '../import/classes.ts'
import { type FitnessDetailRecord, sexOf } from '../record.ts'
import type { FitnessRules } from '../rules/rules.ts'
import { strip } from '../sheets/cell-text.ts'
import { type FitnessBatchMeta, readIndex } from '../store/batch-index.ts'
import { findBindings, type Reading } from '../store/database.ts'
import { demand } from '../store/errors.ts'
import type { SyncBinding } from './binding.ts'

/** The record that a binding names, and its batch. */
export interface Target {
  record: FitnessDetailRecord
  batch: FitnessBatchMeta
}

export type FoundTarget = { [Part in keyof Target]: Target[Part] | undefined }

const INVALID = 'SYNC_BINDING_TARGET_INVALID'

/** A batch's entry in the index. Listed twice, it is as good as missing. */
export function indexedBatch(local: KeyStore, batchId: string): FitnessBatchMeta | undefined {
  const entries = listOf(readIndex(local).batches).filter((batch) => batch?.batch_id === batchId)
  return entries.length === 1 ? entries[0] : undefined
}

export async function findTarget(
  transaction: Reading,
  local: KeyStore,
  binding: SyncBinding,
): Promise<FoundTarget> {
  const record = await transaction.objectStore('records').get(binding.recordPk)
  return { record, batch: indexedBatch(local, binding.batchId) }
}

/** The target, when the record is there and stands in the binding's batch. */
export function listedTarget({ record, batch }: FoundTarget, binding: SyncBinding): Target {
  demand(record && batch && record.batch_id === binding.batchId, INVALID)
  return { record, batch }
}

/** The target, when it is also of the binding's day and these rules can score its student. */
export function correctableTarget(found: FoundTarget, binding: SyncBinding, rule: FitnessRules): Target {
  const { record, batch } = listedTarget(found, binding)
  demand(!batch.test_date || batch.test_date === binding.testDate, INVALID)
  const sex = sexOf(Number(record.gender))
  const grade = Number(record.grade)
  const canScore =
    sex !== null &&
    rule.expected[grade]?.includes('run_50m_s') &&
    rule.lookup.tables[sex][grade]?.run_50m_s?.length &&
    rule.units.run_50m_s === 's' &&
    rule.physicalRanges.run_50m_s
  demand(canScore, INVALID)
  return { record, batch }
}

/** A result for a voided row would be called committed and never be seen. */
export function refuseVoided(record: FitnessDetailRecord): void {
  demand(!record._voidedAt, INVALID)
}

/** A record has one binding at most. */
export async function refuseBoundRecord(transaction: Reading, { recordPk }: SyncBinding): Promise<void> {
  const others = await findBindings(transaction, (row) => row['recordPk'] === recordPk)
  demand(others.length === 0, 'SYNC_BINDING_CONFLICT')
}

/** Whether the student may be on the batch's exempt list. Whatever cannot be told for sure wants a teacher. */
export function needsExemptReview(local: KeyStore, { record, batch }: Target): boolean {
  const list: unknown = entryOf(readIndex(local).exempt, batch.batch_id) ?? []
  if (!Array.isArray(list)) return true
  if (list.length === 0) return false
  const name = strip(record.match?.name)
  const own = readClass(record.class_text, record.grade)
  if (name === '' || !own) return true

  const namesakes = list.filter((entry) => isMap(entry) && strip(entry['name']) === name)
  return namesakes.map(fieldsOf).some(({ grade, class_text }) => {
    const listed = readClass(class_text, grade)
    return !listed || (grade === record.grade && listed.grade === own.grade && listed.classNo === own.classNo)
  })
}

/** Also reads "5年级3班", the form that the import writes and does not read. */
function readClass(text: unknown, grade: unknown): ClassReading | null {
  if (!isSchoolGrade(grade)) return null
  const [, year, number] = /^(\d+)年级(\d+)班$/.exec(strip(text)) ?? []
  const reading = year && number ? classOf(Number(year), number) : normalizeClass(text, grade)
  return reading?.classNo ? reading : null
}
