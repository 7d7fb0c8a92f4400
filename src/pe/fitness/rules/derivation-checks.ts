/*
 * Checks the part of a rule package from which bonuses, body mass scores, weights and grades are
 * worked out. The version is matched with the algorithm first, because the pair decides which item
 * bands are required. The bonus thresholds, body mass zones, rope lines, weights and bands are
 * then checked in turn, each against a shape fixed here, and the first fault throws. The numbers
 * that may vary are held to an order, a range or a total; the rest must match exactly.
 */
import { sumOf } from '../../../kit/numbers.ts'
import type { Fields } from '../../../kit/plain-data.ts'
import { expectedItems, gradesFrom, lookupItems, SEXES } from './items.ts'
import { demand, exactKeys, exactNumberKeys, finite, list, wholeObject } from './member-checks.ts'

/**
 * Also the list of names that the package check permits and demands in `derive`.
 */
export const DERIVE_KEYS = [
  'version',
  'jhBonus2014',
  'bmiZones',
  'ropeFullLine',
  'bonusPer',
  'bonusPoint',
  'bonusCap',
  'weights',
  'itemGradeBands',
  'totalGradeBands',
] as const

/** Which derivation data goes with which algorithm, and the item bands that it must carry. */
const PAIRINGS = [
  { algorithm: 'fitness-rules-algorithm@1', derive: 'zeda-formula@2', bands: [90, 75, 60] },
  { algorithm: 'fitness-rules-algorithm@2', derive: 'zeda-formula@2', bands: [90, 75, 60] },
  { algorithm: 'fitness-rules-algorithm@2', derive: 'zeda-formula@3', bands: [90, 80, 60] },
  { algorithm: 'fitness-rules-algorithm@3', derive: 'zeda-formula@3', bands: [90, 80, 60] },
]

/**
 * The two items that can earn this bonus, by sex, and how each is measured. Exactly these are
 * looked for in the data.
 */
const BONUS_KINDS = [
  { sex: '1', kinds: { pull_up: 'count', run_1000m_ms: 'time_s' } },
  { sex: '2', kinds: { situps_1min: 'count', run_800m_ms: 'time_s' } },
]

/**
 * The score and word that each of the seven zones must have, by position. Neighbours may be alike,
 * since only their lower bounds differ.
 */
const ZONES = [
  [80, '低体重'],
  [80, '低体重'],
  [100, '正常'],
  [100, '正常'],
  [80, '超重'],
  [80, '超重'],
  [60, '肥胖'],
] as const

/** Refuses derivation data that is not sound or does not belong to the algorithm. */
export function checkDerivation(derive: Fields, algorithm: string): void {
  // Both must agree: `fitness-rules-algorithm@1` with `zeda-formula@3` finds no pair and is
  // refused. `fitness-rules-algorithm@2` goes with either version, and the version then decides
  // whether the second item band is 75 or 80.
  const pairing = PAIRINGS.find((pair) => pair.algorithm === algorithm && pair.derive === derive['version'])
  if (!pairing) throw new TypeError('invalid derive version')
  checkNationalBonus(derive['jhBonus2014'])
  checkBmiZones(derive['bmiZones'])
  checkRopeBonus(derive)
  checkWeights(derive['weights'])
  checkBands(derive['itemGradeBands'], 'item grade bands', pairing.bands)
  // The bands for totals are the same for every pairing, unlike those for items.
  checkBands(derive['totalGradeBands'], 'total grade bands', [90, 80, 60])
}

function checkNationalBonus(value: unknown): void {
  const sexes = wholeObject(value, 'derive.jhBonus2014', SEXES)
  for (const { sex, kinds } of BONUS_KINDS) {
    const label = `derive.jhBonus2014.${sex}`
    const rules = exactKeys(sexes[sex], label, Object.keys(kinds))
    for (const [item, expected] of Object.entries(kinds)) {
      const { kind, thresholds } = wholeObject(rules[item], `${label}.${item}`, ['kind', 'thresholds'])
      demand(kind === expected, 'invalid bonus rule')
      // Starting from 0 makes the first threshold at least 1; after that every one must be greater
      // than the one before, for times as well as counts.
      let previous = 0
      for (const threshold of list(thresholds, 'invalid bonus rule', 10)) {
        demand(Number.isInteger(threshold) && Number(threshold) > previous, 'invalid bonus threshold')
        previous = Number(threshold)
      }
    }
  }
}

