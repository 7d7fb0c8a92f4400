import { fieldsOf, isBlank, listOf, textOf } from '../../../kit/plain-data.ts'
import type { AnalyzedRecord, EntranceRecord } from '../record.ts'
import { numText } from '../scoring/numbers.ts'
import { hasSnapshotKey } from '../scoring/snapshots.ts'
import type { EntranceStandard } from '../standard.ts'
import { rawMapOf } from '../total/raw-map.ts'
import { fullTotalOf } from '../total/student-total.ts'

/** Lends its full total to a record that has none; its tables are never applied. */
type Fallback = EntranceStandard | null | undefined

/** A record whose standard cannot be found. It is shown from what was saved, never judged by today's table. */
export function analyzeUnresolved(record: EntranceRecord, fallback: Fallback): AnalyzedRecord {
  if (record.std_projected === true) return analyzeRecordProjected(record, fallback)
  const legacy = analyzeRecordLegacy(record, fallback)
  if (!hasSnapshotKey(record)) return legacy
  // The binding was lost, so nothing vouches for the saved total any more.
  return { ...legacy, total: isBlank(record.official_score) ? null : legacy.total, std_pending: true }
}

/** A record that is bound to no standard: its saved total, awaiting checking unless it is only an official one. */
export function analyzeRecordLegacy(record: EntranceRecord, fallback?: Fallback): AnalyzedRecord {
  const official = numText(record.official_score)
  const itemData = [...Object.values(rawMapOf(record)), ...Object.values(record.scores ?? {})]
  return {
    ...asSaved(record, fallback),
    scores: {},
    project_missing: [],
    missing: [],
    total: official ?? numText(record.total),
    std_bound: false,
    std_pending: official === null || !itemData.every(isBlank),
  }
}

/** A record as the computer scored it under its own standard. */
export function analyzeRecordProjected(record: EntranceRecord, fallback?: Fallback): AnalyzedRecord {
  const official = numText(record.official_score)
  const scores = Object.entries(fieldsOf(record.scores))
    .map(([id, score]) => [id, numText(score)] as const)
    .filter(([, score]) => score !== null)
  const missing = listOf(record.project_missing).map(textOf).filter(Boolean)
  return {
    ...asSaved(record, fallback),
    scores: Object.fromEntries(scores),
    project_missing: missing,
    missing: official === null ? missing : [],
    total: official ?? (record.total_source === 'reference_calculated' ? null : numText(record.total)),
    std_bound: true,
    std_pending: false,
    std_source: 'snapshot',
    std_projected: true,
  }
}

function asSaved(
  record: EntranceRecord,
  fallback: Fallback,
): Omit<AnalyzedRecord, 'scores' | 'total' | 'missing'> {
  return {
    ...record,
    ...(numText(record.official_score) !== null && { total_source: 'official_input' }),
    raw: rawMapOf(record),
    max_score: fullTotalOf(record, fallback),
    capabilities: record.capabilities || {},
  }
}
