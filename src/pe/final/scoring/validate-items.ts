/*
 * Checks a list of exam items and gives them back normalised, or stops at the first fault with a
 * coded `StandardError`. Each entry is normalised and then tested for completeness, a name of its
 * own, a well-formed table and scores that suit the item. Tables are looked at twice: as handed in
 * for their shape, then as normalised for range and order. The total of the weights comes last
 * because it needs the whole list.
 */
import { type Fields, fieldsOf, isMap, listOf, trimmed } from '../../../kit/plain-data.ts'
import { gradeConflicts, laddersOf, type Rung, SEX_KEYS } from './conversion-table.ts'
import { type FinalItem, isInRange, normalizeItem, weighsHundred } from './item.ts'
import { StandardError } from './standard-error.ts'
import { isLowerBetter } from './units.ts'
import { numberOf } from './values.ts'

export interface ItemAllowances {
  /** Weights may be missing, zero, or not add up to 100. */
  allowPartialWeights?: boolean
  /** A measured item may still wait for its table and full score. */
  allowPendingRaw?: boolean
}

/** The normalised items in their order; throws a `StandardError` at the first fault. */
export function validateItems(items: unknown, options?: ItemAllowances | null): FinalItem[] {
  if (listOf(items).length === 0) throw new StandardError('empty-items')
  const allowed = options ?? {}
  const checked = new Map<string, FinalItem>()
  for (const given of listOf(items).map(fieldsOf)) {
    const item = normalizeItem(given)
    if (!isComplete(item, given, allowed)) throw new StandardError('invalid-item')
    if (checked.has(item.name)) throw new StandardError('duplicate-item')
    if (given['table']) checkTableAsGiven(given['table'], item.criterion === 'graded')
    checkScores(item)
    checked.set(item.name, item)
  }
  const valid = [...checked.values()]
  // With partial weights allowed the total is not looked at; each weight was still tested for
  // being negative.
  if (!allowed.allowPartialWeights && !weighsHundred(valid)) throw new StandardError('weight-total')
  return valid
}

function isComplete({ name, maxScore, weight }: FinalItem, given: Fields, allowed: ItemAllowances): boolean {
  // Read from `given` because normalising turns a missing full score into null as well; only an
  // explicit null counts as waiting here.
  const awaitsTable = given['criterion'] === 'measure' && given['maxScore'] === null && !given['table']
  const hasFullScore = (maxScore ?? 0) > 0 || (allowed.allowPendingRaw === true && awaitsTable)
  const hasWeight = allowed.allowPartialWeights ? (weight ?? 0) >= 0 : (weight ?? 0) > 0
  return name !== '' && hasFullScore && hasWeight
}

/** Normalising drops bad rows without a word, so they are looked for in what was handed in. */
function checkTableAsGiven(table: unknown, graded: boolean): void {
  if (!isMap(table)) throw new StandardError('invalid-table')
  for (const [sex, rows] of Object.entries(table)) {
    const ladder = listOf(rows).map((row) => readRung(listOf(row), graded))
    if (!SEX_KEYS.some((key) => key === sex) || ladder.length === 0) throw new StandardError('invalid-table')
    // Must be asked before normalising, which keeps just the first row of each grade word and so
    // would hide the second score.
    if (graded && gradeConflicts(ladder).length > 0) throw new StandardError('conflict-grade')
  }
}

function readRung(cells: readonly unknown[], graded: boolean): Rung {
  // A blank grade word becomes null and is refused below, while a measured 0 stays a valid result.
  // The text '8.5' is read as a number, '8.5秒' is not.
  const result = graded ? trimmed(cells[0]) || null : numberOf(cells[0])
  const score = numberOf(cells[1])
  if (cells.length !== 2 || result === null || score === null) throw new StandardError('invalid-table')
  return [result, score]
}

function checkScores(item: FinalItem): void {
  const ladders = laddersOf(item.table).map(([, ladder]) => ladder)
  // `flat()` takes off one level only, so the rungs stay pairs. An item without ladders passes.
  if (!ladders.flat().every(([, score]) => isInRange(score, item))) throw new StandardError('invalid-table')
  if (item.criterion !== 'measure') return
  for (const ladder of ladders) checkOrder(ladder, isLowerBetter(item))
}

/**
 * Compares each rung with the one before it, for thresholds that rise along the ladder. Where
 * lower is better, [8.5, 90] then [9, 80] passes, and [8.5, 80] then [9, 90] is non-monotonic.
 * Equal scores side by side are accepted either way.
 */
function checkOrder(ladder: readonly Rung[], lowerBetter: boolean): void {
  ladder.forEach(([threshold, score], place) => {
    const before = ladder[place - 1]
    if (!before || before[1] === score) return
    // Asked before the direction, so that one threshold with two scores is reported as a conflict
    // and not as a wrong order.
    if (before[0] === threshold) throw new StandardError('conflict-table')
    if (lowerBetter ? score > before[1] : score < before[1]) throw new StandardError('non-monotonic-table')
  })
}
