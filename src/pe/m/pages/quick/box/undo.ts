/*
 * Takes a logged record back, either by removing it from the outbox or by handing over a second
 * record that cancels it. `run` starts `undo`, which refreshes the receipt, lets `planFor` find
 * the way and acts on the kind of plan. Before either step the log gets a mark, `removing` or
 * `cancellation`, and the mark goes when the step is settled. `resume` looks for marks that are
 * left and finishes their steps.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { Clock } from '../../../../../kit/env/env.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { type QuickUndoPlan, undoPlan } from '../../../../quick-command/undo-plan.ts'
import { scopeText, WEB_SCOPE } from '../../../hub/account/owner-scope.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { WithOutboxStorage } from '../../../hub/outbox/storage/locked-storage.ts'
import type { SubmitResult } from '../../../hub/records.ts'
import { PageEnded } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { type Cancellation, canUndo, type QuickLogEntry, UNDO_UNDER_WAY } from './entries.ts'
import type { BoxScope, Tell } from './scope.ts'
import type { StoredList } from './stored-list.ts'

/**
 * Keyed by the kind of plan. `label` goes with the record that is handed over, `subject` into the
 * message for one still queued on the phone, and `sent` is told when it was not queued.
 */
const WORDS = {
  counter: {
    label: '撤销·一句话积分',
    subject: '对冲流水',
    sent: '对冲流水已送到电脑收件箱，请在课堂积分页核对入库后的净分',
  },
  leave_close: {
    label: '撤销·销假',
    subject: '销假',
    sent: '销假已送到电脑收件箱，电脑端入库后才生效',
  },
}

/**
 * The undefined member clears the mark in the same write, since JSON leaves such members out.
 */
const REMOVED = { undone: true, undoStatus: '本机已撤销', removing: undefined }

export interface Undo {
  /** The entry that is being taken back. */
  readonly busyWith: ReadonlySignal<string | undefined>
  /** Takes an entry's record back, or says why not; one at a time. */
  run(id: string): Promise<void>
  /** Finishes the undos that a killed page began. */
  resume(): Promise<void>
}

interface Deps {
  clock: Pick<Clock, 'now'>
  hub: Pick<MHub, 'refreshReceipts' | 'receipt' | 'verifiedOwner' | 'draftScope' | 'queuedText' | 'sheet'>
  withOutboxStorage: WithOutboxStorage
  scope: BoxScope
  handOver: HandOver
  log: StoredList<QuickLogEntry>
  tell: Tell
}

