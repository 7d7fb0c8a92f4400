/*
 * Turns lists of fitness records into counts, shares and averages: for the total grade, for each
 * item and for the BMI words. Those figures are worked out for any list of records; the class and
 * grade groupings split the records by a text key, sort the keys and run the same three summaries
 * on every group, so a group row and a whole report count alike. No state is kept between calls.
 * Records whose total is pending stay visible as a number of their own but enter no rate.
 */
import { groupBy } from '../../../kit/group-by.ts'
import { listOf, textOf } from '../../../kit/plain-data.ts'
import { byCodeUnits } from '../../../kit/text/by-code-units.ts'
import { countOf, shareOf } from '../../fitness/analysis/figures.ts'
import { type AnalysisRecord, type Records, unheldItem } from '../../fitness/analysis/record.ts'
import { type AskedScheme, analysisSchemeOf, analysisTotalPending } from '../../fitness/analysis/totals.ts'
import { BMI_MAP, type BmiWord, type ItemKey } from '../../fitness/items.ts'
import type { FitnessTotal } from '../../fitness/record.ts'
import { itemStatRow } from '../../fitness/report/stat-rows.ts'
import { toTenth } from '../../fitness/rounding.ts'
import { anomalyPending } from '../../fitness/scoring/plausibility.ts'
import { gradeLabel, ITEM_KEYS, ITEM_NAMES } from './names.ts'

export interface FitnessRateSummary {
  /** Records with a total grade: the denominator of every rate. */
  n: number
  ex: number
  good: number
  pass: number
  fail: number
  pending: number
  scoreSum: number
  /**
   * Graded records that also carry a score. It can be smaller than n, and avgScore divides by this
   * one.
   */
  scoreN: number
  /** 优 and 良. */
  yRate: number | null
  /** All who passed. */
  okRate: number | null
  /** The share of 及 alone, not the pass rate. */
  passRate: number | null
  avgScore: number | null
  /**
   * True from 8 graded records on; pending ones do not help to reach it.
   */
  sampleOk: boolean
}

export interface FitnessItemStat {
  key: ItemKey
  name: string
  n: number
  ex: number
  exRate: number
  good: number
  goodRate: number
  pass: number
  passRate: number
  fail: number
  failRate: number
  yl: number
  ylRate: number
  ok: number
  okRate: number
  avgScore: number
}

export type BmiDistribution = Record<BmiWord | 'n' | 'invalid', number> &
  Record<`${BmiWord}Rate` | 'abnormalRate', number | null>

/** Here `n` is the size of the group; the graded are `n - pending`. */
export interface FitnessGroupRow extends FitnessRateSummary {
  key: string
  label: string
  items: FitnessItemStat[]
  bmi: BmiDistribution
  _records: AnalysisRecord[]
}

const SMALLEST_SAMPLE = 8

/** The total under the record's one scheme, or an empty one. No other scheme ever stands in. */
export function totalOf(record: AnalysisRecord | null | undefined, asked?: AskedScheme): FitnessTotal {
  // An empty object instead of null lets callers destructure grade and score without a check.
  if (!record || analysisTotalPending(record, asked)) return {}
  const total = record.total?.[analysisSchemeOf(record, asked)]
  // The comparison with null keeps a score of 0. A total with a score but no grade is handed on
  // too, and it is for the caller to decide whether that counts.
  return total && (total.grade || total.score != null) ? total : {}
}

export function rates(records: Records, scheme?: AskedScheme): FitnessRateSummary {
  const totals = listOf(records).map((record) => totalOf(record, scheme))
  // The grade alone decides: a total that has only a score is pending here, and its score stays
  // out of the sum.
  const graded = totals.filter(({ grade }) => grade)
  const count = (word: string) => countOf(graded, ({ grade }) => grade === word)
  const [n, ex, good, pass] = [graded.length, count('优'), count('良'), count('及')]
  const scores = graded.filter(({ score }) => score != null).map(({ score }) => Number(score))
  const scoreSum = compensatedSum(scores)
  // fail is the remainder, so any grade word besides 优, 良 and 及 lands there and the four counts
  // add up to n. With 10 graded as 2, 3 and 4, fail is 1.
  return {
    n,
    ex,
    good,
    pass,
    fail: n - ex - good - pass,
    pending: totals.length - n,
    scoreSum,
    scoreN: scores.length,
    yRate: shareOf(ex + good, n),
    okRate: shareOf(ex + good + pass, n),
    passRate: shareOf(pass, n),
    avgScore: scores.length > 0 ? toTenth(scoreSum / scores.length) : null,
    sampleOk: n >= SMALLEST_SAMPLE,
  }
}

