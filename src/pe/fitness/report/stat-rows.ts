/*
 * Turns the results of a group of students into one row of figures, for a single test item or for
 * the total under a scheme. Both ways in pick out one result per record and hand the list to the
 * same counting function. Records without a result stay in the list as undefined and fall out of
 * the counts there.
 */
import { sumOf } from '../../../kit/numbers.ts'
import type { ItemKey, Scheme } from '../items.ts'
import type { FitnessRecord, FitnessTotal } from '../record.ts'
import { toHundredth } from '../rounding.ts'

/** Counts, each followed by its share of the graded as a fraction of 1; then the graded and the mean score. */
export type StatRow = [
  excellent: number,
  excellentShare: number,
  good: number,
  goodShare: number,
  pass: number,
  passShare: number,
  fail: number,
  failShare: number,
  goodOrBetter: number,
  goodOrBetterShare: number,
  passOrBetter: number,
  passOrBetterShare: number,
  graded: number,
  mean: number,
]

export function itemStatRow(records: readonly FitnessRecord[], item: ItemKey): StatRow {
  return statRow(records.map((record) => record.items?.[item]))
}

export function totalStatRow(records: readonly FitnessRecord[], scheme: Scheme): StatRow {
  return statRow(records.map((record) => record.total?.[scheme]))
}

/** A count and its share of a whole; of nothing it is 0. */
export function withShare(count: number, whole: number): [count: number, share: number] {
  // 3 of 4 gives 0.75. The test for 0 keeps NaN out of the sheet when nobody was graded.
  return [count, whole ? count / whole : 0]
}

function statRow(results: readonly (FitnessTotal | undefined)[]): StatRow {
  const count = (word: string) => results.filter((result) => result?.grade === word).length
  const [excellent, good, pass, fail] = [count('优'), count('良'), count('及'), count('不及')]
  // Results with none of the four grade words are not in this number, so the first four shares add
  // up to 1 whenever somebody was graded.
  const graded = excellent + good + pass + fail
  // The mean divides by the number of scores, not by `graded`; a score of 0 is kept and counts.
  const scores = results.map((result) => result?.score).filter((score) => score != null)
  const sum = sumOf(scores)
  return [
    ...withShare(excellent, graded),
    ...withShare(good, graded),
    ...withShare(pass, graded),
    ...withShare(fail, graded),
    ...withShare(excellent + good, graded),
    ...withShare(excellent + good + pass, graded),
    graded,
    scores.length > 0 ? toHundredth(sum / scores.length) : 0,
  ]
}
