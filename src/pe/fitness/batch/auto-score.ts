import { type ItemKey, keysOf } from '../items.ts'
import { type FitnessRecord, flag, personOf, sexOf } from '../record.ts'
import { toTenth } from '../rounding.ts'
import { calcBmiRaw, judgeBmi } from '../scoring/bmi.ts'
import { ropePoints } from '../scoring/bonus.ts'
import { type GradeTable, scoreByTable } from '../scoring/ladder-score.ts'
import {
  anomalyPending,
  inPhysicalRange,
  isScorable,
  legacyLungRangePending,
} from '../scoring/plausibility.ts'
import { fillTotals, gradeOfScore, ropeFullLineOf, type TotalCounts } from '../scoring/totals.ts'
import { num } from '../sheets/cell-text.ts'
import { PE_DERIVE } from '../tables/derive-data.ts'
import { getLookup, type StoredTables } from '../tables/lookup-tables.ts'
import {
  derivedScoreSource,
  preflightScoreMeta,
  recordItemSource,
  recordTotalSource,
  type ScoreSource,
} from './score-provenance.ts'

export interface AutoScoreOptions {
  /** Tables that came with the batch's workbook. */
  lookup?: StoredTables | null
  /** Leaves totals open, as for a batch that is still being tested. */
  skipTotals?: boolean
}

/** What a call filled. The counts from `rangeRechecked` on are there only when they count something. */
export interface AutoScoreReport {
  bmiCalc: number
  itemsScored: number
  bmiScored: number
  bonusCalc: number
  totals: TotalCounts | null
  skippedGender: number
  skippedNoTable: number
  /** Vital capacities that only an earlier limit had held. */
  rangeRechecked?: number
  /** Records whose height or weight is impossible, so that they got no BMI. */
  rangeWarn?: number
  /** Held values, and the first of them. */
  physBad?: number
  physBadItems?: { name: string; cls: string; item: ItemKey; raw: number }[]
  itemsGraded?: number
  totalsGraded?: number
}

const LISTED_BAD_VALUES = 20

/**
 * Completes a batch in place: BMI, item scores, grade words, bonus and totals. It fills gaps and keeps what
 * the file brought, except a BMI that height and weight contradict. Impossible values are held, not scored.
 * Throws before any change when a record's provenance is invalid.
 */
export function autoScoreBatch(
  records: readonly FitnessRecord[],
  { lookup, skipTotals }: AutoScoreOptions = {},
): AutoScoreReport {
  preflightScoreMeta(records)
  const report: AutoScoreReport = {
    bmiCalc: 0,
    itemsScored: 0,
    bmiScored: 0,
    bonusCalc: 0,
    totals: null,
    skippedGender: 0,
    skippedNoTable: 0,
  }
  const source = derivedScoreSource()
  const tables = getLookup(lookup)
  for (const record of records) {
    if (!record?.items) continue
    record.flags ??= []
    releaseOldLungHold(record, report)
    fillBmiValue(record, source, report)
    const sex = sexOf(record.gender)
    if (sex === null) {
      report.skippedGender += 1
      continue
    }
    const table = tables[sex][record.grade ?? 0]
    if (table) scoreItems(record, table, source, report)
    else report.skippedNoTable += 1
    scoreBmi(record, source, report)
    gradeItems(record, source, report)
    fillRopeBonus(record, source, report)
  }
  for (const record of records) gradeTotals(record, source, report)
  if (!skipTotals) report.totals = fillTotals(records, tables, source)
  return report
}

function releaseOldLungHold(record: FitnessRecord, report: AutoScoreReport): void {
  const lung = record.items?.vital_capacity_ml
  if (!lung || !legacyLungRangePending(lung)) return
  delete lung.anomaly
  flag(record, 'range-policy:20261005')
  report.rangeRechecked = (report.rangeRechecked ?? 0) + 1
}

function fillBmiValue(record: FitnessRecord, source: ScoreSource, report: AutoScoreReport): void {
  const { items = {} } = record
  const height = items.height_cm?.raw
  const weight = items.weight_kg?.raw
  const old = items.bmi
  if (height == null || weight == null || old?.raw != null) return
  const raw = calcBmiRaw(height, weight)
  if (raw === null || !inPhysicalRange('height_cm', height) || !inPhysicalRange('weight_kg', weight)) {
    flag(record, 'range:skip')
    report.rangeWarn = (report.rangeWarn ?? 0) + 1
    return
  }
  const value = toTenth(raw)
  recordItemSource(record, 'bmi', 'value', source)
  recordItemSource(record, 'bmi', 'raw', source)
  const bmi = { ...old, value, raw }
  if (old?.score != null && !agrees(old.value, value)) {
    delete bmi.score
    delete bmi.grade
    flag(record, 'bmi:rejudge')
  }
  items.bmi = bmi
  flag(record, 'bmi:calc')
  report.bmiCalc += 1
}

