/*
 * Decides whether a rule package may be used, in two stages that must run in order. The first
 * looks only at which members exist and whether the algorithm is known. The second demands that
 * all parts are complete and goes through their content: expected items, units, ranges, semantics,
 * the lookup tables with their ladders, and the derivation data. Nothing is repaired or returned
 * from the second stage; the first fault throws.
 */
import { type Fields, isPlainObject } from '../../../kit/plain-data.ts'
import { checkDerivation, DERIVE_KEYS } from './derivation-checks.ts'
import {
  expectedItems,
  gradesFrom,
  lookupItems,
  PACKAGE_ITEMS,
  PACKAGE_UNITS,
  RANGE_ITEMS,
  SEXES,
} from './items.ts'
import { demand, exactKeys, finite, list, requiredKeys, wholeObject } from './member-checks.ts'

/**
 * A new top-level member has to be added here, or packages that carry it are refused.
 */
const TOP_KEYS = ['algorithmVersion', 'expected', 'lookup', 'physicalRanges', 'semantics', 'units', 'derive']
const ALGORITHMS: readonly unknown[] = [
  'fitness-rules-algorithm@1',
  'fitness-rules-algorithm@2',
  'fitness-rules-algorithm@3',
]
/**
 * The grades that the expected items and the lookup tables must cover.
 */
const GRADES = gradesFrom(1, 14)

/** How the rules are to be read. */
export const SEMANTICS: Readonly<Record<string, string>> = {
  missing: 'preserve',
  intermediate: 'fill-rate-lte-0.7',
  outOfRange: 'reject',
  timeStorage: 'milliseconds',
  digest: 'integrity-only',
}

/**
 * The order matters: `checkRules` takes the parts apart by position. `expected` is not among them
 * and is checked separately.
 */
const PARTS: readonly (readonly [part: string, names: readonly string[]])[] = [
  ['lookup', ['version', 'tables']],
  ['derive', DERIVE_KEYS],
  ['semantics', Object.keys(SEMANTICS)],
  ['units', PACKAGE_ITEMS],
  ['physicalRanges', RANGE_ITEMS],
]

/** Refuses unknown members of the rules and of their parts. Comes first, before size and content. */
export function checkMembers(value: unknown): Fields {
  const rule = exactKeys(value, 'canonical', TOP_KEYS)
  demand(ALGORITHMS.includes(rule['algorithmVersion']), 'unknown algorithm version')
  for (const [part, names] of PARTS) exactKeys(rule[part], part, names)
  return rule
}

/** Refuses rules that are not complete and sound. They must have passed `checkMembers`. */
export function checkRules(rule: Fields): void {
  // The first stage looked for names that do not belong; from here on, absent ones are refused as
  // well.
  requiredKeys(rule, TOP_KEYS)
  const [lookup, derive, semantics, units, ranges] = PARTS.map(([part, names]) =>
    wholeObject(rule[part], part, names),
  ) as [Fields, Fields, Fields, Fields, Fields]
  const { expected } = rule
  const { version, tables } = lookup
  // These two have had no check of their shape yet, and the calls below read their members.
  if (!isPlainObject(expected) || !isPlainObject(tables)) throw new TypeError('invalid rule shape')
  checkExpected(expected)
  for (const item of PACKAGE_ITEMS) demand(units[item] === PACKAGE_UNITS[item], 'invalid unit')
  for (const item of RANGE_ITEMS) checkRange(ranges[item])
  for (const [name, meaning] of Object.entries(SEMANTICS)) {
    demand(semantics[name] === meaning, 'invalid semantic')
  }
  demand(version === 'nation-2014@4', 'invalid lookup version')
  // The derivation data comes last and is given the algorithm, since its permitted version depends
  // on that.
  checkTables(tables)
  checkDerivation(derive, String(rule['algorithmVersion']))
}

function checkExpected(expected: Fields): void {
  wholeObject(expected, 'expected', GRADES)
  for (const grade of GRADES) {
    const items = expectedItems(grade)
    // The set drops repeats, so a list of the right length that names one item twice comes out too
    // small. The order of the items is free.
    const given = new Set(list(expected[grade], 'invalid expected items', items.length))
    demand(given.size === items.length && items.every((item) => given.has(item)), 'invalid expected items')
  }
}

function checkRange(range: unknown): void {
  const [lowest, highest] = list(range, 'invalid range', 2)
  demand(Number.isFinite(lowest) && Number.isFinite(highest), 'invalid range')
  // The bounds must differ, so a range of a single value is refused. `Number` merely satisfies the
  // types, as both are known to be finite numbers here.
  demand(Number(lowest) < Number(highest), 'invalid range')
}

function checkTables(tables: Fields): void {
  wholeObject(tables, 'lookup.tables', SEXES)
  for (const sex of SEXES) {
    const years = wholeObject(tables[sex], `lookup.tables.${sex}`, GRADES)
    for (const grade of GRADES) {
      // Asked for by sex and grade, as boys and girls need not have the same items.
      const items = lookupItems(sex, grade)
      const table = wholeObject(years[grade], `lookup.tables.${sex}.${grade}`, items)
      for (const item of items) checkLadder(table[item])
    }
  }
}

/** Thresholds move strictly one way, and the scores never turn back. */
function checkLadder(ladder: unknown): void {
  const rows = list(ladder, 'invalid lookup table').map((row, i, all) => {
    const [line, points] = list(row, 'invalid lookup row', 2)
    const threshold = finite(line, 'lookup threshold')
    const score = finite(points, 'lookup score')
    // Scores are whole points from 0 to 100.
    demand(Number.isInteger(score) && score >= 0 && score <= 100, 'invalid lookup score')
    // `all` holds the rows as given, not yet converted. Equal neighbours get their own message
    // here; repeats further apart fail the ordering check below.
    const previous = all[i - 1]
    demand(!Array.isArray(previous) || previous[0] !== threshold, 'duplicate lookup threshold')
    return { threshold, score }
  })
  const first = rows[0]
  const last = rows.at(-1)
  // A single row has no direction to compare and is accepted.
  if (!first || !last || rows.length === 1) return
  // The two ends set the directions that every step must follow. For times, 7500 for 100 points
  // and 8000 for 90 give `up` 1 and `better` -1; the step then yields 500 × 1 > 0 and -10 × -1 >=
  // 0, and passes.
  const up = Math.sign(last.threshold - first.threshold)
  const better = Math.sign(last.score - first.score)
  const steady = rows.every((row, i) => {
    const next = rows[i + 1]
    // Neighbouring rows may share a score, but not a threshold.
    return !next || ((next.threshold - row.threshold) * up > 0 && (next.score - row.score) * better >= 0)
  })
  // Also refuses a ladder whose first and last scores are equal, as no direction can be read from
  // it.
  demand(up !== 0 && better !== 0 && steady, 'invalid lookup ordering')
}