export function createUndo({ clock, hub, withOutboxStorage, scope, handOver, log, tell }: Deps): Undo {
  const busyWith = signal<string | undefined>(undefined)

  // `find` reads the stored list again, so an undo made in another tab counts. It is asked anew
  // after each wait that comes before a change.
  const undoable = (id: string) => {
    const entry = log.find(id)
    return entry && canUndo(entry) ? entry : undefined
  }

  async function undo({ id, qid }: QuickLogEntry): Promise<void> {
    await scope.confirm()
    // The plan depends on the receipt, so the latest one is fetched before `planFor` reads it.
    if (qid) await scope.wait(hub.refreshReceipts([qid]))
    const plan = await scope.wait(planFor(id))
    // For `queue-remove` the work is already done here and just the message is left. An undefined
    // plan matches no case and ends without a word.
    switch (plan?.kind) {
      case 'queue-remove':
        return tell('ok', '已撤销：记录还在本机、没送到电脑，已从待传队列移除')
      case 'counter':
      case 'leave_close':
        // The cancelling record gets a number of its own, which is stored with it, so `resume`
        // hands it over under the same one.
        return cancel(id, { ...plan, ...handOver.number() })
      case 'hint':
        return void hub.sheet('撤销说明', [{ k: 'ok', label: '知道了', hint: plan.text }])
      case 'none':
        return tell('warn', '该操作没有需要撤销的内容')
    }
  }

  /** Nothing when another tab was quicker. A record that never left the phone is gone when this resolves. */
  function planFor(id: string): Promise<QuickUndoPlan | undefined> {
    return withOutboxStorage(({ getItem, removeItem }) => {
      const entry = undoable(id)
      if (!entry) return undefined
      const ownerScope = scope.anonymous ? WEB_SCOPE : scopeText(hub.verifiedOwner())
      const receipt = entry.qid ? hub.receipt(entry.qid) : null
      const storage = {
        // A refused record stays in the outbox, but is not on its way: the teacher needs the computer's reason.
        getItem: receipt?.state === 'failed' ? () => null : getItem,
        removeItem(key: string) {
          // The mark comes first and the final state last. If the page dies in between, `removing`
          // tells `resume` to look whether the record is still there.
          log.amend(id, { removing: true })
          removeItem(key)
          log.amend(id, REMOVED)
        },
      }
      const record = { ...entry, ownerScope, destination: hub.draftScope() }
      return undoPlan(record, storage, receipt, clock.now())
    })
  }

  async function cancel(id: string, cancellation: Cancellation): Promise<void> {
    // Another tab may have begun an undo since the plan was made.
    if (!undoable(id)) return
    const undoSid = cancellation.payload.sid
    // Once this is stored, `canUndo` is false and a second tap does nothing. If it cannot be
    // stored, nothing is handed over.
    if (!log.amend(id, { undoPending: true, undoSid, undoStatus: UNDO_UNDER_WAY, cancellation })) {
      throw new Error('撤销记录未保存，请先检查本机存储')
    }
    const result = await give(id, cancellation)
    // The log is settled by now, so a failure here changes just what the teacher is told.
    await scope.confirm()
    const { subject, sent } = WORDS[cancellation.kind]
    tell('ok', result.queued ? hub.queuedText(subject, result) : sent)
  }

  /** When the outbox does not take it, the entry can be undone again. */
  async function give(id: string, cancellation: Cancellation): Promise<SubmitResult> {
    const { kind, channel, payload } = cancellation
    const n = 'rows' in payload ? payload.rows.length : 1
    const meta = { cls: payload.className, n, label: WORDS[kind].label }
    // A page that ended leaves `cancellation` in the log for `resume`; other errors clear it.
    const result = await handOver.give(channel, cancellation, { meta }).catch((error) => {
      if (error instanceof PageEnded) throw error
      log.amend(id, { undoPending: false, undoStatus: '', cancellation: undefined })
      throw new Error(`撤销提交失败：${errorText(error)}`)
    })
    // `undoPending` stays true on this path, which keeps the entry from being undone again.
    if (result.state === 'failed') {
      // The refused record stays in the outbox and may yet be booked by hand: a second one could count twice.
      log.amend(id, { cancellation: undefined })
      throw new Error(`撤销提交失败：${hub.receipt(cancellation.qid)?.reason || '请在电脑端核对'}`)
    }
    const undoStatus = result.queued ? '撤销已存本机' : '撤销已送电脑'
    log.amend(id, { undone: true, undoPending: false, undoStatus, cancellation: undefined })
    return result
  }

  return {
    busyWith,
    async run(id) {
      const entry = undoable(id)
      if (!entry || busyWith.value) return
      busyWith.value = id
      // `attempt` catches the failure, so `busyWith` is cleared in either case.
      await scope.attempt(() => undo(entry))
      busyWith.value = undefined
    },
    async resume() {
      for (const entry of log.entries.value) {
        const { id, removing, cancellation } = entry
        // If the record is still in the outbox, the removal did not happen: the mark goes and the
        // entry can be undone again. Otherwise the removal is written down as done.
        if (removing) log.amend(id, handOver.has(entry) ? { removing: undefined } : REMOVED)
        // Each cancellation has its own `attempt`, so one that fails is told and the next is still
        // tried.
        if (cancellation) await scope.attempt(async () => void (await give(id, cancellation)))
      }
    },
  }
}
