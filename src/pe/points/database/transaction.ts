import type { StoredRow } from '../ledger.ts'

/** The computer's classroom database; its store `points` is keyed by `point_id`. */
export interface ClassroomStore {
  open(): IDBDatabase | Promise<IDBDatabase>
}

export interface TransactionOptions {
  /** Whether page, account and class are still those for which the work was started. */
  isCurrent?: () => boolean
  /** Gets the transaction when it starts, so that it can be aborted, and nothing when it has ended. */
  onTransaction?: (transaction: IDBTransaction | null) => void
}

export interface Visit {
  mode: IDBTransactionMode
  words: { changed: string; cursorFailed: string; aborted: string }
  /** Runs inside the transaction, once every row is read. What it throws aborts the transaction. */
  write?(rows: StoredRow[], store: IDBObjectStore): IDBRequest | undefined
}

/** All rows as they stood before any write, once the transaction has completed. */
export function visitLedger(
  database: IDBDatabase,
  { mode, words, write }: Visit,
  { isCurrent = () => true, onTransaction }: TransactionOptions,
): Promise<StoredRow[]> {
  return new Promise((resolve, reject) => {
    const transaction = database.transaction('points', mode)
    const store = transaction.objectStore('points')
    const rows: StoredRow[] = []
    let allRead = false
    let failure: unknown

    const whileCurrent = (step?: () => void) => {
      try {
        if (!isCurrent()) throw new Error(words.changed)
        step?.()
      } catch (error) {
        failure ??= error
        abort(transaction)
      }
    }

    const follow = (request: IDBRequest, failed: string, step?: () => void) => {
      request.onsuccess = () => whileCurrent(step)
      request.onerror = () => {
        failure ??= request.error ?? new Error(failed)
      }
    }

    const walk = () => {
      const walking = store.openCursor()
      follow(walking, words.cursorFailed, () => {
        if (walking.result) {
          rows.push(walking.result.value)
          walking.result.continue()
          return
        }
        allRead = true
        const writing = write?.(rows, store)
        if (writing) follow(writing, '积分写入失败')
      })
    }

    transaction.oncomplete = () => {
      onTransaction?.(null)
      if (allRead) resolve(rows)
      else reject(new Error('积分流水读取未完整结束'))
    }
    transaction.onabort = () => {
      onTransaction?.(null)
      reject(failure ?? transaction.error ?? new Error(words.aborted))
    }
    onTransaction?.(transaction)
    whileCurrent(walk)
  })
}

function abort(transaction: IDBTransaction): void {
  try {
    transaction.abort()
  } catch {
    // Whoever was handed the transaction has aborted it first.
  }
}
