/*
 * Sends refused scores again and asks for refused corrections to be dropped. The three ways on
 * share `exclusively`, so one runs at a time and a failed step ends as a message to the teacher. A
 * cancel request is stored on its operation in the kept test. It starts open, then is marked
 * queued once the hub call succeeds, or superseded if the operation turns out to be booked.
 * `giveUp` stores it before sending, so that `resume` can find it if the page is left in between.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { ResubmitOptions } from '../../../hub/records.ts'
import type { Say } from '../../../recording/messages.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { ReceiptChecks } from '../../../recording/sending/receipt-checks.ts'
import type { KeptTest, TestBook } from '../test/book.ts'
import type { ClassScoreCancelRequest, ClassScoreOperation } from '../test/class-test.ts'
import { cancellationOf } from './operations.ts'
import { changeOperation } from './sending.ts'

/** The ways on with a score that the computer refused. */
export interface Recovery {
  readonly busy: ReadonlySignal<boolean>
  /** Sends it once more, under its own number. */
  sendAgain(refused: ClassScoreOperation): Promise<void>
  /** Asks the computer to forget a refused correction; the score before it counts again. */
  giveUp(refused: ClassScoreOperation): Promise<void>
  /** Goes on with what was asked for before the page was left. */
  resume(): Promise<void>
}

interface Deps {
  hub: Pick<MHub, 'cancelFailedClassscore' | 'retryFailedClassscore' | 'refreshReceipts'>
  life: PageLife
  handOver: Pick<HandOver, 'number'>
  checks: Pick<ReceiptChecks, 'sent'>
  book: Pick<TestBook, 'kept'>
  isBooked(operation: ClassScoreOperation): boolean
  mayRecord(): boolean
  say: Say
}

export function createRecovery(deps: Deps): Recovery {
  const { hub, life, handOver, checks, book, isBooked, mayRecord, say } = deps
  const busy = signal(false)
  const kept = () => book.kept.peek()

  // A call while another runs, or while recording is not allowed, returns without a message.
  // `busy` is set before the first await, so two quick taps can't both get through.
  const exclusively = async (done: string, step: () => Promise<void>) => {
    if (busy.peek() || !mayRecord()) return
    busy.value = true
    try {
      await step()
      checks.sent()
      if (done) say('ok', done)
    } catch (error) {
      if (!(error instanceof PageEnded)) say('warn', errorText(error, '请检查连接后重试'))
    } finally {
      busy.value = false
    }
  }
  const keepCancel = (test: KeptTest, qid: string, cancel: ClassScoreCancelRequest) => {
    const next = changeOperation(test.now.peek(), qid, (operation) => ({ ...operation, cancel }))
    if (!test.change(next)) throw new Error(test.trouble.peek())
  }

  const sendCancel = async (
    test: KeptTest,
    { qid }: ClassScoreOperation,
    cancel: ClassScoreCancelRequest,
  ) => {
    const { payload } = cancel
    // The stored number, time and binding go along, so a repeat is sent under the same qid as the
    // first attempt.
    const options: ResubmitOptions = { qid: cancel.qid, at: cancel.at, binding: cancel.binding }
    try {
      await life.wait(hub.cancelFailedClassscore(qid, { ...payload }, options))
      keepCancel(test, qid, { ...cancel, queued: true })
    } catch (error) {
      // The test is read again because it may have changed during the wait. If the operation is
      // booked by now, the failure is swallowed and the request closed as superseded. Otherwise
      // the error goes on and the stored request stays as it was.
      const operation = test.now
        .peek()
        .rows.flatMap(({ operations }) => operations)
        .find((one) => one.qid === qid)
      if (error instanceof PageEnded || !operation || !isBooked(operation)) throw error
      keepCancel(test, qid, { ...cancel, superseded: true })
    }
  }
  // `shown` is the qid of the score itself, even when `qid` is that of its cancel request. A
  // failed refresh is ignored, so the teacher is told the first error.
  const retry = async (qid: string, shown: string) => {
    try {
      await life.wait(hub.retryFailedClassscore(qid))
    } catch (error) {
      // It may have been booked meanwhile.
      if (!(error instanceof PageEnded)) await life.wait(hub.refreshReceipts([shown])).catch(() => undefined)
      throw error
    }
  }
  const isOpen = (cancel: ClassScoreCancelRequest | undefined) =>
    cancel && !cancel.queued && !cancel.superseded

  return {
    busy,
    sendAgain: (refused) =>
      exclusively('已按原记录重新发送，等待电脑确认', async () => {
        const { cancel, qid } = refused
        // An open cancel is sent again, and a queued one is retried under its own qid. With none,
        // or a superseded one, the score itself is retried. Score s1 with queued cancel c1 thus
        // retries c1, but refreshes the receipt of s1.
        if (cancel && isOpen(cancel)) await sendCancel(kept(), refused, cancel)
        else await retry(cancel?.queued ? cancel.qid : qid, qid)
      }),
    giveUp: (refused) =>
      exclusively('已请求原电脑放弃，确认前原件继续保留', async () => {
        const test = kept()
        const cancel = refused.cancel ?? cancellationOf(refused, handOver.number())
        if (!cancel) return
        if (!refused.cancel) keepCancel(test, refused.qid, cancel)
        await sendCancel(test, refused, cancel)
      }),
    resume: () =>
      exclusively('', async () => {
        const test = kept()
        // One at a time: the first failure ends the loop and leaves the later requests open for
        // another call.
        for (const operation of test.now.peek().rows.flatMap(({ operations }) => operations)) {
          const { cancel } = operation
          if (cancel && isOpen(cancel)) await sendCancel(test, operation, cancel)
        }
      }),
  }
}
