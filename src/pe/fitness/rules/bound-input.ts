/*
 * Reads untrusted input for the bound calculation into a typed task, or throws. The outer fields
 * are checked first, then gender, grade and state, then the change against the ladders, units and
 * ranges of the given rules, and last the items. The field check at the end serves both levels of
 * the input, and is exported for checking snapshots too.
 */
import { type Fields, isDataMember, isPlainObject } from '../../../kit/plain-data.ts'
import { type ItemKey, type MeasuredItem, type Sex, SYNC_CHANGE_ITEMS } from '../items.ts'
import type { Ladder } from '../scoring/ladder-score.ts'
import type { FitnessRules } from './rules.ts'

/** A student's results, and at most one new measurement to score. */
export interface BoundFitnessInput {
  gender: Sex
  /** 1 to 12. */
  grade: number
  state: 'active' | 'intermediate' | 'exempt'
  change?: { item: MeasuredItem; value: number; unit: string }
  items: Partial<Record<ItemKey, BoundItem>>
}

/**
 * Null and absence are both allowed for either member.
 */
export interface BoundItem {
  raw?: number | null
  score?: number | null
}

/** An input that was read; its items are a copy. */
export interface BoundTask {
  gender: Sex
  grade: number
  state: BoundFitnessInput['state']
  change: BoundChange | null
  items: BoundFitnessInput['items']
}

/**
 * `ladder` is the one for the student's sex and grade, already found to have rows.
 */
interface BoundChange {
  item: MeasuredItem
  value: number
  ladder: Ladder
}

/** Reads an input against the rules it is to be scored by; throws at the first thing that is wrong. */
export function readBoundInput(rule: FitnessRules, value: unknown): BoundTask {
  // `change` is the one field that may be left out.
  const input = checkedFields(value, 'input', ['gender', 'grade', 'state', 'change', 'items'], ['change'])
  const { gender, grade, state } = input
  if (gender !== 1 && gender !== 2) throw new TypeError('invalid gender')
  if (typeof grade !== 'number' || !Number.isInteger(grade) || grade < 1 || grade > 12) {
    throw new TypeError('invalid grade')
  }
  if (state !== 'active' && state !== 'intermediate' && state !== 'exempt') {
    throw new TypeError('invalid state')
  }
  // Goes by presence, not by value: a `change` that is there but undefined is refused as not being
  // an object.
  const change = Object.hasOwn(input, 'change') ? readChange(rule, gender, grade, input['change']) : null
  return { gender, grade, state, change, items: readItems(rule, input['items']) }
}

function readChange(rule: FitnessRules, gender: Sex, grade: number, change: unknown): BoundChange {
  const { item: name, value, unit } = checkedFields(change, 'input.change', ['item', 'value', 'unit'])
  const item = SYNC_CHANGE_ITEMS.find((key) => key === name)
  const ladder = item && rule.lookup.tables[gender][grade]?.[item]
  // Refuses an item that cannot be sent as a change, one that this sex and grade has no ladder
  // for, and a unit not written just as in the rules. Nothing is converted between units.
  if (!item || !ladder?.length || unit !== rule.units[item]) throw new TypeError('unsupported score change')
  if (typeof value !== 'number' || !Number.isFinite(value)) {
    throw new TypeError('input.change.value must be finite')
  }
  // Counts and milliseconds have to be whole numbers; 12.5 with the unit `个` is refused.
  if ((unit === '个' || unit === 'ms') && !Number.isSafeInteger(value)) {
    throw new TypeError('score value must be an integer')
  }
  // An item without a range gets the value itself as both bounds and so passes. Both ends of a
  // range are allowed values.
  const [lowest, highest] = rule.physicalRanges[item] ?? [value, value]
  if (value < lowest || value > highest) throw new RangeError('score value out of range')
  return { item, value, ladder }
}

function readItems(rule: FitnessRules, value: unknown): Partial<Record<ItemKey, BoundItem>> {
  if (!isPlainObject(value)) throw new TypeError('input.items must be an object')
  const items: Partial<Record<string, BoundItem>> = {}
  for (const name of Reflect.ownKeys(value)) {
    // Asks for an own member of the units, so that inherited names such as `toString` are not
    // taken for items.
    if (typeof name !== 'string' || !Object.hasOwn(rule.units, name)) {
      throw new TypeError('unknown score item')
    }
    if (!isDataMember(value, name)) throw new TypeError('score items must be enumerable data properties')
    const label = `input.items.${name}`
    const fields = checkedFields(value[name], label, ['raw', 'score'], ['raw', 'score'])
    for (const [field, number] of Object.entries(fields)) {
      // Null passes, but undefined and numeric text do not, since `Number.isFinite` converts
      // nothing.
      if (number !== null && !Number.isFinite(number)) throw new TypeError(`${label}.${field} must be finite`)
    }
    // A fresh object for each item, as the calculator later writes the scored change into this
    // collection.
    items[name] = { ...fields }
  }
  return items
}

/** A plain object with these visible members, of which the optional ones may be absent. */
export function checkedFields(
  value: unknown,
  label: string,
  names: readonly string[],
  optional: readonly string[] = [],
): Fields {
  if (!isPlainObject(value)) throw new TypeError(`${label} must be an object`)
  // Own keys include symbols and hidden members, which `Object.keys` would pass over in silence.
  for (const name of Reflect.ownKeys(value)) {
    if (typeof name !== 'string' || !names.includes(name)) {
      throw new TypeError(`unknown field: ${label}.${String(name)}`)
    }
    if (!isDataMember(value, name)) throw new TypeError(`${label} fields must be enumerable data properties`)
  }
  // Comes after the search for unknown names, so a misspelt field is reported as unknown and not
  // as missing.
  const missing = names.find((name) => !optional.includes(name) && !Object.hasOwn(value, name))
  if (missing) throw new TypeError(`missing field: ${label}.${missing}`)
  // The same object, not a copy; callers that need their own copy make it themselves.
  return value
}