function checkBmiZones(value: unknown): void {
  const sexes = wholeObject(value, 'derive.bmiZones', SEXES)
  // Zones are needed for twelve grades, while the weights below cover fourteen.
  const grades = gradesFrom(1, 12)
  for (const sex of SEXES) {
    const years = wholeObject(sexes[sex], `derive.bmiZones.${sex}`, grades)
    for (const grade of grades) {
      // Lets the first bound be any finite number, 0 and negative ones included.
      let previous = Number.NEGATIVE_INFINITY
      for (const [i, zone] of list(years[grade], 'invalid BMI zones', ZONES.length).entries()) {
        const [bound, score, word] = list(zone, 'invalid BMI zone', 3)
        const lowest = finite(bound, 'BMI threshold')
        // Only the bounds are free; a zone with another score or word than its position calls for
        // is refused.
        const fits = finite(score, 'BMI score') === ZONES[i]?.[0] && word === ZONES[i]?.[1]
        demand(fits && lowest > previous, 'invalid BMI zone')
        previous = lowest
      }
    }
  }
}

function checkRopeBonus(derive: Fields): void {
  const sexes = wholeObject(derive['ropeFullLine'], 'derive.ropeFullLine', SEXES)
  for (const sex of SEXES) {
    // The rope lines exist for the six primary grades only.
    const lines = exactNumberKeys(sexes[sex], `derive.ropeFullLine.${sex}`, gradesFrom(1, 6))
    demand(
      lines.every((line) => Number.isInteger(line) && line > 0),
      'invalid rope full line',
    )
  }
  // The defaults are there for the types; the three names always give three values.
  const [per = 0, point = 0, cap = 0] = ['bonusPer', 'bonusPoint', 'bonusCap'].map((name) => {
    const value = finite(derive[name], `derive.${name}`)
    demand(Number.isInteger(value) && value >= 1 && value <= 100, 'invalid bonus value')
    return value
  })
  // One step may not give more points than the units it takes, and the cap must leave room for at
  // least one step. A `bonusPer` of 2 with a point of 1 and a cap of 20 passes; a `bonusPer` of 1
  // with a point of 2 does not.
  demand(point <= per && cap >= point, 'invalid bonus value')
}

function checkWeights(value: unknown): void {
  const grades = gradesFrom(1, 14)
  const weights = wholeObject(value, 'derive.weights', grades)
  for (const grade of grades) {
    const label = `derive.weights.${grade}`
    // Up to grade 6 the boys' items stand for both sexes, as the weights there are not split by
    // sex.
    const boys = lookupItems('1', grade)
    // The weights have three shapes: one set for grades 1 and 2, a national and a city set for 3
    // to 6, and one scheme split into male and female from 7 on.
    if (Number(grade) <= 2) {
      const { single } = wholeObject(weights[grade], label, ['single'])
      checkWeightSet(single, 'weight', expectedItems(grade))
    } else if (Number(grade) <= 6) {
      const { national, city } = wholeObject(weights[grade], label, ['national', 'city'])
      // The two schemes weigh different items: the national set leaves out football and adds
      // `bmi`, while the city set keeps football but has neither lung capacity nor `bmi`.
      const nationwide = boys.filter((item) => item !== 'football_dribble_20m_s')
      const local = boys.filter((item) => item !== 'vital_capacity_ml')
      checkWeightSet(national, 'national weight', [...nationwide, 'bmi'])
      checkWeightSet(city, 'city weight', local)
    } else {
      const { single } = wholeObject(weights[grade], label, ['single'])
      const { male, female } = wholeObject(single, 'weight.single', ['male', 'female'])
      checkWeightSet(male, 'male weight', [...boys, 'bmi'])
      checkWeightSet(female, 'female weight', [...lookupItems('2', grade), 'bmi'])
    }
  }
}

function checkWeightSet(value: unknown, label: string, items: readonly string[]): void {
  const weights = exactNumberKeys(value, label, items)
  // A weight of 0 is refused; an item that should not count has to be left out of the expected
  // items instead.
  demand(
    weights.every((weight) => weight > 0 && weight <= 1),
    'invalid weight',
  )
  const total = sumOf(weights)
  // Decimal fractions are not exact in binary: ten weights of 0.1 added one by one give
  // 0.9999999999999999, which an exact comparison with 1 would refuse.
  demand(Math.abs(total - 1) <= 1e-9, 'invalid weight total')
}

function checkBands(value: unknown, label: string, required: readonly number[]): void {
  const bands = list(value, `invalid ${label}`, required.length).map((band) => finite(band, label))
  // The order counts too: the same bands listed from lowest to highest are refused.
  demand(
    bands.every((band, i) => band === required[i]),
    `invalid ${label}`,
  )
}
