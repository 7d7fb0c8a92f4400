import type { IDBPObjectStore } from 'idb'
import type { FitnessDatabase, FitnessSchema, RecoveryJournalEntry, Transaction } from './database.ts'

/** The record of the one write that spans storage keys and database, which cannot change in one step. */
export interface Journal {
  /** An operation or a replay runs in this page. What runs inside it keeps no journal of its own. */
  readonly active: boolean
  /** Gives the entry as it was read back. */
  begin(kind: string, snapshot: unknown): Promise<RecoveryJournalEntry>
  finish(): Promise<void>
  /** Gives up and leaves the entry to the next replay. */
  abandon(): void
  read(): Promise<RecoveryJournalEntry | undefined>
  /** Takes back the write that an entry tells of; false when there is none. Only under the lock. */
  replay(takeBack: (entry: RecoveryJournalEntry) => Promise<void>): Promise<boolean>
}

type JournalStore<Mode extends IDBTransactionMode> = IDBPObjectStore<
  FitnessSchema,
  ['recovery_journal'],
  'recovery_journal',
  Mode
>

const ENTRY = 'active'

export function createJournal(connection: () => Promise<FitnessDatabase>, now: () => string): Journal {
  let active = false
  const read = async () => journalRequest(await connection(), 'readonly', (store) => store.get(ENTRY))
  const remove = async () => journalRequest(await connection(), 'readwrite', (store) => store.delete(ENTRY))

  return {
    get active() {
      return active
    },
    read,
    async begin(kind, snapshot) {
      active = true
      try {
        const entry = { key: ENTRY, kind, created_at: now(), snapshot } as const
        await journalRequest(await connection(), 'readwrite', (store) => store.put(entry))
        const kept = await read()
        if (kept?.kind !== kind || !kept.snapshot) throw new Error('恢复日志写入后读回失败')
        return kept
      } catch (error) {
        active = false
        throw error
      }
    },
    async finish() {
      try {
        await remove()
      } finally {
        active = false
      }
    },
    abandon() {
      active = false
    },
    async replay(takeBack) {
      const entry = await read()
      if (!entry) return false
      active = true
      try {
        await takeBack(entry)
        await remove()
        return true
      } finally {
        active = false
      }
    },
  }
}

/** Notes, inside the transaction that changes a batch's rows, that they have changed. Gives what it wrote. */
export async function markRowsChanged(
  transaction: Transaction,
  kind: string,
  snapshot: unknown,
): Promise<RecoveryJournalEntry> {
  const entry = { key: ENTRY, kind, phase: 'details', snapshot } as const
  await transaction.objectStore('recovery_journal').put(entry)
  return entry
}

/** One request in a transaction of its own; its result comes when that has ended. */
export async function journalRequest<Mode extends 'readonly' | 'readwrite', T>(
  database: FitnessDatabase,
  mode: Mode,
  request: (store: JournalStore<Mode>) => Promise<T>,
): Promise<T> {
  const transaction = database.transaction('recovery_journal', mode)
  const ended = transaction.done.catch(() => {
    throw transaction.error ?? new Error('恢复日志事务中止')
  })
  const [result] = await Promise.all([request(transaction.store), ended])
  return result
}
