import { computed, type ReadonlySignal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { groupBy } from '../../../../../kit/group-by.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { createReceiptChecks, type ReceiptChecks } from '../../../recording/sending/receipt-checks.ts'
import { isWaiting, type Verdict, verdictOf } from '../../../recording/sending/receipts.ts'
import type { Exam } from '../opening/exam.ts'
import type { WorkBook } from '../work/book.ts'
import type { Attempt } from '../work/state.ts'
import type { Shelf } from './shelf.ts'

/** The page's records, wherever they are kept, and how far each has come. */
export interface Standing {
  readonly checks: ReceiptChecks
  /** Of all projects, in the order of saving; none that is withdrawn. */
  readonly attempts: ReadonlySignal<readonly Attempt[]>
  /** Those of the project on the screen. */
  readonly listed: ReadonlySignal<readonly Attempt[]>
  /** The same by the student's key. */
  readonly byPupil: ReadonlySignal<ReadonlyMap<string, readonly Attempt[]>>
  /** How many of all projects the computer has refused. */
  readonly refused: ReadonlySignal<number>
  /** Changes whenever the computer has booked a record or a withdrawal; empty until it has. */
  readonly booked: ReadonlySignal<string>
  /** Whoever computes from these two follows the computer's answers. */
  verdict(attempt: Attempt): Verdict
  /** Why the computer refused the record, or its withdrawal; else empty. */
  remark(attempt: Attempt): string
  /** What the stored receipt of a record or a tombstone says now. */
  judge(sent: { qid: string; destination: string; recordId: string }): Verdict
  reasonOf(qid: string): string
  /** Moves what the computer has booked from the draft to the shelf. */
  shelve(): void
}

interface Deps {
  env: Pick<Env, 'clock' | 'page'>
  hub: Pick<MHub, 'receipt' | 'refreshReceipts'>
  life: PageLife
  handOver: Pick<HandOver, 'has'>
  exam: Exam
  book: WorkBook
  shelf: Shelf
}

const LONGEST_REASON = 120

export function followRecords({ env, hub, life, handOver, exam, book, shelf }: Deps): Standing {
  const rows = computed(() => book.now.value.rows)
  const unsent = computed(() => book.now.value.unsent)
  const withdrawals = computed(() => book.now.value.withdrawals)

  const judge: Standing['judge'] = ({ qid, destination, recordId }) => {
    const businessId = [`entrance:${qid}`, `entrance:${recordId}`]
    return qid ? verdictOf({ qid, type: 'entrance', destination, businessId }, hub.receipt(qid)) : 'unknown'
  }
  const judgeRow = ({ qid, destination, record }: Attempt): Verdict => {
    const verdict = judge({ qid, destination, recordId: record.record_id })
    // A full phone gives up old receipts, perhaps before this page has read them.
    const isForgotten =
      verdict === 'queued' && !handOver.has({ qid }) && !unsent.value.some((one) => one.qid === qid)
    return isForgotten ? 'unknown' : verdict
  }
  const checks = createReceiptChecks(env, { hub, life }, () => [
    ...rows.peek().flatMap((row) => (isWaiting(judgeRow(row)) ? [row.qid] : [])),
    ...withdrawals.peek().flatMap((withdrawal) => (isWaiting(judge(withdrawal)) ? [withdrawal.qid] : [])),
  ])
  const verdicts = computed(() => {
    void checks.news.value
    return new Map(rows.value.map((row) => [row.record.record_id, judgeRow(row)]))
  })
  const verdict = ({ record }: Attempt) => verdicts.value.get(record.record_id) ?? 'committed'
  const reasonOf = (qid: string) => (hub.receipt(qid)?.reason || '请在电脑上核对').slice(0, LONGEST_REASON)

  const withdrawn = computed(
    () => new Set(withdrawals.value.flatMap(({ recordId, refusal }) => (refusal ? [] : [recordId]))),
  )
  const attempts = computed(() => {
    // On its way to the shelf a record is in both places.
    const inDraft = new Set(rows.value.map(({ record }) => record.record_id))
    const gone = withdrawn.value
    return [...shelf.attempts.value.filter(({ record }) => !inDraft.has(record.record_id)), ...rows.value]
      .filter(({ record }) => !gone.has(record.record_id))
      .sort((one, other) => one.place - other.place)
  })
  const listed = computed(() => {
    const projectId = book.project.value?.project_id
    return attempts.value.filter(({ record }) => record.project_id === projectId)
  })
  const bookedAtFirst = shelf.attempts.peek()

  return {
    checks,
    attempts,
    listed,
    byPupil: computed(() => groupByPupil(listed.value, exam)),
    refused: computed(
      () =>
        rows.value.filter((row) => verdict(row) === 'failed' && !withdrawn.value.has(row.record.record_id))
          .length,
    ),
    booked: computed(() => {
      const shelved = shelf.attempts.value
      return shelved === bookedAtFirst ? '' : `${shelved.length}:${shelved.at(-1)?.qid}`
    }),
    verdict,
    judge,
    reasonOf,
    remark(attempt) {
      if (verdict(attempt) === 'failed') return reasonOf(attempt.qid)
      const refusal = withdrawals.value.find(({ recordId }) => recordId === attempt.record.record_id)?.refusal
      return refusal ? `电脑没有撤销这条成绩：${refusal}` : ''
    },
    shelve() {
      const booked = rows.peek().filter((row) => verdict(row) === 'committed')
      // The draft first: once another page has changed it, that page looks after the shelf too.
      if (booked.length === 0 || !book.keep() || !shelf.add(booked)) return
      book.change({ ...book.now.peek(), rows: rows.peek().filter((row) => !booked.includes(row)) })
    },
  }
}

function groupByPupil(attempts: readonly Attempt[], { pupils }: Exam): Map<string, Attempt[]> {
  return groupBy(attempts, ({ record }) => pupils.ownerOf(record)?.refKey ?? '')
}
