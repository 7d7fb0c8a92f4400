/*
 * Judges each row of the open test against receipts, outbox and history, and keeps the results in
 * a map that is computed again when the rows, the receipt news or the strike requests change. The
 * map, `isBooked`, `isDone` and `hasUnsent` share one `books`, so they judge by the same facts. In
 * the other direction, `open` tells the receipt checks which qids still wait for an answer.
 */
import { computed, type ReadonlySignal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { ITEM_PREFIX } from '../../../hub/outbox/storage/outbox-store.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { createReceiptChecks, type ReceiptChecks } from '../../../recording/sending/receipt-checks.ts'
import { isWaiting } from '../../../recording/sending/receipts.ts'
import type { PhoneHistory } from '../history/phone-history.ts'
import type { TestBook } from '../test/book.ts'
import type { ClassScoreOperation, ClassTest } from '../test/class-test.ts'
import { type Books, isSettled, type RowStanding, standingOf, verdictFor } from './standing.ts'

/** Where the scores of the open test stand, as far as the phone knows. */
export interface Scores {
  /** By student. Whoever is missing has no score. */
  readonly standings: ReadonlySignal<ReadonlyMap<string, RowStanding>>
  standing(uid: string): RowStanding | undefined
  readonly checks: ReceiptChecks
  isBooked(operation: ClassScoreOperation): boolean
  /** The computer has all of the test in its books. */
  isDone(test: ClassTest): boolean
  /** Something of the test has not reached the outbox. */
  hasUnsent(test: ClassTest): boolean
}

interface Deps {
  env: Pick<Env, 'local' | 'clock' | 'page'>
  hub: Pick<MHub, 'receipt' | 'cancelledClassscore' | 'refreshReceipts'>
  life: PageLife
  book: TestBook
  history: PhoneHistory
}

export function followScores({ env, hub, life, book, history }: Deps): Scores {
  const voiding = computed(
    () => new Set(history.entries.value.flatMap(({ qid, voidQid }) => (voidQid ? [qid] : []))),
  )
  const books: Books = {
    receipt: hub.receipt,
    cancelled: (qid) => hub.cancelledClassscore(qid) !== null,
    waits: (qid) => env.local.get(ITEM_PREFIX + qid) !== null,
    voiding: (qid) => voiding.value.has(qid),
    destination: life.binding.destination,
  }
  const rows = computed(() => book.test.value.rows)
  const standings = computed(() => {
    // Read only to subscribe, so that news of receipts brings a new judgement even when the rows
    // are unchanged. `checks` is assigned further down, so nothing may read `standings` before
    // that.
    checks.news.value
    return new Map(rows.value.map((row) => [row.student_uid, standingOf(row, books)]))
  })
  const open = () => {
    const operations = [...standings.peek().values()].flatMap(({ active }) => active)
    // Corrections that were given up are already missing from `active`. An operation that is not
    // queued has no answer to wait for yet.
    const scores = operations.filter((one) => one.queued && isWaiting(verdictFor(one, books)))
    return [
      ...scores.map(({ qid }) => qid),
      ...history.entries.peek().flatMap(({ voidQid }) => voidQid ?? []),
    ]
  }
  const checks = createReceiptChecks(env, { hub, life }, open)
  return {
    standings,
    // A snapshot that subscribes to nothing; read `standings` where the view must follow changes.
    standing: (uid) => standings.peek().get(uid),
    checks,
    isBooked: (operation) => verdictFor(operation, books) === 'committed',
    // A row without operations passes here, as does a test without rows, while `hasUnsent` counts
    // such a row as unsent.
    isDone: (test) => test.rows.every((row) => row.operations.every((one) => isSettled(one, books))),
    hasUnsent: (test) => test.rows.some((row) => standingOf(row, books).unsent),
  }
}
