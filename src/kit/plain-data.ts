/** An object from outside, before anything is known of its members. */
export type Fields = Readonly<Record<string, unknown>>

/** What a JSON text says; nothing for a text that is missing or is no JSON. */
export function parseJson(text: string | null | undefined): unknown {
  try {
    return text == null ? undefined : JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Whether a value is an object with named members, not a list. */
export function isMap(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** Stricter than `isMap`: whether a value is an object of named members only, no instance of anything. */
export function isPlainObject(value: unknown): value is Fields {
  if (!isMap(value)) return false
  const parent = Object.getPrototypeOf(value)
  return parent === null || Object.getPrototypeOf(parent) === null
}

/** Whether a value is a map of just these members, in any order. */
export function hasExactly<Name extends string>(
  value: unknown,
  names: readonly Name[],
): value is Readonly<Record<Name, unknown>> {
  return (
    isMap(value) &&
    Object.keys(value).length === names.length &&
    names.every((name) => Object.hasOwn(value, name))
  )
}

/** The members of a map; none of anything else. */
export function fieldsOf(value: unknown): Fields {
  return isMap(value) ? value : {}
}

/** The map itself; nothing for anything else, where that has to be told from an empty one. */
export function asMap(value: unknown): Fields | undefined {
  return isMap(value) ? value : undefined
}

/** The list, or an empty one where stored data holds something else. */
export function listOf<T>(list: readonly T[] | null | undefined): readonly T[]
export function listOf(list: unknown): readonly unknown[]
export function listOf(list: unknown): readonly unknown[] {
  return Array.isArray(list) ? list : []
}

/** The maps in a list, as a new list; whatever else stands in it is left out. */
export function mapsIn<Row extends object = Fields>(list: readonly Row[] | null | undefined): Row[]
export function mapsIn<Row extends object = Fields>(list: unknown): Row[]
export function mapsIn(list: unknown): Fields[] {
  return listOf(list).filter(isMap)
}

/** The members of each entry of a list. What is no map keeps its place, as an empty row. */
export function rowsOf(list: unknown): Fields[] {
  return listOf(list).map(fieldsOf)
}

/** A value as text; empty for a missing one and for a map, whose `toString` may be anything. */
export function textOf(value: unknown): string {
  if (Array.isArray(value)) return value.map(textOf).join()
  return value == null || isMap(value) ? '' : String(value)
}

/** The text itself; empty for anything else, numbers too. */
export function asText(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/** An id or a name, which some senders write as a number; empty for anything else. */
export function scalarText(value: unknown): string {
  return typeof value === 'number' ? String(value) : asText(value)
}

/** What was typed or stands in a cell, without the white space around it; empty for a missing value. */
export function trimmed(value: unknown): string {
  return String(value ?? '').trim()
}

/** Whether a value is a whole number from 0 on that can be counted with exactly. */
export function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 0
}

/** Whether there is a value other than the empty text; 0 and false are values. */
export function isSet<T>(value: T): value is NonNullable<T> {
  return value != null && value !== ''
}

/** Whether nothing was entered: no value, or a text of white space. */
export function isBlank(value: unknown): boolean {
  return value == null || (typeof value === 'string' && value.trim() === '')
}

/** What a map itself holds under a key from outside: "constructor" finds nothing that it only inherits. */
export function entryOf<T>(map: Readonly<Record<string, T>> | null | undefined, key: string): T | undefined {
  return isMap(map) && Object.hasOwn(map, key) ? map[key] : undefined
}

/** Stores under a key from outside: "__proto__" is a key like any other. */
export function setEntry<T>(map: Record<string, T>, key: string, value: T): void {
  if (key !== '__proto__') map[key] = value
  else Object.defineProperty(map, key, { value, enumerable: true, writable: true, configurable: true })
}

/** Whether a member is there, stored rather than computed, and not hidden. */
export function isDataMember(holder: object, name: PropertyKey): boolean {
  const member = Object.getOwnPropertyDescriptor(holder, name)
  return member?.enumerable === true && 'value' in member
}

/** Freezes a value and everything in it. */
export function deepFreeze<T>(value: T): T {
  if (typeof value === 'object' && value !== null && !Object.isFrozen(value)) {
    Object.freeze(value)
    Object.values(value).forEach(deepFreeze)
  }
  return value
}
