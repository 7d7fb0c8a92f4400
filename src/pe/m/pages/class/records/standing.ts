import type { BusinessReceipt } from '../../../hub/records.ts'
import { type Verdict, verdictOf } from '../../../recording/sending/receipts.ts'
import type { ClassScoreOperation, ClassTestRow } from '../test/class-test.ts'
import { bookedAs, isCorrection, rawOf } from './operations.ts'

/** What the phone knows of records that have left a test. */
export interface Books {
  receipt(qid: string): BusinessReceipt | null
  /** The computer has confirmed that this correction is given up. */
  cancelled(qid: string): boolean
  /** Still in the outbox. */
  waits(qid: string): boolean
  /** The teacher has asked the computer to strike this score, and it has not answered. */
  voiding(qid: string): boolean
  /** Where records go now. */
  destination: string
}

/** How a student's score stands, for grid, list, counts and the next save alike. */
export interface RowStanding {
  /** The operations that count. */
  active: readonly ClassScoreOperation[]
  /** The first of them that the computer refused. */
  refused: ClassScoreOperation | undefined
  /** The last correction that was given up, as the computer has confirmed. */
  givenUp: ClassScoreOperation | undefined
  /** The score to show; nothing while there is none that could be believed. */
  shown: number | undefined
  state: Verdict
  /** In place of the usual words for the state. */
  words: string | undefined
  /** Something of it has not reached the outbox. */
  unsent: boolean
  voiding: boolean
}

/**
 * A correction shows at once. When the computer refuses it, the page falls back to the last value that the computer
 * has confirmed.
 */
export function standingOf({ score, operations }: ClassTestRow, books: Books): RowStanding {
  const isGivenUp = (operation: ClassScoreOperation) =>
    isCorrection(operation) && books.cancelled(operation.qid)
  const judged = operations
    .filter((operation) => !isGivenUp(operation))
    .map((operation) => ({ operation, verdict: verdictFor(operation, books) }))
  const refused = judged.find(({ verdict }) => verdict === 'failed')
  const last = judged.at(-1)
  const believed = refused ? judged.filter(({ verdict }) => verdict === 'committed').at(-1) : last
  const voiding = judged.some(({ operation }) => books.voiding(operation.qid))
  const standing = {
    active: judged.map(({ operation }) => operation),
    refused: refused?.operation,
    givenUp: operations.filter(isGivenUp).at(-1),
    shown: operations.length === 0 ? score : believed && rawOf(believed.operation),
    unsent: operations.length === 0 || operations.some(({ queued }) => !queued),
    voiding,
  }
  if (refused) return { ...standing, state: 'failed', words: undefined }
  if (voiding) return { ...standing, state: 'unknown', words: '已提交作废，待电脑确认' }
  const state = last?.verdict ?? 'queued'
  const destination = last?.operation.binding?.destination ?? books.destination
  const elsewhere = destination !== books.destination && (state === 'queued' || state === 'local')
  return elsewhere
    ? { ...standing, state: 'unknown', words: '等待原电脑确认' }
    : { ...standing, state, words: undefined }
}

export function verdictFor(operation: ClassScoreOperation, books: Omit<Books, 'voiding'>): Verdict {
  const { qid, binding, queued } = operation
  const receipt = books.receipt(qid)
  // A full phone gives up old receipts, though only those of booked records.
  if (queued && !receipt && !books.waits(qid)) return 'unknown'
  const destination = binding?.destination ?? ''
  const businessId = bookedAs(qid, isCorrection(operation))
  return verdictOf({ qid, type: 'classscore', destination, businessId }, receipt)
}

/** Neither the phone nor the teacher has anything left to do for it. */
export function isSettled(operation: ClassScoreOperation, books: Omit<Books, 'voiding'>): boolean {
  if (!operation.queued) return false
  const verdict = verdictFor(operation, books)
  const forgotten = verdict === 'unknown' && !books.receipt(operation.qid)
  return verdict === 'committed' || forgotten || books.cancelled(operation.qid)
}
