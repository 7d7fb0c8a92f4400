/*
 * Builds the reports for a class, a grade, a school, one item or one person from the same list of
 * records. The class report is the base: grade and school reports choose their records, run it
 * without a class name, and add the splits by class and sex. Item and person reports have shapes
 * of their own but draw on the same counting functions, so their figures agree with the others. A
 * dispatcher picks the report from the scope in the options. Records are only read, and the
 * reports hold references to them, not copies.
 */
import { isSet, listOf, textOf } from '../../../kit/plain-data.ts'
import {
  type AnalysisRecord,
  type BatchMeta,
  type Records,
  unheldItem,
} from '../../fitness/analysis/record.ts'
import { type AskedScheme, analysisSchemeOf, schemeDefault } from '../../fitness/analysis/totals.ts'
import type { ItemKey, Scheme } from '../../fitness/items.ts'
import type { FitnessTotal } from '../../fitness/record.ts'
import {
  type BmiDistribution,
  bmiStats,
  classGroups,
  type FitnessGroupRow,
  type FitnessItemStat,
  type FitnessRateSummary,
  gradeGroups,
  itemStats,
  rates,
  totalOf,
} from './counts.ts'
import { fmtRaw, genderWord, gradeLabel, ITEM_KEYS, ITEM_NAMES } from './names.ts'
import {
  bmiWordOf,
  type FitnessStudentRow,
  isBmiRisk,
  type RiskAssessment,
  riskFlags,
  studentRows,
} from './students.ts'

type Meta = BatchMeta | null | undefined

export interface ReportOptions {
  scheme?: AskedScheme
  scope?: string
  classText?: string | null
  grade?: number | string | null
  name?: string
  itemKey?: ItemKey
}

export interface FitnessScopeReport {
  scope: 'class' | 'grade' | 'school'
  label: string
  classText: string
  school: string
  batchLabel: string
  /** The asked scheme, else the first record's default. Unasked, each record is read under its own. */
  scheme: Scheme
  records: AnalysisRecord[]
  summary: FitnessRateSummary
  items: FitnessItemStat[]
  bmi: BmiDistribution
  /**
   * Up to three items with the lowest ylRate, the weakest first. Equal rates keep the order of
   * ITEM_KEYS, because sorting is stable.
   */
  weakItems: FitnessItemStat[]
  students: FitnessStudentRow[]
  critical: FitnessStudentRow[]
  watch: FitnessStudentRow[]
  bmiRisk: FitnessStudentRow[]
  /**
   * pending repeats the summary's count of records without a total grade; it is not counted from
   * the flags of the students.
   */
  counts: Record<'all' | 'critical' | 'watch' | 'bmiRisk' | 'pending', number>
  /**
   * The grade is set by the grade report alone and grades by the school report alone; classes and
   * gender come with both. A plain class report has none of the four.
   */
  grade?: number
  grades?: FitnessGroupRow[]
  classes?: FitnessGroupRow[]
  gender?: (FitnessRateSummary & { gender: string })[]
}

export interface FitnessPersonReport extends Pick<RiskAssessment, 'flags' | 'itemFail' | 'pending'> {
  scope: 'person'
  /**
   * Declared only so that checking missing tells this report from the one for a person who was not
   * found.
   */
  missing?: undefined
  name: string
  classText: string
  grade: AnalysisRecord['grade']
  gender: string
  meta: Meta
  record: AnalysisRecord
  scheme: Scheme
  total: FitnessTotal
  items: PersonItem[]
  summary: FitnessRateSummary
  bmi: string | undefined
}

interface PersonItem {
  key: ItemKey
  name: string
  raw: number | null
  value: number | null
  display: string | number | null
  score: number | null
  grade: string | null
}

interface MissingPerson {
  scope: 'person'
  missing: true
  name: string
}

