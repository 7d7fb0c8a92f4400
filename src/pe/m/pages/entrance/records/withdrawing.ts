/*
 * Takes a wrong record off the list by one of two ways, depending on what the computer has said of
 * it. A refused record is discarded from the outbox and forgotten at once. For any other, a
 * tombstone is queued and a withdrawal noted in the book, which hides the record while the answer
 * is awaited. `settle` later reads the receipts and either forgets the record for good or notes
 * the refusal, which brings it back.
 */
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Say } from '../../../recording/messages.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { WorkBook } from '../work/book.ts'
import { tombstoneOf } from '../work/record.ts'
import { type Attempt, type Withdrawal, withoutRecord } from '../work/state.ts'
import type { Shelf } from './shelf.ts'
import type { Standing } from './standing.ts'

/** A record is never changed: a wrong one is withdrawn, and the right one saved anew. */
export interface Withdrawing {
  /** True once the record has left the list. */
  withdraw(attempt: Attempt): Promise<boolean>
  /** Draws the conclusions from what the computer has answered. */
  settle(): void
}

interface Deps {
  hub: Pick<MHub, 'discardRefusedEntrance' | 'queuedText'>
  life: PageLife
  handOver: Pick<HandOver, 'number'>
  book: WorkBook
  shelf: Shelf
  standing: Standing
  mayRecord(): boolean
  send(): Promise<void>
  say: Say
}

const NOT_WITHDRAWN = '手机发起状态未能保存，本次没有撤销；请保持页面开启并重试'

export function createWithdrawing(deps: Deps): Withdrawing {
  const { hub, life, handOver, book, shelf, standing, mayRecord, send, say } = deps
  /** Records for which the outbox is being asked. */
  const busy = new Set<string>()
  // Each step runs only if the one before was kept, and the book lets go of the record last. If
  // the shelf fails, the withdrawal is still in the book for `settle` to try again. The shelf
  // answers true for a record it does not hold, so one that lies only in the draft passes too.
  const forget = (recordId: string) =>
    book.keep() && shelf.remove(recordId) && book.change(withoutRecord(book.now.peek(), recordId))
  // Keeps at most one withdrawal for a record. A new try replaces an earlier one together with its
  // refusal, and so hides the record again.
  const withWithdrawal = (withdrawal: Withdrawal) => {
    const work = book.now.peek()
    const others = work.withdrawals.filter(({ recordId }) => recordId !== withdrawal.recordId)
    return { ...work, withdrawals: [...others, withdrawal] }
  }
  const discard = async (recordId: string, qid: string) => {
    busy.add(recordId)
    try {
      await life.wait(hub.discardRefusedEntrance(qid))
    } finally {
      busy.delete(recordId)
    }
  }

  // The withdrawal and its tombstone go into the book in a single change, so neither is kept
  // without the other. Sending is not awaited: the record has left the list as soon as the change
  // is stored.
  function sendTombstone({ record, qid: recordQid }: Attempt): boolean {
    const number = handOver.number()
    const { qid, at, binding } = number
    const { destination } = binding
    const work = withWithdrawal({ recordId: record.record_id, recordQid, qid, destination })
    if (
      !book.change({ ...work, unsent: [...work.unsent, { ...number, payload: tombstoneOf(record, at) }] })
    ) {
      say('bad', NOT_WITHDRAWN)
      return false
    }
    say('warn', hub.queuedText('删除记录', { queued: true, qid, destination }))
    void send()
    return true
  }

  /** The computer has nothing of it, so nothing is sent. */
  async function dropRefused({ record, qid }: Attempt): Promise<boolean> {
    try {
      await discard(record.record_id, qid)
    } catch (error) {
      if (!(error instanceof PageEnded)) say('bad', `本次没有撤销，可重试：${errorText(error)}`)
      return false
    }
    const isGone = forget(record.record_id)
    if (isGone) say('ok', `已撤销${record.name}这条电脑未保存的成绩`)
    else say('bad', NOT_WITHDRAWN)
    return isGone
  }

  // Acts only on a final answer; while the verdicts are still open it does nothing. The record's
  // own refusal is looked at before the tombstone's: if both failed, the computer has nothing to
  // delete, and the record is forgotten instead of coming back.
  async function settleOne(withdrawal: Withdrawal): Promise<void> {
    const { recordId, recordQid, qid } = withdrawal
    const verdict = standing.judge(withdrawal)
    if (verdict === 'committed') forget(recordId)
    else if (standing.judge({ ...withdrawal, qid: recordQid }) === 'failed') {
      await discard(recordId, recordQid)
      forget(recordId)
    } else if (verdict === 'failed') {
      // Read before the discard, since without a receipt only the stock text would be left.
      const refusal = standing.reasonOf(qid)
      // Left in the outbox, it could be sent again behind the back of the list.
      await discard(recordId, qid)
      // Once the refusal is stored, `standing.attempts` lists the record again, which is why its
      // name is looked up only afterwards. If the change is not kept, the withdrawal still has no
      // refusal and is settled again later.
      if (!book.change(withWithdrawal({ ...withdrawal, refusal }))) return
      const back = standing.attempts.peek().find(({ record }) => record.record_id === recordId)
      say('bad', `电脑没有撤销${back?.record.name ?? '这位学生'}的成绩：${refusal}`)
    }
  }

  return {
    async withdraw(attempt) {
      const { record_id } = attempt.record
      // A record whose withdrawal is under way is no longer listed, so a second tap ends here and
      // queues no second tombstone.
      const isListed = standing.attempts.peek().some(({ record }) => record.record_id === record_id)
      if (!isListed || busy.has(record_id) || !mayRecord()) return false
      return standing.verdict(attempt) === 'failed' ? dropRefused(attempt) : sendTombstone(attempt)
    },
    settle() {
      const { withdrawals, unsent } = book.now.peek()
      for (const withdrawal of withdrawals) {
        // A tombstone that still stands in `unsent` has not been taken over by the outbox, so its
        // receipt is not judged yet.
        const isOnItsWay = unsent.some(({ qid }) => qid === withdrawal.qid)
        // What fails now is tried again with the next news.
        if (!withdrawal.refusal && !isOnItsWay && !busy.has(withdrawal.recordId)) {
          settleOne(withdrawal).catch(() => undefined)
        }
      }
    },
  }
}
