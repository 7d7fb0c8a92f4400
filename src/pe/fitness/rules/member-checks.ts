import { type Fields, isPlainObject } from '../../../kit/plain-data.ts'

/** An object without members beyond the allowed ones; some may be missing. */
export function exactKeys(value: unknown, label: string, allowed: readonly string[]): Fields {
  if (!isPlainObject(value)) throw new TypeError(`${label} must be JSON object`)
  const unknown = Object.keys(value).find((name) => !allowed.includes(name))
  if (unknown !== undefined) throw new TypeError(`unknown field: ${label}.${unknown}`)
  return value
}

export function requiredKeys(value: Fields, names: readonly string[]): void {
  if (!names.every((name) => Object.hasOwn(value, name))) throw new TypeError('missing required field')
}

/** An object with exactly these members. */
export function wholeObject(value: unknown, label: string, names: readonly string[]): Fields {
  const members = exactKeys(value, label, names)
  requiredKeys(members, names)
  return members
}

export function finite(value: unknown, label: string): number {
  if (typeof value === 'number' && Number.isFinite(value)) return value
  throw new TypeError(`${label} must be finite number`)
}

/** An object with exactly these members, all numbers; gives the numbers in the order of the names. */
export function exactNumberKeys(value: unknown, label: string, names: readonly string[]): number[] {
  const members = wholeObject(value, label, names)
  return names.map((name) => finite(members[name], `${label}.${name}`))
}

/** Refuses with a message unless the condition holds. */
export function demand(holds: boolean, message: string): void {
  if (!holds) throw new TypeError(message)
}

/** A list of this many elements, or of any number but none. */
export function list(value: unknown, message: string, length?: number): readonly unknown[] {
  if (!Array.isArray(value) || (length === undefined ? !value.length : value.length !== length)) {
    throw new TypeError(message)
  }
  return value
}
