import type { ReadonlySignal } from '@preact/signals'
import type { Env, Stop } from '../../../../../kit/env/env.ts'
import { randomText } from '../../../../../kit/text/random-text.ts'
import type { Say } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { ReceiptChecks } from '../../../recording/sending/receipt-checks.ts'
import { createSending } from '../../../score-page/sending.ts'
import type { Exam } from '../opening/exam.ts'
import type { WorkBook } from '../work/book.ts'
import { buildRecord, type Result } from '../work/record.ts'
import type { Attempt, Work } from '../work/state.ts'
import { unsentOf } from './sending.ts'
import type { Shelf } from './shelf.ts'

/** The one way by which results become records, whether typed, timed or dictated. */
export interface Recorder {
  /** Why something has not reached the outbox; empty while nothing is held up. */
  readonly stuck: ReadonlySignal<string>
  /**
   * Makes records of the current project. They enter the draft in one change with whatever `goOn` does to the work,
   * and are handed over behind the page. Nothing: nothing has changed, and the teacher is told.
   */
  record(results: readonly Result[], goOn?: (work: Work) => Work): readonly Attempt[] | undefined
  /** Hands over what the draft still holds. */
  send(): Promise<void>
}

interface Deps {
  env: Pick<Env, 'clock' | 'random'>
  life: Pick<PageLife, 'holds'>
  handOver: HandOver
  checks: ReceiptChecks
  exam: Exam
  book: WorkBook
  shelf: Shelf
  say: Say
}

/** The outbox makes room as the computer books what it holds. */
const RETRY_MS = 15_000

export function createRecorder({ env, life, handOver, checks, exam, book, shelf, say }: Deps): Recorder {
  const sending = createSending({ handOver, checks })
  const forget = (qid: string) => {
    const work = book.now.peek()
    const isKept = book.change({ ...work, unsent: work.unsent.filter((one) => one.qid !== qid) })
    if (!isKept) throw new Error(book.trouble.peek())
  }
  let stopRetry: Stop | undefined
  const send = async (): Promise<void> => {
    await sending.send(() => unsentOf(book.now.peek().unsent, forget))
    stopRetry?.()
    if (sending.stuck.peek()) stopRetry = env.clock.after(RETRY_MS, () => void (life.holds() && send()))
  }

  const usedIds = new Set<string>()
  /** The records of a round are made within one millisecond. */
  const newRecordId = (): string => {
    const id = `hub-${env.clock.now()}-${randomText(env, 4)}`
    if (usedIds.has(id)) return newRecordId()
    usedIds.add(id)
    return id
  }

  return {
    stuck: sending.stuck,
    send,
    record(results, goOn = (work) => work) {
      const [work, project] = [book.now.peek(), book.project.peek()]
      if (!project) return undefined
      const last = [...shelf.attempts.peek(), ...work.rows].reduce(
        (most, { place }) => Math.max(most, place),
        0,
      )
      const numbered = results.map((result) => ({
        ...handOver.number(),
        payload: buildRecord(exam, result, { project, sex: work.sex, recordId: newRecordId() }),
      }))
      const added = numbered.map(({ payload, qid, binding }, at) => ({
        record: payload,
        qid,
        destination: binding.destination,
        place: last + at + 1,
      }))
      const recorded = { ...work, rows: [...work.rows, ...added], unsent: [...work.unsent, ...numbered] }
      if (!book.change(goOn(recorded))) {
        say('bad', '手机发起状态未能保存，本次没有登记；请保持页面开启并重试')
        return undefined
      }
      void send()
      return added
    },
  }
}

/** What the teacher reads after a round or a dictated list. */
export const batchText = (count: number, projectName: string): string =>
  `只在手机 ${count} 人（${projectName}）`
