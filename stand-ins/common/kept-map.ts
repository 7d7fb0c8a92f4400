import { openJournal } from './journal.ts'

/** Values by name that outlive the program when there is a file for them. A value is changed by setting a new one. */
export interface KeptMap<Value> {
  get(key: string): Value | undefined
  set(key: string, value: Value): void
}

export function openKeptMap<Value>(file: string | undefined): KeptMap<Value> {
  if (file === undefined) return new Map()
  const journal = openJournal<[string, Value]>(file)
  const values = new Map(journal.past)
  return {
    get: (key) => values.get(key),
    set(key, value) {
      journal.add([key, value])
      values.set(key, value)
    },
  }
}
