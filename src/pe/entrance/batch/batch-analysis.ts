/*
 * Turns a batch of entrance records into scored students and the figures drawn from them.
 * analyzeBatch merges the records, finds the standard of each, scores it, and then derives
 * summary, groups and individuals from that one list of students. analyzeOfficialScores prepares
 * typed totals and takes the same path.
 */
import { entryOf, listOf, setEntry } from '../../../kit/plain-data.ts'
import type { AnalyzedRecord, EntranceRecord } from '../record.ts'
import { fingerprintingOnce, standardFingerprint, standardSnapshotKey } from '../scoring/identity.ts'
import { numText } from '../scoring/numbers.ts'
import type { EntranceStandard } from '../standard.ts'
import type { RuleInterpreter } from '../total/rule-total.ts'
import { analyzeRecord } from '../total/student-total.ts'
import { type GroupRow, grouped, type Totals, totalsOf } from './groups.ts'
import { buildIndividuals, type Individual } from './individuals.ts'
import { normalizeRecords } from './merge.ts'
import { stripMachineScores } from './projection.ts'
import { analyzeUnresolved } from './saved-results.ts'

export type MaybeStandard = EntranceStandard | null | undefined
export type Records = readonly (EntranceRecord | null | undefined)[] | null | undefined

/** The standard that a merged record is bound to; nothing when it cannot be found. */
export type StandardResolver = (record: EntranceRecord) => MaybeStandard

export interface EntranceBatchAnalysis {
  standard: MaybeStandard
  students: AnalyzedRecord[]
  summary: Totals & { gradeCounts: Record<string, number> }
  classes: GroupRow[]
  grades: GroupRow[]
  individuals: Record<string, Individual>
}

/**
 * Records merged, scored and summed up, each under the standard that the resolver names for it.
 * Without a resolver all are scored under the given one, which must then be verified.
 */
export function analyzeBatch(
  standard: MaybeStandard,
  records: Records,
  resolveStd?: StandardResolver | null,
  interpreter?: RuleInterpreter | null,
): EntranceBatchAnalysis {
  // With a resolver the given standard may be unverified or missing: it then serves for comparison
  // and is passed along with records whose own standard is not found.
  if (!resolveStd && !isVerified(standard)) throw new Error('standard-not-verified')
  // isCurrent asks for the fingerprints of the same standards again for each record, so the whole
  // loop runs within one fingerprintingOnce call.
  const students = fingerprintingOnce(() =>
    normalizeRecords(records).map((record) => {
      const bound = resolveStd ? resolveStd(record) : standard
      // A record whose standard is not found is not scored under the given one instead, since its
      // points could come out differently there.
      if (!bound) return analyzeUnresolved(record, standard)
      // Machine scores are taken off before scoring, so that the results are worked out anew under
      // the bound standard. The unstripped record is still needed below for its fingerprint.
      const student = analyzeRecord(bound, stripMachineScores(record), interpreter)
      student.std_bound = true
      student.std_pending = false
      student.std_source = isCurrent(record, bound, standard) ? 'current' : 'snapshot'
      return student
    }),
  )
  return {
    standard,
    students,
    summary: { ...totalsOf(students), gradeCounts: gradeCountsOf(students) },
    classes: grouped(students, 'className'),
    grades: grouped(students, 'grade'),
    individuals: buildIndividuals(students),
  }
}

/** The same for typed official totals, which hold under any standard, verified or not. */
export function analyzeOfficialScores(
  standard: MaybeStandard,
  records: Records,
  resolveStd?: StandardResolver | null,
  interpreter?: RuleInterpreter | null,
): EntranceBatchAnalysis {
  // Each record is copied before its total is replaced, so the caller's records stay as they were.
  // Empty entries pass through for the merge to deal with.
  const read = listOf(records).map(
    (record) => record && { ...record, official_score: numText(record.official_score) },
  )
  return analyzeBatch(standard, read, resolveStd ?? (() => standard), interpreter)
}

function isVerified(standard: MaybeStandard): boolean {
  return standard?.verification_status === 'verified' || standard?.verification_status === 'teacher_verified'
}

function isCurrent(record: EntranceRecord, bound: EntranceStandard, current: MaybeStandard): boolean {
  // The fingerprint saved with the record comes first: if it differs from the current standard's,
  // the result is a snapshot even when the resolver returned the current standard itself. With
  // equal fingerprints, two separate objects must also agree in their snapshot keys.
  const fingerprint = record.standard_fingerprint || standardFingerprint(bound)
  if (fingerprint !== standardFingerprint(current)) return false
  return bound === current || standardSnapshotKey(bound) === standardSnapshotKey(current)
}

function gradeCountsOf(students: readonly AnalyzedRecord[]): Record<string, number> {
  const counts: Record<string, number> = {}
  for (const { grade_label } of students) {
    // Students without a label are not counted, so the counts can add up to less than the number
    // of students. Labels A, A and B give A 2 and B 1.
    if (grade_label) setEntry(counts, grade_label, (entryOf(counts, grade_label) ?? 0) + 1)
  }
  return counts
}
