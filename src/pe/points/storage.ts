import { isPlainObject, trimmed } from '../../kit/plain-data.ts'

export type ReadableStorage = Pick<Storage, 'getItem'>
export type WritableStorage = Pick<Storage, 'getItem' | 'setItem'>

/** The page's own persistent storage; nothing where there is none, or where the browser denies it. */
export function pageStorage(): Storage | undefined {
  try {
    return window.localStorage
  } catch {
    return undefined
  }
}

/** What is stored under a key as JSON; nothing when it cannot be read, for whatever reason. */
export function storedValue(storage: ReadableStorage | null | undefined, key: string): unknown {
  try {
    return JSON.parse(storage?.getItem(key) ?? '')
  } catch {
    return undefined
  }
}

/** One class's list out of a value that holds a list for each class. */
export function classList<T>(storage: ReadableStorage | null | undefined, key: string, classId: string): T[] {
  const list = listsByClass(storage, key)[trimmed(classId)]
  return Array.isArray(list) ? list : []
}

/** Replaces one class's list and leaves the others alone; false when the storage did not take it. */
export function saveClassList(
  storage: WritableStorage | null | undefined,
  key: string,
  classId: string,
  list: readonly object[],
): boolean {
  if (!storage) return false
  try {
    storage.setItem(key, JSON.stringify({ ...listsByClass(storage, key), [trimmed(classId)]: list }))
    return true
  } catch {
    return false
  }
}

function listsByClass(storage: ReadableStorage | null | undefined, key: string) {
  const value = storedValue(storage, key)
  return isPlainObject(value) ? value : {}
}
