/*
 * Turns fitness records into the rows of a student table, each with the flags that call for a
 * teacher's attention. studentRows builds one row per record through studentRow and then sorts
 * them. studentRow takes the total from totalOf and the flags from riskFlags, which asks totalOf
 * again with the same record and scheme, so score and flags rest on one total. Nothing is kept
 * between calls, and riskFlags can also be used alone on a single record.
 */
import { listOf, textOf } from '../../../kit/plain-data.ts'
import { byName } from '../../fitness/analysis/figures.ts'
import { type AnalysisRecord, type Records, unheldItem } from '../../fitness/analysis/record.ts'
import { type AskedScheme, analysisSchemeOf } from '../../fitness/analysis/totals.ts'
import type { ItemKey } from '../../fitness/items.ts'
import type { FitnessItemValue } from '../../fitness/record.ts'
import { toTenth } from '../../fitness/rounding.ts'
import { totalOf } from './counts.ts'
import { genderWord, ITEM_KEYS, ITEM_NAMES, pendingReasonOf, type RISK_COLORS } from './names.ts'

/**
 * The levels are the keys of the colour table, so a flag cannot be raised with a level that has no
 * entry there.
 */
type RiskLevel = keyof typeof RISK_COLORS

/**
 * Both `type` and `level` carry the same value; `raise` in riskFlags sets them together.
 */
export interface RiskFlag {
  type: RiskLevel
  level: RiskLevel
  text: string
}

export interface RiskAssessment {
  flags: RiskFlag[]
  itemFail: { key: ItemKey; name: string }[]
  pending: boolean
  critical: boolean
  watch: boolean
}

/**
 * `critical` and `watch` are left out of the row, where they still show as entries in `flags`.
 */
export interface FitnessStudentRow extends Pick<RiskAssessment, 'flags' | 'itemFail' | 'pending'> {
  name: string
  classText: string
  grade: AnalysisRecord['grade']
  gender: string
  score: number | null | undefined
  gradeLv: string | null | undefined
  bmi: string | undefined
  heightCm: number | null
  weightKg: number | null
  /** Shown also while the BMI is held. */
  bmiValue: number | null
  record: AnalysisRecord
}

/** A student's BMI word, unless the value is held. */
export function bmiWordOf(record: AnalysisRecord): string | undefined {
  // An empty word becomes undefined, so callers have one case of "no word" to handle.
  return unheldItem(record, 'bmi')?.grade || undefined
}

export function isBmiRisk(word: string | undefined): boolean {
  return word === '肥胖' || word === '超重' || word === '低体重'
}

/** What about a student wants the teacher's attention. */
export function riskFlags(record: AnalysisRecord, scheme?: AskedScheme): RiskAssessment {
  const { score, grade } = totalOf(record, scheme)
  // The match is on the exact word 不及. The result keeps the order of ITEM_KEYS, which is also the
  // order of the names in the flag text.
  const failed = ITEM_KEYS.filter((key) => unheldItem(record, key)?.grade === '不及')
  const itemFail = failed.map((key) => ({ key, name: ITEM_NAMES[key] }))
  const bmi = bmiWordOf(record)
  const critical = grade === '不及'
  // Both ends count: 60 and 64 are watched, 64.5 is not. A total already graded 不及 stays critical
  // and is never watched as well.
  const watch = !critical && score != null && score >= 60 && score <= 64
  const flags: RiskFlag[] = []
  const raise = (level: RiskLevel, text: string) => flags.push({ type: level, level, text })
  // Pending hangs on the missing grade and not on the score, so a record with a score but no grade
  // is pending too.
  if (!grade) raise('pending', `总评待判：${pendingReasonOf(analysisSchemeOf(record, scheme))}`)
  if (critical) raise('critical', '总评不及格')
  if (watch) raise('watch', '临界生（60-64分）')
  // One flag covers all failed items: two of them give "2 项不及格：" and both names joined by 、.
  if (failed.length > 0)
    raise('weak', `${failed.length} 项不及格：${itemFail.map(({ name }) => name).join('、')}`)
  if (isBmiRisk(bmi)) raise('bmi', `BMI ${bmi}`)
  return { flags, itemFail, pending: !grade, critical, watch }
}

/** The students, highest total first; those without one come last. */
export function studentRows(records: Records, scheme?: AskedScheme): FitnessStudentRow[] {
  // A missing score sorts as -1, which puts it behind a real 0. Equal scores fall back to the
  // name. The sort works on the new array from `map`, so the caller's records keep their order.
  return listOf(records)
    .map((record) => studentRow(record, scheme))
    .sort((one, other) => (other.score ?? -1) - (one.score ?? -1) || byName(one.name, other.name))
}

function studentRow(record: AnalysisRecord, scheme: AskedScheme): FitnessStudentRow {
  // `gradeLv` below is the grade of this total, while `grade` is copied from the record's own
  // field; the two are not interchangeable.
  const total = totalOf(record, scheme)
  const { pending, flags, itemFail } = riskFlags(record, scheme)
  // Read straight from the record and not through unheldItem, so the number stays while bmiWordOf
  // may give no word. The stored value wins; without it the raw one is rounded, 21.37 to 21.4.
  const bmi = record.items?.bmi
  return {
    name: textOf(record.match?.name) || '未命名',
    classText: textOf(record.class_text),
    grade: record.grade,
    gender: genderWord(record.gender),
    score: total.score,
    gradeLv: total.grade,
    pending,
    flags,
    itemFail,
    bmi: bmiWordOf(record),
    heightCm: measureOf(record.items?.height_cm),
    weightKg: measureOf(record.items?.weight_kg),
    bmiValue: bmi?.value ?? (bmi?.raw == null ? null : toTenth(bmi.raw)),
    record,
  }
}

/**
 * The raw measurement comes first here, the other way round than for `bmiValue`. With `??` a 0 is
 * kept and does not fall through to the next choice.
 */
const measureOf = (item: FitnessItemValue | undefined) => item?.raw ?? item?.value ?? null
