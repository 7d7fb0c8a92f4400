/*
 * Merges entrance records, which may each hold a single project's result, into one row for each
 * student and test. A record finds its row by key, or opens one, and then passes through three
 * steps that check its standard, take its results and take its marks. The opening record goes
 * through the same steps, so a fresh row starts with empty results. Disagreements between records
 * are kept as marks on the row, which the entrance analysis later uses to refuse scoring.
 */
import { fieldsOf, isMap, isSet, listOf, setEntry, textOf } from '../../../../kit/plain-data.ts'
import { byCodeUnits } from '../../../../kit/text/by-code-units.ts'
import type { Entered, EntranceRecord } from '../../../entrance/record.ts'
import type { FeedEntranceRecord } from '../../feed/feed.ts'
import { standardNamedBy } from '../../feed/summaries.ts'

/** One student's test, in the shape that the entrance engine reads. */
export interface EntranceAnalysisRow extends EntranceRecord {
  /**
   * Built by `keyOf`; rows are sorted by it.
   */
  record_key: string
  source_record_key: string
  identity_pending: boolean
  student_uid: string
  standard_id: string
  raw: Record<string, Entered>
  scores: Record<string, Entered>
  referenceTotal?: Entered
  record_conflict?: boolean
  /** Its records disagree on region, cohort or standard. */
  metadata_conflict?: boolean
}

/** One row for each student and test. Results under different standards stay apart, and names join nothing. */
export function aggregateEntranceRecords(
  records?: readonly FeedEntranceRecord[] | null,
): EntranceAnalysisRow[] {
  const rows = new Map<string, EntranceAnalysisRow>()
  listOf(records).forEach((record, position) => {
    // Skipped records still use up a position, so the positions in keys refer to the list as
    // given.
    if (!record || record.deleted) return
    const key = keyOf(record, position)
    const row = rows.get(key) ?? rowOf(key, record)
    rows.set(key, row)
    checkStandard(row, record)
    takeResults(row, record)
    takeMarks(row, record)
  })
  return [...rows.values()].sort((one, other) => byCodeUnits(one.record_key, other.record_key))
}

/** Whether two things name the same region, cohort and standard. */
export function nameSameStandard(...[one, other]: [Named, Named]): boolean {
  // Both sides are lists, which would never be equal by identity, so their text is compared.
  return JSON.stringify(standardNamedBy(one)) === JSON.stringify(standardNamedBy(other))
}

/**
 * Taken from the function itself, so that a row, a record and a standard can all be compared.
 */
type Named = Parameters<typeof standardNamedBy>[0]

function keyOf(record: FeedEntranceRecord, position: number): string {
  const uid = textOf(record.student_uid).trim()
  // Without an id, only the same source key joins records. Two records at positions 3 and 7 with
  // neither get keys ending in 3 and 7 and stay apart, even under one name.
  if (!uid) return `__missing_uid__|${textOf(record.source_record_key).trim() || position}`
  // The fingerprint and snapshot key are part of the key, so results of one day under two versions
  // of a standard become two rows.
  return [uid, record.test_date, record.batch, record.standard_fingerprint, record.standard_snapshot_key]
    .map(textOf)
    .join('|')
}

function rowOf(key: string, first: FeedEntranceRecord): EntranceAnalysisRow {
  const uid = textOf(first.student_uid).trim()
  // The total comes from the opening record and later records do not change it. The snapshot key
  // is added only when the record has that field, which keeps an absent key absent.
  return {
    record_key: key,
    source_record_key: textOf(first.source_record_key).trim(),
    identity_pending: !uid,
    student_uid: uid,
    name: textOf(first.name),
    className: textOf(first.className),
    gender: textOf(first.gender),
    test_date: textOf(first.test_date),
    batch: textOf(first.batch),
    region_code: textOf(first.region_code),
    cohort_year: first.cohort_year ?? null,
    standard_id: textOf(first.standard_id),
    standard_fingerprint: textOf(first.standard_fingerprint),
    ...('standard_snapshot_key' in first && { standard_snapshot_key: first.standard_snapshot_key }),
    raw: {},
    scores: {},
    total: first.total ?? null,
    official_score: null,
  }
}

function checkStandard(row: EntranceAnalysisRow, record: FeedEntranceRecord): void {
  const fingerprint = record.standard_fingerprint
  // A differing fingerprint under the same standard empties the row's own. It stays empty, as any
  // later fingerprint differs from the empty one too. This matters for rows without a student id,
  // whose key holds no fingerprint.
  if (!nameSameStandard(row, record)) row.metadata_conflict = true
  else if (fingerprint && fingerprint !== row.standard_fingerprint) row.standard_fingerprint = ''
}

function takeResults(row: EntranceAnalysisRow, { raw, project_id, scores }: FeedEntranceRecord): void {
  // A record brings either a map of results by project or one value for its own `project_id`. Map
  // entries are taken even when blank, a single value only when it is set.
  if (isMap(raw)) for (const [id, value] of Object.entries(raw)) setEntry(row.raw, id, value)
  else if (project_id && isSet(raw)) setEntry<unknown>(row.raw, textOf(project_id), raw)
  for (const [id, score] of Object.entries(fieldsOf(scores))) {
    if (isSet(score)) setEntry<unknown>(row.scores, id, score)
  }
}

function takeMarks(row: EntranceAnalysisRow, record: FeedEntranceRecord): void {
  const missing = listOf(record.project_missing)
  // The first list that is not empty stays; later ones are not merged into it.
  if (missing.length > 0) row.project_missing ??= [...missing]
  // Once false, it stays false: true, false, true ends as false.
  if (typeof record.std_projected === 'boolean' && row.std_projected !== false)
    row.std_projected = record.std_projected
  // For the reference total, the total's source and the official score, the last record that has
  // one wins, whereas a conflict mark is never taken back.
  if (isSet(record.referenceTotal)) row.referenceTotal = record.referenceTotal
  if (record.total_source) row.total_source = record.total_source
  if (record.record_conflict) row.record_conflict = true
  if (isSet(record.official_score)) row.official_score = record.official_score
}
