import { isMap, isSet, listOf, setEntry, textOf } from '../../../kit/plain-data.ts'
import { type Entered, type EntranceRecord, PHONE_ENTRY } from '../record.ts'
import { rawMapOf } from '../total/raw-map.ts'
import { isMachineScore, machineScoreKeys } from './projection.ts'

const AGGREGATE_PREFIX = 'phone-agg:'

interface MergedRecord extends EntranceRecord {
  raw: Record<string, Entered>
  scores: Record<string, Entered>
  selected_project_ids: string[]
  test_date: string
}

/**
 * The phone's records of single projects as one record for each student, batch and version of the standard.
 * Records of other sources come first, as they are. Nothing that was passed in is changed.
 */
export function normalizeRecords(
  records?: readonly (EntranceRecord | null | undefined)[] | null,
): EntranceRecord[] {
  const others: EntranceRecord[] = []
  const merged: MergedRecord[] = []
  const byStudent = new Map<string, MergedRecord[]>()
  for (const record of listOf(records)) {
    if (!record || record.deleted) continue
    if (record.source !== PHONE_ENTRY) {
      others.push(record)
      continue
    }
    const student = studentKey(record)
    const tests = (student && byStudent.get(student)) || []
    let test = tests.find((known) => sameTest(known, record))
    if (!test) {
      test = emptyTest(record)
      merged.push(test)
      if (student) byStudent.set(student, [...tests, test])
    }
    foldInto(test, record)
  }
  return [...others, ...merged]
}

/** Nothing for a record that does not say whose it is: it is merged with no other. */
function studentKey(record: EntranceRecord): string | undefined {
  const { student_uid, studentId, name } = record
  if (isSet(student_uid)) return JSON.stringify(student_uid)
  const classes = [record.class_id, record.classId, record.className, record.class_name, record.class_text]
  const classText = textOf(classes.find(isSet)).trim()
  return classText && (studentId || name)
    ? JSON.stringify([classText, studentId || '', name || ''])
    : undefined
}

/** Equal in kind too: the number 2026 and the text "2026" are different cohorts. */
function sameTest(a: EntranceRecord, b: EntranceRecord): boolean {
  return (
    (a.batch || PHONE_ENTRY) === (b.batch || PHONE_ENTRY) &&
    (a.region_code || '') === (b.region_code || '') &&
    (a.cohort_year ?? '') === (b.cohort_year ?? '') &&
    (a.standard_fingerprint || '') === (b.standard_fingerprint || '') &&
    (a.standard_snapshot_key || '') === (b.standard_snapshot_key || '')
  )
}

function emptyTest(first: EntranceRecord): MergedRecord {
  const { project_id: _id, project_name: _name, rawText: _text, ...shared } = first
  return { ...shared, raw: {}, scores: {}, official_score: null, selected_project_ids: [], test_date: '' }
}

/** The later record wins for each project, not the better one; the date is the earliest. */
function foldInto(test: MergedRecord, record: EntranceRecord): void {
  const { record_id, official_score, selected_project_ids, selected_project_id, test_date } = record
  if (isAggregate(record_id) && !isAggregate(test.record_id)) test.record_id = record_id
  for (const [id, raw] of Object.entries(rawMapOf(record))) setEntry(test.raw, id, raw)
  if (isMap(record.scores)) foldScores(test, record, record.scores)
  if (official_score != null) test.official_score = official_score
  const selected = Array.isArray(selected_project_ids) ? selected_project_ids : [selected_project_id]
  for (const id of selected) {
    if (isSet(id) && !test.selected_project_ids.includes(id)) test.selected_project_ids.push(id)
  }
  if (test_date && (!test.test_date || test_date < test.test_date)) test.test_date = test_date
}

/** Each score stays as computed or as typed as it was: else a stale one would outrank a corrected result. */
function foldScores(
  test: MergedRecord,
  record: EntranceRecord,
  scores: Readonly<Record<string, Entered>>,
): void {
  const machine = machineScoreKeys(record)
  for (const [id, score] of Object.entries(scores)) {
    if (!isSet(score)) continue
    setEntry(test.scores, id, score)
    if (machine || machineScoreKeys(test)) {
      test.std_scores_machine = { ...test.std_scores_machine, [id]: isMachineScore(machine, id) }
    }
  }
}

function isAggregate(id: string | undefined): id is string {
  return textOf(id).startsWith(AGGREGATE_PREFIX)
}
