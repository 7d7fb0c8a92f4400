/*
 * Takes rule packages through their whole life: the built-in one is made, altered copies are
 * verified or refused, and the resulting snapshots score results under three versions of the
 * algorithm. `builtin` is filled by a hook before any test runs, and `changed` and `older` read
 * it, so they may be called only inside hooks and tests. That is why the table of refusals holds
 * functions instead of finished packages.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import { sha256Hex } from '../../../kit/bytes/text-digest.ts'
import { PEFitnessBoundCalculator } from '../fitness-bound-calculator.ts'
import { PEFitnessRulePackage } from '../fitness-rule-package.ts'
import type { BoundFitnessInput } from './bound-input.ts'
import type { FitnessRulePackage, FitnessRuleSnapshot } from './rules.ts'

const { canonicalize, createBuiltinRulePackage, verifyRulePackage } = PEFitnessRulePackage
const { calculateBoundFitness } = PEFitnessBoundCalculator

let builtin: FitnessRulePackage
beforeAll(async () => {
  builtin = await createBuiltinRulePackage()
})

/**
 * Gives any text a matching key without checking it, so that a refusal comes from the content and
 * not from the digest.
 */
const seal = (canonical: string) => ({
  key: `fitness-rule-package:sha256:${sha256Hex(canonical)}`,
  canonical,
})

/** The built-in rules with other members at some paths, or without them, properly sealed. */
function changed(changes: Record<string, unknown>): FitnessRulePackage {
  // Parsing anew gives each call its own copy to alter; the shared `builtin` stays as it was.
  const rule = JSON.parse(builtin.canonical)
  for (const [path, value] of Object.entries(changes)) {
    // Array positions count as names too: `derive/bmiZones/1/1/0/2` ends at the third element of
    // the first zone. The holders on the way must exist, as only the last member can be added.
    const names = path.split('/')
    const last = names.pop() ?? ''
    const holder = names.reduce((outer, name) => outer[name], rule)
    // JSON has no undefined, so it is free to mean removal here.
    if (value === undefined) delete holder[last]
    else holder[last] = value
  }
  // Canonical text again, so that the altered value is the only thing left to refuse.
  return seal(canonicalize(rule))
}

/**
 * Formula version and bands change along with the algorithm: `zeda-formula@2` under algorithm 3 is
 * refused, as the table below shows.
 */
const older = (algorithm: 1 | 2) =>
  changed({
    algorithmVersion: `fitness-rules-algorithm@${algorithm}`,
    'derive/version': 'zeda-formula@2',
    'derive/itemGradeBands': [90, 75, 60],
  })

// Results are bound to this key. When it changes without a new version of the data, a value was touched.
test('the built-in rules have the key that results are bound to', () => {
  expect(builtin.key).toBe(
    'fitness-rule-package:sha256:fd59d7c21af2b79fbe8b7cb51d68b095e8ca30abd7bdbace3e9799d0ebbf9260',
  )
})

// Member names that are whole numbers go in numeric order: 9 stands before 10, though as text "10"
// would sort first. Negative zero is written as 0.
test('canonical text does not depend on the order of writing', () => {
  expect(canonicalize({ b: [-0, 1e21, '"\u0001'], a: null, 10: 0.15, 9: '中' })).toBe(
    '{"9":"中","10":0.15,"a":null,"b":[0,1e+21,"\\"\\u0001"]}',
  )
})

