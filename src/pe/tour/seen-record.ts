import type { KeyStore } from '../../kit/env/env.ts'

export const KEY = 'mingtai.pe-tour.v1'
/** A new one brings every tour back once. */
export const REVISION = '20261001'

type Entries = Readonly<Record<string, unknown>>

/** Which tours the teacher has seen in their present revision. */
export interface SeenRecord {
  seen(key: string): boolean
  mark(key: string): void
}

export function createSeenRecord(local: Pick<KeyStore, 'get' | 'set'>): SeenRecord {
  function read(): { seen: Entries; revisions: Entries } {
    try {
      const record = entries(JSON.parse(local.get(KEY) ?? '{}'))
      // It once held the keys alone.
      if (!('seen' in record)) return { seen: record, revisions: {} }
      return { seen: entries(record['seen']), revisions: entries(record['revisions']) }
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

const entries = (value: unknown): Entries =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Entries) : {}
