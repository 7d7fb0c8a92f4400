/*
 * Scores one student's new measurement and totals by a rule snapshot. The snapshot is checked
 * first, then the input is read against its rules, the measurement is scored on its ladder, and
 * the bonus and weighted totals follow from the updated items. Exempt and intermediate students
 * get blocked totals instead. The result is frozen throughout, and a set of snapshots already
 * verified is the one piece of state kept between calls.
 */
import { deepFreeze, isDataMember, isPlainObject } from '../../../kit/plain-data.ts'
import { entriesOf, type GradeWord, type ItemKey, type MeasuredItem, type Scheme } from '../items.ts'
import { toHundredth } from '../rounding.ts'
import { bonusSum, nationalBonusParts, primaryBonus } from '../scoring/bonus.ts'
import { type LadderRules, scoreOnLadder } from '../scoring/ladder-score.ts'
import { gradeByBands, weigh, weightsOf } from '../scoring/weighing.ts'
import { type BoundFitnessInput, checkedFields, readBoundInput } from './bound-input.ts'
import { type AlgorithmVersion, type FitnessRuleSnapshot, type FitnessRules, PACKAGE_KEY } from './rules.ts'

export interface BoundItemResult {
  item: MeasuredItem
  raw: number
  score: number
  grade: GradeWord
  /** The threshold that decided, or null. */
  threshold: number | null
}

export type BoundTotal =
  | { status: 'blocked'; reason: 'exempt' | 'intermediate' }
  | { status: 'incomplete'; missing: ItemKey[] }
  | { status: 'computed'; score: number; grade: GradeWord; bonus: number }

/**
 * `item` is null when there was no change to score and for exempt students. `totals` has one entry
 * for each scheme that the grade has weights for.
 */
export interface BoundFitnessResult {
  readonly item: Readonly<BoundItemResult> | null
  readonly totals: Readonly<Partial<Record<Scheme, Readonly<BoundTotal>>>>
}

/** How each version of the rules reads a ladder; what was scored under one must score so again. */
const LADDER_RULES: Readonly<Record<AlgorithmVersion, LadderRules>> = {
  'fitness-rules-algorithm@1': { topAnchor: false, timed: false },
  'fitness-rules-algorithm@2': { topAnchor: true, timed: false },
  'fitness-rules-algorithm@3': { topAnchor: true, timed: true },
}

/**
 * Scores one student by a verified rule snapshot and nothing else, so that the same snapshot and input give
 * the same result on any device at any time. Throws at the first thing that is wrong.
 */
export function calculateBoundFitness(
  ruleSnapshot: FitnessRuleSnapshot,
  input: BoundFitnessInput,
): BoundFitnessResult {
  const rule = rulesOf(ruleSnapshot)
  const { gender, grade, state, change, items } = readBoundInput(rule, input)
  // A grade without weights yields no schemes, and so an empty `totals`.
  const schemes = entriesOf(rule.derive.weights[grade] ?? {})
  const totalsOf = (total: (scheme: (typeof schemes)[number][1]) => BoundTotal) =>
    Object.fromEntries(schemes.map(([scheme, weights]) => [scheme, total(weights)]))

  // The change was already read and checked by now, so a bad one throws even for an exempt
  // student, but it is not scored.
  if (state === 'exempt') {
    return deepFreeze({ item: null, totals: totalsOf(() => ({ status: 'blocked', reason: state })) })
  }

  let item: BoundItemResult | null = null
  if (change) {
    const { score, threshold } = scoreOnLadder(
      change.ladder,
      change.value,
      LADDER_RULES[rule.algorithmVersion],
    )
    const word = gradeByBands(score, rule.derive.itemGradeBands)
    item = { item: change.item, raw: change.value, score, grade: word, threshold }
    // Replaces any earlier result of this item, and must come before the bonus and the weighing,
    // which read `items`. The caller's object is untouched because the items were copied on
    // reading.
    items[change.item] = { raw: change.value, score }
  }
  // Comes after the scoring, so that an intermediate student still gets the item's score; only the
  // totals are blocked.
  if (state === 'intermediate') {
    return deepFreeze({ item, totals: totalsOf(() => ({ status: 'blocked', reason: state })) })
  }

  // Worked out once and added to the total of every scheme. From grade 7 it needs the ladders of
  // the student's sex and grade, below that only the derivation data.
  const bonus =
    grade >= 7
      ? bonusSum(nationalBonusParts(rule.derive, gender, rule.lookup.tables[gender][grade], items))
      : primaryBonus(rule.derive, gender, grade, items)
  const totals = totalsOf((weights) => {
    const { sum, missing } = weigh(weightsOf(weights, gender), items)
    // One missing item is enough: no partial score is given, and the missing ones are listed.
    if (missing.length) return { status: 'incomplete', missing }
    const exact = sum + bonus
    // The grade is taken from the exact sum, not the rounded one: 89.996 is shown as 90 but graded
    // as 89.996.
    const word = gradeByBands(exact, rule.derive.totalGradeBands)
    return { status: 'computed', score: toHundredth(exact), grade: word, bonus }
  })
  return deepFreeze({ item, totals })
}

/** Frozen throughout, a snapshot that was found sound stays so. */
const known = new WeakSet<object>()

function rulesOf(snapshot: unknown): FitnessRules {
  if (!isPlainObject(snapshot)) throw new TypeError('fixed rule snapshot required')
  // The full check walks the whole snapshot, so it is made once per object; an equal copy is
  // another object and is checked anew.
  if (!known.has(snapshot)) {
    const { key, canonical, rule } = checkedFields(snapshot, 'ruleSnapshot', ['key', 'canonical', 'rule'])
    const named = typeof key === 'string' && PACKAGE_KEY.test(key) && isPlainObject(rule)
    // `canonical` must be exactly what the rule serialises to, so even members held in another
    // order are refused.
    if (!named || !isFixed(snapshot) || jsonOf(rule) !== canonical) {
      throw new TypeError('fixed rule snapshot required')
    }
    // Reached only after every check has passed; adding it sooner would let a refused snapshot
    // through on the next call.
    known.add(snapshot)
  }
  return snapshot['rule'] as FitnessRules
}

/** Whether nothing in a value can change or be computed on access. */
function isFixed(value: object): boolean {
  const holders = new Set([value])
  // A set's loop also visits members added while it runs, so this reaches every nested object, and
  // each once even if the value contains itself.
  for (const holder of holders) {
    // An array's own `length` is not enumerable and would fail the test for data members, so it is
    // left out.
    const names = Reflect.ownKeys(holder).filter((name) => !(Array.isArray(holder) && name === 'length'))
    const stored = names.every((name) => typeof name === 'string' && isDataMember(holder, name))
    // Freezing is shallow, hence the question is put to each holder and not just to the outermost
    // one.
    if (!stored || !Object.isFrozen(holder)) return false
    for (const member of Object.values(holder)) {
      if (typeof member === 'object' && member !== null) holders.add(member)
    }
  }
  return true
}

/** Nothing for a value that contains itself. */
function jsonOf(value: unknown): string | undefined {
  try {
    return JSON.stringify(value)
  } catch {
    return undefined
  }
}
