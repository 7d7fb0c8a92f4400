/*
 * Scores a batch of students and derives the statistics for the batch, its items and its classes.
 * analyze checks the items, settles the scheme and has one result made per student; all later
 * figures are computed from those results. A student whose total is null counts as pending and
 * stays out of averages and rates. Old-style bands decide the levels when the scheme's mode is
 * legacy, and the scheme's own lines do so otherwise.
 */
import { fieldsOf, listOf } from '../../../kit/plain-data.ts'
import { type FinalItem, weighsHundred } from './item.ts'
import { type LegacyBands, level, normBands } from './legacy-bands.ts'
import { type LevelLine, type LevelLines, reaches } from './level-lines.ts'
import { type FinalScheme, normalizeScheme, schemeLevel, usesWeights } from './scheme.ts'
import { OUT_OF_RANGE, resultOf, type StudentResult, type Totalling } from './student-result.ts'
import { validateItems } from './validate-items.ts'
import { meanOf, roundTo, sumOf } from './values.ts'

export interface FinalAnalysis {
  items: FinalItem[]
  students: StudentResult[]
  summary: FinalSummary
  itemStats: ItemStat[]
  classStats: ClassStat[]
  /**
   * The legacy bands in legacy mode, otherwise the lines of the scheme, which may be null.
   */
  bands: LegacyBands | LevelLines | null
  scheme: FinalScheme
}

export interface FinalSummary {
  total: number
  /** Students with a total. */
  valid: number
  pending: number
  average: number | null
  /** Fractions of the valid students; null where the line is not set. */
  excellentRate: number | null
  passRate: number | null
  maxTotal: number
  /**
   * A percentage of maxTotal with one decimal, unlike the two rates above, which are fractions.
   */
  averageRate: number | null
  counts: Record<'优秀' | '良好' | '及格' | '待提升' | '未达已设等级', number>
  invalidValues: number
  /** The weights are needed and not complete, so nobody has a total. */
  configurationPending: boolean
}

export interface ItemStat extends Pick<FinalItem, 'name' | 'maxScore' | 'weight'> {
  /** Valid scores, also those of students whose total is pending. */
  n: number
  averageRate: number | null
  /**
   * Counts scores outside the item's range; a score that is simply absent is not among them.
   */
  invalid: number
}

export interface ClassStat {
  className: string
  valid: number
  pending: number
  average: number | null
  averageRate: number | null
}

/** Totals, levels and statistics of a batch. `bands` count only where there is no scheme. */
export function analyze(items: unknown, students: unknown, bands?: unknown, scheme?: unknown): FinalAnalysis {
  // Incomplete weights are let through here, so that they can be reported as configurationPending.
  const checked = validateItems(items, { allowPartialWeights: true })
  const normal = normalizeScheme(checked, scheme)
  const legacy = normal.mode === 'legacy' ? normBands(bands) : null
  // The sum alone is not enough: weights of 100 and 0 add up but fail, because every item needs a
  // share above 0.
  const weighted = checked.every(({ weight }) => (weight ?? 0) > 0) && weighsHundred(checked)
  const totalling: Totalling = {
    items: checked,
    scheme: normal,
    configurationPending: usesWeights(normal.mode) && !weighted,
    // Hides from the scoring of a single student which of the two kinds of bands is in force.
    levelOf: (total) => (legacy ? level(total, legacy) : schemeLevel(total, normal)),
  }
  // Students are numbered from 1 in the order given.
  const results = listOf(students).map((student, place) => resultOf(fieldsOf(student), place + 1, totalling))
  const itemStats = checked.map((item) => itemStatOf(item, results))
  return {
    items: checked,
    students: results,
    summary: {
      ...summaryOf(results, normal, legacy),
      invalidValues: sumOf(itemStats.map(({ invalid }) => invalid)),
      configurationPending: totalling.configurationPending,
    },
    itemStats,
    classStats: classStatsOf(results, normal.maxTotal),
    bands: legacy ?? normal.bands,
    scheme: normal,
  }
}

function summaryOf(results: readonly StudentResult[], scheme: FinalScheme, legacy: LegacyBands | null) {
  const totals = totalsOf(results)
  const average = meanOf(totals)
  const count = (name: string) => results.filter((result) => result.level === name).length
  const rateAt = (key: 'excellent' | 'pass') => {
    // A legacy threshold is a bare number, so it is wrapped as an "at least" line and both kinds
    // go through the same comparison. Without a line or without totals the rate is null, not 0;
    // three of four totals on or above it give 0.75.
    const line: LevelLine | undefined = legacy ? { value: legacy[key], op: 'gte' } : scheme.bands?.[key]
    return line && totals.length > 0
      ? totals.filter((total) => reaches(total, line)).length / totals.length
      : null
  }
  return {
    total: results.length,
    valid: totals.length,
    pending: results.length - totals.length,
    average,
    excellentRate: rateAt('excellent'),
    passRate: rateAt('pass'),
    maxTotal: scheme.maxTotal,
    averageRate: percentOf(average, scheme.maxTotal),
    counts: {
      优秀: count('优秀'),
      良好: count('良好'),
      及格: count('及格'),
      待提升: count('待提升'),
      未达已设等级: count('未达已设等级'),
    },
  }
}

function itemStatOf({ name, maxScore, weight }: FinalItem, results: readonly StudentResult[]): ItemStat {
  // An invalid score is recognised by this exact text in the student's missing list, so it has to
  // be built just as it was when the entry was written.
  const outOfRange = name + OUT_OF_RANGE
  const rates: number[] = []
  let invalid = 0
  for (const { scoring_trace, missing } of results) {
    const entry = scoring_trace.find((traced) => traced.name === name)
    // Scores become percentages of the full score before they are averaged: 18 of 20 counts as 90.
    // This uses the traced entry, so a student whose total is pending still contributes.
    if (entry) rates.push((entry.score / entry.maxScore) * 100)
    else if (missing.includes(outOfRange)) invalid++
  }
  return { name, maxScore, weight, n: rates.length, averageRate: meanOf(rates), invalid }
}

function classStatsOf(results: readonly StudentResult[], maxTotal: number): ClassStat[] {
  const classes = new Map<string, StudentResult[]>()
  for (const result of results) {
    const members = classes.get(result.className)
    if (members) members.push(result)
    else classes.set(result.className, [result])
  }
  // Sorted by character code, which does not depend on the locale. Map keys are distinct, so the
  // comparison needs no case for equal names.
  return [...classes]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([className, members]) => {
      const totals = totalsOf(members)
      const average = meanOf(totals)
      return {
        className,
        valid: totals.length,
        pending: members.length - totals.length,
        average,
        averageRate: percentOf(average, maxTotal),
      }
    })
}

function totalsOf(results: readonly StudentResult[]): number[] {
  // A total of 0 is valid and stays in; just null is left out.
  return results.map(({ total }) => total).filter((total) => total !== null)
}

function percentOf(average: number | null, maxTotal: number): number | null {
  // An average of 50 out of 60 gives 83.3.
  return average === null ? null : roundTo((average / maxTotal) * 100, 1)
}
