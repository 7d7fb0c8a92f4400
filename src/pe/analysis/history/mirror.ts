import { entryOf, type Fields, fieldsOf, isMap, listOf, parseJson } from '../../../kit/plain-data.ts'

/** The computer's stored data: texts by key, and rows by database and store, each with its key. */
export interface MirrorPayload {
  localStorage?: Record<string, unknown>
  indexeddb?: Record<string, Record<string, [key: unknown, row: unknown][]>>
}

/** A key that the mirror lacks is empty and sound; a damaged one is empty and `invalid`. */
interface Slot<T> {
  value: T
  invalid: boolean
}

export const ROSTER_KEY = 'mingtai.students.v1'

export const recordSlot = (mirror: MirrorPayload, key: string): Slot<Fields> =>
  jsonSlot(mirror, key, isMap, {})

export const listSlot = (mirror: MirrorPayload, key: string): Slot<unknown[]> =>
  jsonSlot(mirror, key, Array.isArray, [])

/** Nothing when the mirror did not capture the store, which is not the same as a store without rows. */
export function idbRows(mirror: MirrorPayload, database: string, store: string): object[] | undefined {
  const pairs = fieldsOf(entryOf(mirror.indexeddb, database))[store]
  if (!Array.isArray(pairs)) return undefined
  return pairs
    .map((pair: unknown) => listOf(pair)[1])
    .filter((row) => typeof row === 'object' && row !== null)
}

function jsonSlot<T>(
  mirror: MirrorPayload,
  key: string,
  fits: (value: unknown) => value is T,
  empty: T,
): Slot<T> {
  const text = entryOf(mirror.localStorage, key)
  if (text === undefined) return { value: empty, invalid: false }
  const value = typeof text === 'string' ? parseJson(text) : undefined
  return fits(value) ? { value, invalid: false } : { value: empty, invalid: true }
}
