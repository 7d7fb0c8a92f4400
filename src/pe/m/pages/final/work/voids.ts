import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf, listOf } from '../../../../../kit/plain-data.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { finalVoidPayload } from '../../../hub/outbox/scores/voids.ts'
import { openDraft } from '../../../recording/drafted-state.ts'
import type { Message } from '../../../recording/messages.ts'
import type { HandOver, NumberedRecord } from '../../../recording/sending/hand-over.ts'
import { isWaiting, verdictOf } from '../../../recording/sending/receipts.ts'
import type { Unsent } from '../../../score-page/sending.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { type Book, examPrefix } from './book.ts'
import type { Exam } from './exams.ts'
import type { Pupil } from './pupils.ts'
import { withoutRecorded } from './sheet.ts'

/** The request that one student's results of an exam count no more, until the computer has answered it. */
interface VoidRequest extends NumberedRecord {
  examId: string
  key: string
  name: string
  /** The records that carried the student's results until then. A later result is not struck. */
  strikes: readonly string[]
  queued: boolean
}

/** The voids of a class. Their students' rows stay until the computer has struck them. */
export interface Voids {
  /** Says that the computer has refused one. */
  readonly refusal: ReadonlySignal<Message | undefined>
  /** How many the computer has carried out while the page is open. */
  readonly done: ReadonlySignal<number>
  /** The ids of the exam's sheets. */
  sheetsOf(exam: Pick<Exam, 'id'>): string[]
  /** Keeps the request and gives its number; throws why it could not be kept. */
  add(exam: Exam, pupil: Pupil): string
  forget(qid: string): void
  unsent(): Unsent[]
  /** Results of the student are to be struck, and are not yet: whichever exam they are of, later ones wait for that. */
  isUnderWay(key: string): boolean
  /** The numbers of those that the computer has not answered. */
  open(): string[]
  /** Takes the rows out of their sheets that the computer has struck by now. */
  settle(): void
}

interface Deps {
  env: Pick<Env, 'local' | 'clock'>
  hub: Pick<MHub, 'receipt'>
  drafts: FormDrafts
  handOver: Pick<HandOver, 'number'>
  scope: string
  classKey: string
  className: string
  book: Book
  /** Changes whenever a stored receipt may have changed. */
  news: ReadonlySignal<number>
}

export function openVoids({
  env,
  hub,
  drafts,
  handOver,
  scope,
  classKey,
  className,
  book,
  news,
}: Deps): Voids {
  const kept = openDraft<readonly VoidRequest[]>(env, drafts, {
    kind: 'final-void',
    id: classKey,
    scope,
    fresh: [],
    read: (draft) => listOf(fieldsOf(draft)['voids']).filter(isRequest),
    write: (voids) => ({ voids }),
  })
  const done = signal(0)
  const verdict = ({ qid, binding }: VoidRequest) =>
    verdictOf({ qid, type: 'final', destination: binding.destination }, hub.receipt(qid))
  const keep = (voids: readonly VoidRequest[]) => {
    if (!kept.change(voids)) throw new Error(kept.trouble.peek())
  }
  const forget = (qid: string) => {
    const others = kept.now.peek().filter((request) => request.qid !== qid)
    if (others.length > 0) kept.change(others)
    else kept.finish(others)
  }
  const sheetsOf: Voids['sheetsOf'] = (exam) =>
    book.ids().filter((id) => id.startsWith(examPrefix(classKey, exam.id)))

  function strike({ examId, key, strikes }: VoidRequest): boolean {
    return sheetsOf({ id: examId }).every((id) => {
      const { now, change } = book.at(id)
      const isStruck = strikes.includes(now.peek().carriers.get(key)?.qid ?? '')
      return !isStruck || change(withoutRecorded(now.peek(), key))
    })
  }

  return {
    done,
    sheetsOf,
    forget,
    refusal: computed(() => {
      news.value
      const refused = kept.now.value.find((request) => ['failed', 'unknown'].includes(verdict(request)))
      if (!refused) return undefined
      const reason = hub.receipt(refused.qid)?.reason || '请在电脑核对'
      const action = { label: '知道了', press: () => forget(refused.qid) }
      return { tone: 'warn', text: `电脑没有删除 ${refused.name} 的成绩，成绩仍保留：${reason}`, action }
    }),
    add(exam, { key, uid, name }) {
      const number = handOver.number()
      const context = { batchId: exam.id, batchName: exam.name }
      const payload = finalVoidPayload([{ student_uid: uid, name }], context, number.qid)
      // Rows of an earlier version may lack the number of their record.
      const strikes = sheetsOf(exam).map((id) => book.at(id).now.peek().carriers.get(key)?.qid ?? '')
      keep([...kept.now.peek(), { ...number, payload, examId: exam.id, key, name, strikes, queued: false }])
      return number.qid
    },
    unsent: () =>
      kept.now
        .peek()
        .filter(({ queued }) => !queued)
        .map((record) => ({
          type: 'final',
          record,
          meta: { cls: className, n: 1, label: '删除期末成绩 1 人' },
          chain: record.examId,
          given: () =>
            keep(kept.now.peek().map((one) => (one.qid === record.qid ? { ...one, queued: true } : one))),
        })),
    isUnderWay: (student) => kept.now.peek().some(({ key }) => key === student),
    open: () => kept.now.peek().flatMap((request) => (isWaiting(verdict(request)) ? [request.qid] : [])),
    settle() {
      for (const request of kept.now.peek()) {
        if (verdict(request) !== 'committed' || !strike(request)) continue
        forget(request.qid)
        done.value = done.peek() + 1
      }
    },
  }
}

function isRequest(value: unknown): value is VoidRequest {
  const { qid, binding, strikes } = fieldsOf(value)
  return typeof qid === 'string' && Array.isArray(strikes) && 'destination' in fieldsOf(binding)
}