describe('a stored package is refused', () => {
  const loop: unknown[] = []
  loop.push(loop)
  // Each row is sound up to the check it aims at. 350,000 times 中 is 1,050,000 bytes, just over
  // the limit, while the 1,000,000 brackets stay under it and get as far as the member check. The
  // added space is resealed, so only the comparison of texts can object. The doubled `bmi` keeps
  // the list at the five items grade 1 expects, so counting them would not reveal the missing one.
  test.each<[string, () => unknown]>([
    ['invalid package shape', () => ({ ...builtin, more: 1 })],
    ['invalid hash key', () => ({ ...builtin, key: builtin.key.toUpperCase() })],
    ['canonical input too large', () => ({ ...builtin, canonical: '中'.repeat(350_000) })],
    ['invalid canonical JSON', () => ({ ...builtin, canonical: '{' })],
    ['canonical must be JSON object', () => seal('['.repeat(500_000) + ']'.repeat(500_000))],
    ['canonical structure too large', () => changed({ expected: nested(80) })],
    ['circular value', () => seal(canonicalize(loop))],
    ['canonical is not normalized', () => seal(builtin.canonical.replace(',', ', '))],
    [
      'canonical hash mismatch',
      () => ({ ...builtin, canonical: builtin.canonical.replace('[10.2,100]', '[10.25,100]') }),
    ],
    ['unknown field: lookup.more', () => changed({ 'lookup/more': 1 })],
    ['missing required field', () => changed({ 'units/bmi': undefined })],
    [
      'invalid expected items',
      () => changed({ 'expected/1': ['bmi', 'bmi', 'run_50m_s', 'sit_and_reach_cm', 'rope_skip_1min'] }),
    ],
    [
      'invalid lookup ordering',
      () =>
        changed({
          'lookup/tables/1/7/pull_up': [
            [3, 100],
            [1, 60],
            [2, 50],
          ],
        }),
    ],
    ['invalid derive version', () => changed({ 'derive/version': 'zeda-formula@2' })],
    ['invalid BMI zone', () => changed({ 'derive/bmiZones/1/1/0/2': '正常' })],
    ['invalid weight total', () => changed({ 'derive/weights/1/single/bmi': 0.149 })],
    ['invalid weight', () => changed({ 'derive/weights/1/single/bmi': 0 })],
    ['item grade bands must be finite number', () => changed({ 'derive/itemGradeBands/0': '90' })],
  ])('%s', async (message, stored) => {
    // Building runs inside the chain, because some rows fail there already: a circular list cannot
    // be written as text at all. The expected message may be just a part of the actual one.
    await expect(Promise.resolve().then(stored).then(verifyRulePackage)).rejects.toThrow(message)
  })
})

function nested(depth: number): unknown {
  return depth === 0 ? 0 : [nested(depth - 1)]
}