/** Whether a file's BMI still fits the one from height and weight, a tenth apart by rounding at most. */
function agrees(old: unknown, value: number): boolean {
  const known = num(old)
  return known !== null && Math.abs(known - value) <= 0.051
}

function scoreItems(
  record: FitnessRecord,
  table: GradeTable,
  source: ScoreSource,
  report: AutoScoreReport,
): void {
  for (const item of keysOf(table)) {
    const value = record.items?.[item]
    if (value?.raw == null || value.score != null) continue
    if (!isScorable(item, value)) {
      value.anomaly = 'phys'
      flag(record, 'range:skip')
      report.physBad = (report.physBad ?? 0) + 1
      report.physBadItems ??= []
      if (report.physBadItems.length < LISTED_BAD_VALUES) {
        report.physBadItems.push({ ...personOf(record), item, raw: value.raw })
      }
      continue
    }
    const scored = scoreByTable(table[item], value.raw)
    if (!scored) continue
    writeItemScore(record, item, scored.score, source)
    report.itemsScored += 1
  }
}

/** Writes an item's score and grade word, their source first. */
export function writeItemScore(
  record: FitnessRecord,
  item: ItemKey,
  score: number,
  source: ScoreSource,
): void {
  const value = record.items?.[item]
  if (!value) return
  recordItemSource(record, item, 'score', source)
  recordItemSource(record, item, 'grade', source)
  value.score = score
  value.grade = gradeOfScore(score)
  if (record.flags) flag(record, 'score:builtin')
}

function scoreBmi(record: FitnessRecord, source: ScoreSource, report: AutoScoreReport): void {
  const bmi = record.items?.bmi
  if (!bmi || (bmi.score != null && bmi.grade)) return
  const zone = judgeBmi(record.gender, record.grade, bmi.raw ?? bmi.value)
  // A file's score that disagrees with the zone stays without a word.
  if (!zone || (bmi.score != null && bmi.score !== zone.score)) return
  if (bmi.score == null) {
    recordItemSource(record, 'bmi', 'score', source)
    bmi.score = zone.score
  }
  recordItemSource(record, 'bmi', 'grade', source)
  bmi.grade = zone.grade
  report.bmiScored += 1
}

const WITHOUT_ITEM_GRADE: ReadonlySet<ItemKey> = new Set(['bmi', 'height_cm', 'weight_kg', 'rope_skip_bonus'])

function gradeItems(record: FitnessRecord, source: ScoreSource, report: AutoScoreReport): void {
  const { items = {} } = record
  for (const item of keysOf(items)) {
    const value = items[item]
    if (value?.score == null || value.grade || WITHOUT_ITEM_GRADE.has(item)) continue
    recordItemSource(record, item, 'grade', source)
    value.grade = gradeOfScore(value.score)
    flag(record, 'grade:backfill')
    report.itemsGraded = (report.itemsGraded ?? 0) + 1
  }
}

function fillRopeBonus(record: FitnessRecord, source: ScoreSource, report: AutoScoreReport): void {
  const { items = {} } = record
  const rope = items.rope_skip_1min
  const line = ropeFullLineOf(record.gender, record.grade)
  if (items.rope_skip_bonus || rope?.raw == null || line === null || anomalyPending(rope)) return
  const raw = rope.raw - line
  if (raw <= 0) return
  recordItemSource(record, 'rope_skip_bonus', 'raw', source)
  recordItemSource(record, 'rope_skip_bonus', 'score', source)
  items.rope_skip_bonus = { raw, score: ropePoints(PE_DERIVE, raw) }
  report.bonusCalc += 1
}

function gradeTotals(record: FitnessRecord, source: ScoreSource, report: AutoScoreReport): void {
  for (const scheme of ['single', 'national', 'city'] as const) {
    const total = record?.total?.[scheme]
    if (total?.score == null || total.grade) continue
    recordTotalSource(record, scheme, 'grade', source)
    total.grade = gradeOfScore(total.score)
    flag(record, 'total:graded')
    report.totalsGraded = (report.totalsGraded ?? 0) + 1
  }
}