export interface FitnessItemReport {
  scope: 'item'
  itemKey: ItemKey
  itemName: string
  label: string
  meta: Meta
  /**
   * Null when nobody among the records has a counted grade in the item.
   */
  summary: FitnessItemStat | null
  byGrade: (FitnessGroupRow & { item: FitnessItemStat | undefined })[]
  byClass: (FitnessGroupRow & { item: FitnessItemStat | undefined })[]
}

/** One class, or all records when none is named. */
export function classReport(
  all: Records,
  classText?: string | null,
  meta?: Meta,
  options?: ReportOptions,
): FitnessScopeReport {
  // An empty class name keeps every record, which the grade and school reports rely on.
  const records = listOf(all).filter((record) => !classText || record.class_text === classText)
  const scheme = options?.scheme
  const summary = rates(records, scheme)
  const items = itemStats(records)
  const students = studentRows(records, scheme)
  // A student is listed under a level as soon as one flag has it, so the same row can stand in
  // more than one list.
  const flagged = (wanted: string) =>
    students.filter(({ flags }) => flags.some(({ level }) => level === wanted))
  const [critical, watch] = [flagged('critical'), flagged('watch')]
  const bmiRisk = students.filter(({ bmi }) => isBmiRisk(bmi))
  // The items are copied before they are sorted for weakItems, since sorting in place would also
  // reorder the items of this report. With no records the scheme is the default for an undefined
  // grade, unless one was asked for.
  return {
    scope: 'class',
    label: classText || '全批次',
    classText: classText ?? '',
    school: meta?.school ?? '',
    batchLabel: (meta?.school_year ? `${meta.school_year} ` : '') + textOf(meta?.round),
    scheme: scheme || schemeDefault(records[0]?.grade),
    records,
    summary,
    items,
    bmi: bmiStats(records),
    weakItems: [...items].sort((one, other) => one.ylRate - other.ylRate).slice(0, 3),
    students,
    critical,
    watch,
    bmiRisk,
    counts: {
      all: records.length,
      critical: critical.length,
      watch: watch.length,
      bmiRisk: bmiRisk.length,
      pending: summary.pending,
    },
  }
}

export function gradeReport(
  all: Records,
  grade: ReportOptions['grade'],
  meta?: Meta,
  options?: ReportOptions,
): FitnessScopeReport {
  // Comparing as numbers lets "8" find grade 8. An undefined grade becomes NaN, which equals
  // nothing, so the report is then empty.
  const records = listOf(all).filter((record) => Number(record.grade) === Number(grade))
  // The spread has to come first: it brings the scope and label of a class report, which the
  // members after it replace.
  return {
    ...withClassesAndSexes(records, meta, options),
    scope: 'grade',
    label: gradeLabel(grade ?? ''),
    grade: Number(grade),
  }
}

export function schoolReport(records: Records, meta?: Meta, options?: ReportOptions): FitnessScopeReport {
  return {
    ...withClassesAndSexes(listOf(records), meta, options),
    scope: 'school',
    label: meta?.school || '全校',
    grades: gradeGroups(listOf(records), options?.scheme),
  }
}

function withClassesAndSexes(
  records: readonly AnalysisRecord[],
  meta: Meta,
  options?: ReportOptions,
): FitnessScopeReport {
  // A record whose gender is neither 1 nor 2 is in neither row, so the two rows can add up to less
  // than the summary.
  const ofSex = (sex: number) => records.filter(({ gender }) => gender === sex)
  return {
    ...classReport(records, null, meta, options),
    classes: classGroups(records, options?.scheme),
    gender: [1, 2].map((sex) => ({ ...rates(ofSex(sex), options?.scheme), gender: genderWord(sex) })),
  }
}

