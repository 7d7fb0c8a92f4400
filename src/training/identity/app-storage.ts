import type { KeyStore } from '../../kit/env/env.ts'
import { parseJson } from '../../kit/plain-data.ts'

/** Any JSON value under a plain key. What cannot be read is missing; `set` throws when the storage refuses. */
export interface AppStorage {
  get(key: string): unknown
  /** The value where it is a text with something in it. */
  text(key: string): string | undefined
  set(key: string, value: unknown): void
  remove(...keys: string[]): void
  keys(): string[]
}

/** While one of these is stored, so is all of that person's session. */
const PERSON_KEYS = ['authUser', 'parentProfile']
const SESSION_KEYS = [...PERSON_KEYS, 'currentSchoolId', 'parentSchoolId']

/**
 * A page that starts clears the session for all pages of the phone, and stores it anew when the cloud has answered.
 * Until then, the others go on with what they have written themselves.
 */
export function createAppStorage(local: KeyStore): AppStorage {
  const own = new Map<string, string>()
  const isSomeoneStored = () => PERSON_KEYS.some((key) => local.get(key) !== null)

  function get(key: string): unknown {
    const stored = local.get(key)
    return parseJson(stored !== null || isSomeoneStored() ? stored : (own.get(key) ?? null))
  }

  return {
    get,
    text(key) {
      const value = get(key)
      return typeof value === 'string' && value !== '' ? value : undefined
    },
    set(key, value) {
      const text = JSON.stringify(value)
      local.set(key, text)
      if (SESSION_KEYS.includes(key)) own.set(key, text)
    },
    remove(...keys) {
      for (const key of keys) {
        local.remove(key)
        own.delete(key)
      }
    },
    keys: () => local.keys(),
  }
}

/** For a write that only saves the teacher a step later on: a storage that refuses it stops nothing. */
export function ifStorageAllows(write: () => void): void {
  try {
    write()
  } catch (error) {
    console.warn('The storage refused a write:', error)
  }
}