/** Over a whole school the residue of plain adding can tip the rounded average. */
function compensatedSum(values: readonly number[]): number {
  let sum = 0
  let lost = 0
  for (const value of values) {
    const step = value - lost
    const next = sum + step
    // What the addition rounded away, with its sign turned, to be given back in the next step.
    // Adding 1 to 1e16 leaves the sum at 1e16 and sets lost to -1; the next 1 then becomes a step
    // of 2, which does reach the sum. Rewriting this as plain algebra would always give 0.
    lost = next - sum - step
    sum = next
  }
  return sum
}

/** A row for each item that somebody has a grade in. Held values count nowhere. */
export function itemStats(records: Records): FitnessItemStat[] {
  return ITEM_KEYS.flatMap((key) => {
    const counted = listOf(records).filter((record) => unheldItem(record, key))
    const [ex, exRate, good, goodRate, pass, passRate, fail, failRate, yl, ylRate, ok, okRate, n, avgScore] =
      itemStatRow(counted, key)
    // An item without a graded result gets no row at all, so readers must look rows up by key and
    // not by position.
    if (n === 0) return []
    const name = ITEM_NAMES[key]
    return {
      key,
      name,
      n,
      ex,
      exRate,
      good,
      goodRate,
      pass,
      passRate,
      fail,
      failRate,
      yl,
      ylRate,
      ok,
      okRate,
      avgScore,
    }
  })
}

export function bmiStats(records: Records): BmiDistribution {
  const counts = { 低体重: 0, 正常: 0, 超重: 0, 肥胖: 0, n: 0, invalid: 0 }
  for (const { items } of listOf(records)) {
    const bmi = items?.bmi
    const word = Object.values(BMI_MAP).find((known) => known === bmi?.grade)
    // A held value or an unknown grade word counts as invalid, but only if something was measured.
    // A record with neither raw nor value is left out of both numbers.
    if (word && !anomalyPending(bmi)) {
      counts[word] += 1
      counts.n += 1
    } else if (bmi?.raw != null || bmi?.value != null) counts.invalid += 1
  }
  // The shares are taken of n, which leaves the invalid out. With n 10 and 6 of them 正常,
  // abnormalRate is the share of 4 in 10.
  return {
    ...counts,
    低体重Rate: shareOf(counts.低体重, counts.n),
    正常Rate: shareOf(counts.正常, counts.n),
    超重Rate: shareOf(counts.超重, counts.n),
    肥胖Rate: shareOf(counts.肥胖, counts.n),
    abnormalRate: shareOf(counts.n - counts.正常, counts.n),
  }
}

/** The class that a record is counted in. */
export function classOf(record: AnalysisRecord): string {
  return textOf(record.class_text) || '未分班'
}

export function classGroups(records: readonly AnalysisRecord[], scheme: AskedScheme): FitnessGroupRow[] {
  return groupSummary(groupBy(records, classOf), scheme, (key) => key)
}

/** Records without a grade are in none of them. */
export function gradeGroups(records: readonly AnalysisRecord[], scheme: AskedScheme): FitnessGroupRow[] {
  const groups = groupBy(records, ({ grade }) => textOf(grade))
  // Records without a grade were collected under the empty key; without this they would form a
  // group of their own.
  groups.delete('')
  return groupSummary(groups, scheme, gradeLabel)
}

function groupSummary(
  groups: ReadonlyMap<string, AnalysisRecord[]>,
  scheme: AskedScheme,
  labelOf: (key: string) => string,
): FitnessGroupRow[] {
  // The order of the members below matters: n from the rates is the graded count and is replaced
  // by the group size, while the shares keep the graded denominator. Two members with one pending
  // give n 2, pending 1 and rates over 1.
  return [...groups]
    .sort(([one], [other]) => byKey(one, other))
    .map(([key, members]) => ({
      ...rates(members, scheme),
      n: members.length,
      key,
      label: labelOf(key),
      items: itemStats(members),
      bmi: bmiStats(members),
      _records: members,
    }))
}

/** Numbers first and ascending, then texts. */
function byKey(one: string, other: string): number {
  // Keys that are no finite number share one huge rank, so their difference is 0 and the code
  // units decide. Thus 9 comes before 10, and 八1 after both.
  const rank = (key: string) => (Number.isFinite(Number(key)) ? Number(key) : Number.MAX_VALUE)
  return rank(one) - rank(other) || byCodeUnits(one, other)
}