describe('bound scoring', () => {
  const rules = new Map<number, FitnessRuleSnapshot>()
  beforeAll(async () => {
    // The order matters: position plus one becomes the version number under which the tests look
    // the rules up.
    for (const [version, stored] of [older(1), older(2), builtin].entries()) {
      rules.set(version + 1, await verifyRulePackage(stored))
    }
  })

  // The cast lets rows pass wrong values, such as a gender in text. Given `items` replace the
  // empty default as a whole.
  const bound = (input: object, version = 3) =>
    calculateBoundFitness(
      rules.get(version) as FitnessRuleSnapshot,
      {
        gender: 1,
        grade: 1,
        state: 'active',
        items: {},
        ...input,
      } as BoundFitnessInput,
    )

  const run50 = (value: number) => ({ change: { item: 'run_50m_s', value, unit: 's' } })
  const run1000 = { grade: 9, change: { item: 'run_1000m_ms', value: 219_000, unit: 'ms' } }

  // The three pairs are score and threshold under versions 1, 2 and 3. A time of 10.25 lies
  // between the rows 10.2 and 10.3: the older versions grant the faster row, version 3 the slower
  // one with 95. At 219 s the run beats its fastest row, 220 s, which earned nothing before
  // version 2.
  test.each([
    ['between two times', run50(10.25), [100, 10.2], [100, 10.2], [95, 10.3]],
    ['slower than all', run50(13.7), [10, 13.6], [10, 13.6], [0, null]],
    ['faster than the line, with a row at 0', run50(9), [100, 0], [100, 0], [100, 10.2]],
    ['faster than all', run1000, [0, null], [100, 220_000], [100, 220_000]],
  ])('%s, by each version of the rules', (_, input, ...expected) => {
    const results = [1, 2, 3].map((version) => bound(input, version).item)
    expect(results.map((item) => [item?.score, item?.threshold])).toEqual(expected)
  })

  // A score of 78, for example, is 良 with the bands 90, 75, 60 but 及 with 90, 80, 60.
  test('item grades follow the bands of the package', () => {
    const input = { change: { item: 'run_50m_s', value: 10.7, unit: 's' } }
    expect([2, 3].map((version) => bound(input, version).item?.grade)).toEqual(['良', '及'])
  })

  // With 80 everywhere the weighted total is 80 whatever the weights, so any difference comes from
  // the bonus.
  const scores = (...items: string[]) => Object.fromEntries(items.map((item) => [item, { score: 80 }]))
  const primary = scores('bmi', 'vital_capacity_ml', 'run_50m_s', 'sit_and_reach_cm')
  const computed = (bonus: number) => ({
    single: { status: 'computed', score: 80 + bonus, grade: bonus >= 10 ? '优' : '良', bonus },
  })

  // The stored score of 80 counts even where the raw value would earn more; the raw value serves
  // the bonus. A bonus column without a value still displaces the rope count, hence 0 instead of
  // 5.
  test.each([
    ['a rope count', { items: { ...primary, rope_skip_1min: { raw: 120, score: 80 } } }, computed(5)],
    [
      'an empty bonus column',
      { items: { ...primary, rope_skip_1min: { raw: 120, score: 80 }, rope_skip_bonus: {} } },
      computed(0),
    ],
    [
      '10 s faster than full marks',
      {
        grade: 8,
        items: {
          ...primary,
          ...scores('standing_long_jump_cm', 'pull_up'),
          run_1000m_ms: { raw: 220_000, score: 80 },
        },
      },
      computed(2),
    ],
    [
      'no football result',
      { grade: 4, items: { ...primary, ...scores('rope_skip_1min', 'situps_1min') } },
      {
        city: { status: 'incomplete', missing: ['football_dribble_20m_s'] },
        national: { status: 'computed', score: 80, grade: '良', bonus: 0 },
      },
    ],
    ['exempt', { state: 'exempt', ...run50(9) }, { single: { status: 'blocked', reason: 'exempt' } }],
    ['intermediate', { state: 'intermediate' }, { single: { status: 'blocked', reason: 'intermediate' } }],
  ])('totals: %s', (_, input, totals) => {
    expect(bound(input).totals).toEqual(totals)
  })

  // A boy in grade 7 runs 1000 m, so a change to his 800 m result has no place.
  test.each([
    ['invalid grade', { grade: 13 }],
    ['invalid gender', { gender: '1' }],
    ['unknown field: input.more', { more: 1 }],
    ['unsupported score change', { grade: 7, change: { item: 'run_800m_ms', value: 250_000, unit: 'ms' } }],
    ['unsupported score change', { change: { item: 'bmi', value: 20, unit: 'kg/m²' } }],
    ['score value must be an integer', { change: { item: 'rope_skip_1min', value: 100.5, unit: '个' } }],
    ['score value out of range', run50(4.9)],
    ['input.items.bmi.score must be finite', { items: { bmi: { score: '80' } } }],
  ])('refuses: %s', (message, input) => {
    expect(() => bound(input)).toThrow(message)
  })

  test('refuses rules that are not exactly those of the package', () => {
    // `loose` has the right content but is not frozen; `reordered` is frozen but lists `units`
    // first. Equal values alone are not enough.
    const { key, canonical, rule } = rules.get(3) as FitnessRuleSnapshot
    const loose = { key, canonical, rule }
    const { units, ...others } = rule
    const reordered = Object.freeze({ key, canonical, rule: Object.freeze({ units, ...others }) })
    for (const snapshot of [loose, reordered]) {
      const score = () => calculateBoundFitness(snapshot, { gender: 1, grade: 1, state: 'active', items: {} })
      expect(score).toThrow('fixed rule snapshot required')
    }
  })
})