/** One item across grades and classes. */
export function projectReport(
  all: Records,
  key?: ItemKey | null,
  meta?: Meta,
  options?: ReportOptions,
): FitnessItemReport {
  // Without a key the report falls back to the 50 m run.
  const itemKey = key || 'run_50m_s'
  // Grades are compared as text, in the form that gradeGroups uses for its keys. An unset grade
  // keeps all records.
  const records = listOf(all).filter(
    ({ grade }) => !isSet(options?.grade) || textOf(grade) === textOf(options.grade),
  )
  const rowIn = (items: readonly FitnessItemStat[]) => items.find((item) => item.key === itemKey)
  // A group in which nobody has a grade for the item stays in the list with item undefined, so
  // readers must allow for that.
  const withItem = (group: FitnessGroupRow) => ({ ...group, item: rowIn(group.items) })
  const itemName = ITEM_NAMES[itemKey] ?? itemKey
  return {
    scope: 'item',
    itemKey,
    itemName,
    label: itemName,
    meta,
    summary: rowIn(itemStats(records)) ?? null,
    byGrade: gradeGroups(records, options?.scheme).map(withItem),
    byClass: classGroups(records, options?.scheme).map(withItem),
  }
}

/** The first student of that name. Whoever holds the record hands it in instead, and keeps namesakes apart. */
export function personReport(
  records: Records,
  name: string | undefined,
  classText?: string | null,
  meta?: Meta,
  options?: ReportOptions,
): FitnessPersonReport | MissingPerson {
  // An empty name finds nobody, not even a record without a name. The class narrows the search
  // only when it is given.
  const record = listOf(records).find(
    ({ match, class_text }) => name && match?.name === name && (!classText || class_text === classText),
  )
  return record
    ? personReportFromRecord(record, meta, options)
    : { scope: 'person', missing: true, name: name ?? '' }
}

export function personReportFromRecord(
  record: AnalysisRecord | null | undefined,
  meta?: Meta,
  options?: ReportOptions,
): FitnessPersonReport | MissingPerson {
  if (!record) return { scope: 'person', missing: true, name: '' }
  // The scheme is settled once and passed on to the flags, the total and the summary, so all of
  // them speak of the same one even when the caller asked for none.
  const scheme = analysisSchemeOf(record, options?.scheme)
  const { flags, itemFail, pending } = riskFlags(record, scheme)
  // The items are those the record has an entry for, in the order of ITEM_KEYS, whether or not
  // they were scored. The summary covers this single record, so its n is 1 or 0.
  return {
    scope: 'person',
    name: textOf(record.match?.name) || '未命名',
    classText: textOf(record.class_text),
    grade: record.grade,
    gender: genderWord(record.gender),
    meta,
    record,
    scheme,
    total: totalOf(record, scheme),
    items: ITEM_KEYS.filter((key) => record.items?.[key]).map((key) => personItem(record, key)),
    summary: rates([record], scheme),
    flags,
    itemFail,
    bmi: bmiWordOf(record),
    pending,
  }
}

function personItem(record: AnalysisRecord, key: ItemKey): PersonItem {
  // Raw and value are read from the item directly, score and grade only if the item is not held. A
  // held result therefore still shows what was measured, but no judgement on it.
  const { raw = null, value = null } = record.items?.[key] ?? {}
  const { score = null, grade = null } = unheldItem(record, key) ?? {}
  // A raw result of 0 is shown as such; value steps in only when raw is null.
  return { key, name: ITEM_NAMES[key], raw, value, display: fmtRaw(key, raw ?? value), score, grade }
}

/** The report of the scope that the options name; the school's when they name none. */
export function snapshot(records: Records, meta?: Meta, options: ReportOptions = {}) {
  // An unknown scope is treated like a missing one and gives the school report.
  switch (options.scope) {
    case 'class':
      return classReport(records, options.classText, meta, options)
    case 'grade':
      return gradeReport(records, options.grade, meta, options)
    case 'person':
      return personReport(records, options.name, options.classText, meta, options)
    case 'item':
      return projectReport(records, options.itemKey, meta, options)
    default:
      return schoolReport(records, meta, options)
  }
}
