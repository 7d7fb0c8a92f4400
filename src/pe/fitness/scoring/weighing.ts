import { type GradeWord, type ItemKey, keysOf, type Sex } from '../items.ts'
import type { SchemeWeights, Weights } from '../tables/derive-data.ts'

/** The weight set that holds for a sex. */
export function weightsOf(scheme: SchemeWeights, sex: Sex): Weights {
  if (!('male' in scheme)) return scheme
  return sex === 1 ? scheme.male : scheme.female
}

/**
 * The weighted sum of the item scores, and the items that lack one. Items are added in the set's order:
 * results near a grade band must come out the same to the last digit each time they are scored.
 */
export function weigh(
  weights: Weights,
  items: Readonly<Partial<Record<ItemKey, { readonly score?: number | null }>>>,
): { sum: number; missing: ItemKey[] } {
  const missing: ItemKey[] = []
  let sum = 0
  for (const item of keysOf(weights)) {
    const score = items[item]?.score
    if (score == null) missing.push(item)
    else sum += score * (weights[item] ?? 0)
  }
  return { sum, missing }
}

/** The grade word of a score by the lowest scores of 优, 良 and 及. */
export function gradeByBands(score: number, [best = 0, good = 0, pass = 0]: readonly number[]): GradeWord {
  if (score >= best) return '优'
  if (score >= good) return '良'
  return score >= pass ? '及' : '不及'
}
