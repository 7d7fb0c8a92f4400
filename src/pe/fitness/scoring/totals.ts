import {
  derivedScoreSource,
  preflightScoreMeta,
  recordTotalSource,
  type ScoreSource,
  type SourceContext,
} from '../batch/score-provenance.ts'
import { type GradeWord, type ItemKey, keysOf, type Scheme } from '../items.ts'
import { type FitnessRecord, flag, sexOf } from '../record.ts'
import { toHundredth } from '../rounding.ts'
import { PE_DERIVE } from '../tables/derive-data.ts'
import { bonusSum, nationalBonusParts, primaryBonus, ropeCountPoints } from './bonus.ts'
import type { LookupTables } from './ladder-score.ts'
import { gradeByBands, weigh, weightsOf } from './weighing.ts'

export interface TotalCounts extends Record<Scheme, number> {
  /** Totals left open because a weighted item has no score. */
  skippedPartial: number
  /** Records whose total includes a national bonus, and the points given; only when there are any. */
  jhBonusPeople?: number
  jhBonusPoints?: number
}

/** Items and totals share these bands, whatever the derivation data says of items. */
const GRADE_BANDS = [90, 80, 60]

export function gradeOfScore(score: number): GradeWord
export function gradeOfScore(score: number | null | undefined): GradeWord | null
export function gradeOfScore(score: number | null | undefined): GradeWord | null {
  return score == null ? null : gradeByBands(score, GRADE_BANDS)
}

/** The rope skips of the 100-point line; only grades 1 to 6 have one. */
export function ropeFullLineOf(
  gender: FitnessRecord['gender'],
  grade: FitnessRecord['grade'],
): number | null {
  const sex = sexOf(gender)
  return sex === null || grade == null ? null : (PE_DERIVE.ropeFullLine[sex][grade] ?? null)
}

/** The bonus points of a rope count. */
export function ropeBonusOf(
  gender: FitnessRecord['gender'],
  grade: FitnessRecord['grade'],
  ropeRaw: number | null | undefined,
): number {
  const sex = sexOf(gender)
  return sex === null || grade == null ? 0 : ropeCountPoints(PE_DERIVE, sex, grade, ropeRaw ?? 0)
}

/** The bonus points of grades 7 to 12, by item; `parts` is null when there are none. */
export function nationalBonusOf(
  record: FitnessRecord,
  tables: LookupTables | null | undefined,
): { total: number; parts: Partial<Record<ItemKey, number>> | null } {
  const sex = sexOf(record.gender)
  const grade = record.grade ?? 0
  if (sex === null || grade < 7 || grade > 12) return { total: 0, parts: null }
  const parts = nationalBonusParts(PE_DERIVE, sex, tables?.[sex][grade], record.items ?? {})
  const total = bonusSum(parts)
  return { total, parts: total ? parts : null }
}

/**
 * Fills the scheme totals that records lack, in place. A total that came with the file stays; one with a
 * missing item stays open. Throws before any change when a record's provenance or the context is invalid.
 */
export function deriveTotals(
  records: readonly FitnessRecord[],
  tables: LookupTables | null | undefined,
  sourceContext?: SourceContext | null,
): TotalCounts {
  preflightScoreMeta(records)
  return fillTotals(records, tables, derivedScoreSource(sourceContext))
}

/** `deriveTotals` for records that have passed the preflight. */
export function fillTotals(
  records: readonly FitnessRecord[],
  tables: LookupTables | null | undefined,
  source: ScoreSource,
): TotalCounts {
  const counts: TotalCounts = { single: 0, national: 0, city: 0, skippedPartial: 0 }
  for (const record of records) {
    const points = fillRecordTotals(record, tables, source, counts)
    if (!points) continue
    flag(record, 'bonus:national2014')
    counts.jhBonusPeople = (counts.jhBonusPeople ?? 0) + 1
    counts.jhBonusPoints = (counts.jhBonusPoints ?? 0) + points
  }
  return counts
}

/** Gives the national bonus that went into a total. */
function fillRecordTotals(
  record: FitnessRecord | null | undefined,
  tables: LookupTables | null | undefined,
  source: ScoreSource,
  counts: TotalCounts,
): number {
  const sex = sexOf(record?.gender)
  const grade = record?.grade ?? 0
  const schemes = PE_DERIVE.weights[grade]
  if (!record || sex === null || !schemes) return 0
  const items = record.items ?? {}
  const national = grade >= 7
  const bonus = national ? nationalBonusOf(record, tables).total : primaryBonus(PE_DERIVE, sex, grade, items)
  let derived = false
  for (const scheme of keysOf(schemes)) {
    const weights = schemes[scheme]
    const present = record.total?.[scheme]
    if (!weights || present?.score != null || present?.grade != null) continue
    const { sum, missing } = weigh(weightsOf(weights, sex), items)
    if (missing.length) {
      counts.skippedPartial += 1
      continue
    }
    const exact = sum + bonus
    recordTotalSource(record, scheme, 'score', source)
    recordTotalSource(record, scheme, 'grade', source)
    // A total of 89.996 shows 90 and is still 良: the word goes by what was earned.
    record.total ??= {}
    record.total[scheme] = { ...present, score: toHundredth(exact), grade: gradeOfScore(exact) }
    flag(record, 'total:derived')
    counts[scheme] += 1
    derived = true
  }
  return derived && national ? bonus : 0
}
