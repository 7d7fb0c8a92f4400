/*
 * Builds the table row of one item in a final batch, from the raw entries alone or with the
 * engine's statistics. The scored path starts from the unscored row, replaces its counts and adds
 * averages only if the engine has a rate for the item. Scores and raw results are looked up per
 * student under the item's name.
 */
import { entryOf, isBlank, textOf } from '../../../../kit/plain-data.ts'
import type { FinalAnalysis } from '../../../final/scoring/analysis.ts'
import { numberOf } from '../../../final/scoring/values.ts'
import { countOf } from '../../../fitness/analysis/figures.ts'
import { toHundredth, toTenth } from '../../../fitness/rounding.ts'
import type { FeedFinalItem, FeedFinalStudent } from '../../feed/feed.ts'

export interface FinalItemRow {
  name: string
  unit: string
  maxScore: number | null
  weight: number | null
  /** Valid scores. */
  n: number
  nRaw: number
  /** Scores outside 0 to the maximum. */
  invalid: number
  /** Something was entered that is no score yet. */
  pending: number
  missing: number
  avgScore: number | null
  /** In percent of the maximum. */
  scoreRate: number | null
  /** The average's share of the total, in points. */
  contribution: number | null
  direction: 'lower_is_better' | 'higher_is_better'
}

const TIME_UNITS = ['秒', '分.秒', 's', 'minsec']

/** An item of a batch whose settings allow no scoring: only who has a raw result is known. */
export function unscoredRow(item: FeedFinalItem, students: readonly FeedFinalStudent[]): FinalItemRow {
  const unit = textOf(item.unit)
  // Every raw result counts as pending here, so `pending` and `missing` add up to the number of
  // students.
  const nRaw = countOf(students, (student) => hasRaw(student, item))
  return {
    name: item.name,
    unit,
    maxScore: positive(item.maxScore),
    weight: positive(item.weight),
    n: 0,
    nRaw,
    invalid: 0,
    pending: nRaw,
    missing: students.length - nRaw,
    avgScore: null,
    scoreRate: null,
    contribution: null,
    direction: TIME_UNITS.includes(unit) ? 'lower_is_better' : 'higher_is_better',
  }
}

export function scoredRow(
  item: FeedFinalItem,
  students: readonly FeedFinalStudent[],
  engine: FinalAnalysis,
): FinalItemRow {
  // The match uses the trimmed name, while the lookups in students' scores use the name as it
  // stands. Without a match `n` is 0 and the averages stay null.
  const stat = engine.itemStats.find(({ name }) => name === textOf(item.name).trim())
  const [max, weight, n] = [Number(item.maxScore), numberOf(item.weight), stat?.n ?? 0]
  let invalid = 0
  let pending = 0
  for (const student of students) {
    const entered = entryOf(student.scores, item.name)
    const score = numberOf(entered)
    // Counts text that gives no number, and also a blank score beside a raw result. Pending and
    // invalid exclude each other, since one needs a null score and the other a number.
    if (score === null && (!isBlank(entered) || hasRaw(student, item))) pending += 1
    if (score !== null && (score < 0 || score > max)) invalid += 1
  }
  // What is left over: 30 students with n 24, 1 invalid and 2 pending leave 3. `n` comes from the
  // engine and the rest is counted here, so the result is held at 0 or more.
  const missing = Math.max(0, students.length - n - invalid - pending)
  const row = { ...unscoredRow(item, students), maxScore: max, weight, n, invalid, pending, missing }
  const rate = stat?.averageRate
  // The loose comparison catches both an absent statistic and a null rate. A rate of 0 passes and
  // yields real zeros.
  if (rate == null) return row
  return {
    ...row,
    avgScore: toHundredth((rate * max) / 100),
    scoreRate: toTenth(rate),
    contribution: toTenth(contributionOf(rate / 100, max, weight ?? 0, engine)),
  }
}

/**
 * With a share of 0.8, a maximum of 20 gives 16 under `sum`. Under `average`, a `maxTotal` of 100
 * over 5 items also gives 16. A weight of 20 gives 16 under `legacy`, and in the remaining case
 * 19.2 if `maxTotal` is 120.
 */
function contributionOf(
  share: number,
  max: number,
  weight: number,
  { scheme, items }: FinalAnalysis,
): number {
  if (scheme.mode === 'sum') return share * max
  if (scheme.mode === 'average') return (share * scheme.maxTotal) / items.length
  return scheme.mode === 'legacy' ? share * weight : (share * weight * scheme.maxTotal) / 100
}

const hasRaw = (student: FeedFinalStudent, item: FeedFinalItem) => !isBlank(entryOf(student.raws, item.name))

/** A setting that is a number above 0; else null. */
export function positive(value: unknown): number | null {
  const number = numberOf(value)
  return number !== null && number > 0 ? number : null
}
