/*
 * Moves waiting taps from the drafts into the outbox, one op at a time. Each round picks a draft
 * that can go, claims its first fitting op into the draft's journal, hands that journal over and
 * then removes it. Since the claim is stored before the handover, an interrupted send is resumed
 * from the journal under the same qid. A failure ends the run and leaves its text in the failure
 * signal.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { rowCount } from '../../../../points/message.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { ClassAddress } from '../../../recording/class/roster.ts'
import { inPasses } from '../../../recording/in-passes.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { sameBinding } from '../../../recording/sending/same-binding.ts'
import { withClaim, withoutJournal } from './changes.ts'
import type { PointsDraft, PointsJournal, PointsPendingOp } from './format.ts'
import { batchOf, operationId } from './message.ts'
import type { Shelf } from './shelf.ts'
import type { Work } from './work.ts'

export interface Sending {
  readonly busy: ReadonlySignal<boolean>
  /** What the teacher reads after a send that failed. */
  readonly failure: ReadonlySignal<string>
  /** Hands over every tap of the class that can go: one message each, in the order of the taps. */
  submitAll(): void
}

interface Deps {
  env: Pick<Env, 'clock' | 'random'>
  hub: Pick<MHub, 'submissionBinding' | 'localDate'>
  life: PageLife
  place: ClassAddress
  shelf: Shelf
  work: Pick<Work, 'failure'>
  handOver: HandOver
  /** Whether the op's student or group is still the one that was tapped. */
  fits(op: PointsPendingOp): boolean
  /** The outbox has one more. */
  sent(): void
}

const SCOPE_CHANGED =
  '电脑配对已变化，请重新打开本页；账号或电脑已切换，这笔积分是否发出还不能确认；请回原账号、原电脑核对，勿重复点分：'
const NOT_SETTLED = '积分已存在手机里，可能已发到电脑；页面记录尚未整理好，请核对原电脑，不要重复点分：'
const NOT_SENT = '积分还没发到电脑，已保存在手机里：'

export function createSending({ env, hub, life, place, shelf, work, handOver, fits, sent }: Deps): Sending {
  const busy = signal(false)
  const failure = signal('')

  // A journal blocks the taps behind it: while it belongs to another binding, the draft cannot go
  // even if its pending ops fit.
  const canGo = ({ journal, pending }: PointsDraft) =>
    journal ? sameBinding(journal.binding, life.binding) : pending.some(fits)
  // Nothing is picked while work reports a failure.
  const nextDraft = () =>
    work.failure.peek() ? undefined : [...shelf.drafts.peek()].find(([, draft]) => canGo(draft))?.[0]

  /** A journal that is there already is resumed: whoever claimed it may be gone. */
  const claim = (draft: PointsDraft) => {
    // Ops that do not fit are passed over and stay pending, so a later one may go first.
    const op = draft.journal ? undefined : draft.pending.find(fits)
    if (!op) return draft
    const { qid, at, binding } = handOver.number()
    // The date is filled in on a copy only. The claim gets the op itself, because it removes it
    // from pending by object identity.
    const payload = batchOf({ ...op, date: op.date || hub.localDate() }, place, operationId(env, 'point'), at)
    return withClaim(draft, op, { version: 2, qid, at, binding, ready: [op], payload })
  }

  const give = (journal: PointsJournal) => {
    if (!sameBinding(journal.binding, life.binding)) {
      throw new Error('教师账号或原电脑已变化，请回原账号、原电脑核对原来那组积分')
    }
    const n = rowCount(journal.payload)
    const meta = { cls: place.className, n, label: `积分 ${n} 笔` }
    return handOver.give('points', journal, { meta, localFirst: true })
  }

  /** Empty when it went well, else what to tell. */
  const sendOne = async (id: string): Promise<string> => {
    // Tells the two kinds of failure apart: before the handover the points have not been sent,
    // after it they may have been, and the teacher must not tap again.
    let queued = false
    try {
      await life.wait(Promise.resolve())
      if (!sameBinding(hub.submissionBinding(), life.binding)) {
        throw new PageEnded('电脑地址或教师账号已变化，请刷新页面核对原来那组积分')
      }
      const { journal } = await shelf.change(id, claim)
      // No journal means that no op fitted any more when the claim ran, which is not an error.
      if (!journal) return ''
      await give(journal)
      queued = true
      // Passing the journal that was given keeps a newer one, claimed by another page meanwhile,
      // in place.
      await shelf.change(id, (draft) => withoutJournal(draft, journal))
      sent()
      return ''
    } catch (error) {
      return (error instanceof PageEnded ? SCOPE_CHANGED : queued ? NOT_SETTLED : NOT_SENT) + errorText(error)
    }
  }

  const submitAll = inPasses(async () => {
    let id = nextDraft()
    // With nothing left to send, an old failure text is cleared, unless work itself has failed.
    if (!id && !work.failure.peek()) failure.value = ''
    while (id) {
      busy.value = true
      failure.value = await sendOne(id)
      // The drafts are searched again each round, so a draft with three fitting taps comes up
      // three times. Stopping at a failure keeps the loop from picking the same draft endlessly.
      id = failure.peek() ? undefined : nextDraft()
    }
    busy.value = false
  })
  return { busy, failure, submitAll }
}
