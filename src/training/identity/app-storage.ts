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

export function createAppStorage(local: KeyStore): AppStorage {
  const get = (key: string) => parseJson(local.get(key))
  return {
    get,
    text(key) {
      const value = get(key)
      return typeof value === 'string' && value !== '' ? value : undefined
    },
    set: (key, value) => local.set(key, JSON.stringify(value)),
    remove(...keys) {
      for (const key of keys) local.remove(key)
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
