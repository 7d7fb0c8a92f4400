import type { KeyStore } from '../../kit/env/env.ts'
import { type Fields, fieldsOf } from '../../kit/plain-data.ts'

export const KEY = 'mingtai.pe-tour.v1'
/** A new one brings every tour back once. */
const REVISION = '20261001'

/** Which tours the teacher has seen in their present revision. */
export interface SeenRecord {
  seen(key: string): boolean
  mark(key: string): void
}

export function createSeenRecord(local: Pick<KeyStore, 'get' | 'set'>): SeenRecord {
  function read(): { seen: Fields; revisions: Fields } {
    try {
      const record = fieldsOf(JSON.parse(local.get(KEY) ?? '{}'))
      // It once held the keys alone.
      if (!('seen' in record)) return { seen: record, revisions: {} }
      return { seen: fieldsOf(record['seen']), revisions: fieldsOf(record['revisions']) }
    } catch {
      return { seen: {}, revisions: {} }
    }
  }
  return {
    seen(key) {
      const { seen, revisions } = read()
      return Boolean(seen[key]) && revisions[key] === REVISION
    },
    mark(key) {
      const { seen, revisions } = read()
      const record = { seen: { ...seen, [key]: 1 }, revisions: { ...revisions, [key]: REVISION } }
      try {
        local.set(KEY, JSON.stringify(record))
      } catch {
        // The tour comes back.
      }
    },
  }
}
