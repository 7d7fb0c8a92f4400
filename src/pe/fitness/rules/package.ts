/*
 * Turns the rules in force into canonical text named by its digest, and turns such stored text
 * back into frozen rules. Both ways pass through `canonicalRules`, so the built-in rules must meet
 * the same checks as stored ones.
 */
import { sha256Hex } from '../../../kit/bytes/text-digest.ts'
import { deepFreeze, isDataMember, isPlainObject } from '../../../kit/plain-data.ts'
import { EXPECTED } from '../items.ts'
import { physicalRange } from '../scoring/plausibility.ts'
import { PE_DERIVE } from '../tables/derive-data.ts'
import { PE_LOOKUP } from '../tables/lookup-data.ts'
import { canonicalize } from './canonical-json.ts'
import { checkMembers, checkRules, SEMANTICS } from './checks.ts'
import { DERIVE_KEYS } from './derivation-checks.ts'
import { PACKAGE_UNITS, RANGE_ITEMS } from './items.ts'
import { type FitnessRulePackage, type FitnessRuleSnapshot, PACKAGE_KEY } from './rules.ts'

const MAX_CANONICAL_BYTES = 1024 * 1024

/** Freezes the rules in force. Every device that has the same rules gets the same key. */
export async function createBuiltinRulePackage(): Promise<FitnessRulePackage> {
  // In `derive`, the version and bands follow the spread so that they win over members of the same
  // name from the data.
  const canonical = canonicalRules({
    algorithmVersion: 'fitness-rules-algorithm@3',
    lookup: { version: PE_LOOKUP.version, tables: PE_LOOKUP.tables },
    expected: EXPECTED,
    physicalRanges: Object.fromEntries(RANGE_ITEMS.map((item) => [item, physicalRange(item)])),
    units: PACKAGE_UNITS,
    semantics: SEMANTICS,
    derive: {
      ...Object.fromEntries(DERIVE_KEYS.map((key) => [key, PE_DERIVE[key]])),
      // The data keeps the district's item bands for older packages; new ones carry the national bands.
      version: 'zeda-formula@3',
      itemGradeBands: [90, 80, 60],
    },
  })
  return Object.freeze({ key: keyOf(canonical), canonical })
}

/** The rules of a stored package, or a rejection at the first thing that is not right about it. */
export async function verifyRulePackage(stored: unknown): Promise<FitnessRuleSnapshot> {
  const { key, canonical } = readPackage(stored)
  const rule = parse(canonical)
  // `canonicalRules` also checks the content, so unsound rules are reported before a differing
  // text or digest. Without the comparison, the same rules with other spacing could be stored
  // under a second key.
  if (canonicalRules(rule) !== canonical) throw new Error('canonical is not normalized')
  if (keyOf(canonical) !== key) throw new Error('canonical hash mismatch')
  return deepFreeze({ key, canonical, rule: rule as FitnessRuleSnapshot['rule'] })
}

function readPackage(stored: unknown): FitnessRulePackage {
  // `Reflect.ownKeys` also counts symbols and non-enumerable members, which `Object.keys` would
  // miss.
  const names = isPlainObject(stored) ? Reflect.ownKeys(stored) : []
  if (
    !isPlainObject(stored) ||
    names.length !== 2 ||
    !['key', 'canonical'].every((name) => isDataMember(stored, name))
  ) {
    throw new TypeError('invalid package shape')
  }
  const { key, canonical } = stored
  if (typeof key !== 'string') throw new TypeError('invalid package key')
  if (typeof canonical !== 'string') throw new TypeError('canonical must be string')
  // Comes before parsing, so that oversized text costs no more than its encoding.
  checkSize(canonical)
  if (!PACKAGE_KEY.test(key)) throw new TypeError('invalid hash key')
  return { key, canonical }
}

function parse(canonical: string): unknown {
  try {
    return JSON.parse(canonical)
  } catch {
    throw new TypeError('invalid canonical JSON')
  }
}

/** The canonical text of sound rules. */
function canonicalRules(rule: unknown): string {
  // Members are checked first, so a value of the wrong shape is refused before it is written out.
  const members = checkMembers(rule)
  const text = canonicalize(rule)
  // The built-in rules never pass through `readPackage`, so this is their only size check.
  checkSize(text)
  checkRules(members)
  return text
}

function checkSize(text: string): void {
  // The limit is in UTF-8 bytes, not in string length: 中 has length 1 but takes three bytes.
  if (new TextEncoder().encode(text).length > MAX_CANONICAL_BYTES) {
    throw new RangeError('canonical input too large')
  }
}

const keyOf = (canonical: string) => `fitness-rule-package:sha256:${sha256Hex(canonical)}`
