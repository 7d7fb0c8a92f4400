/*
 * Lists a class's leaves from the phone's ledger and closes them by noting the closing there
 * before the message goes to the computer. `close` asks the teacher, stores time, number and
 * destination in the entry, and hands it over; `resume` hands over noted closings that the
 * hand-over does not hold, and `open` names those without a final receipt. The ledger is what they
 * share: `rows` is only a picture of it, which `paint` must redraw after a change.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { errorFlags } from '../../../hub/hub-error.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { ClassRoster } from '../../../recording/class/roster.ts'
import type { Say } from '../../../recording/messages.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { ReceiptChecks } from '../../../recording/sending/receipt-checks.ts'
import {
  closeMessage,
  closeStatus,
  isClosed,
  isOfClass,
  type LeaveEntry,
  type LeaveLedger,
  originWarning,
  rangeText,
} from './ledger.ts'

const MOST_ROWS = 20
const CHANGED = '请假记录已变化，请重新核对'

export interface LeaveRow {
  entry: LeaveEntry
  /** Stands in place of the button: what the computer said, or why the leave cannot be closed here. */
  note: string
}

export interface LeaveClosing {
  /** The leaves of this class, newest first; nothing when the phone's list cannot be read. */
  rows: ReadonlySignal<LeaveRow[] | undefined>
  paint(): void
  close(lid: string): Promise<void>
  /** Hands over what an earlier visit could not. */
  resume(): void
  /** Closings that the computer has not decided on. */
  open(): string[]
}

interface Deps {
  hub: Pick<MHub, 'draftScope' | 'receipt' | 'sheet' | 'queuedText' | 'verifyNativeAccount'>
  life: PageLife
  ledger: LeaveLedger
  handOver: HandOver
  checks: ReceiptChecks
  roster: ClassRoster
  say: Say
  /** A roll call is on its way. */
  busy: ReadonlySignal<boolean>
}

/** The leaves that this phone recorded for the class, and their end when the student is back. */
export function createLeaveClosing(deps: Deps): LeaveClosing {
  const { hub, life, ledger, handOver, checks, roster, say } = deps
  const rows = signal<LeaveRow[] | undefined>([])
  let closing = false

  const receiptOf = ({ close_qid }: LeaveEntry) => (close_qid ? hub.receipt(close_qid) : null)
  const paint = () => {
    if (!life.holds()) return
    try {
      const destination = hub.draftScope()
      const noteOf = (entry: LeaveEntry) =>
        isClosed(entry) ? closeStatus(entry, receiptOf(entry)) : originWarning(entry, destination)
      // The class is filtered first, so leaves of other classes take up none of the 20 places. The
      // ledger runs oldest first: of 25 leaves the 6th to the 25th remain, and the 25th is shown
      // on top.
      rows.value = ledger
        .read()
        .filter((entry) => isOfClass(entry, roster))
        .slice(-MOST_ROWS)
        .reverse()
        .map((entry) => ({ entry, note: noteOf(entry) }))
    } catch {
      rows.value = undefined
    }
  }

  /** The leave, if it can still be closed here. */
  const closable = (lid: string): LeaveEntry => {
    const entry = ledger.find(lid)
    if (!entry || isClosed(entry)) throw new Error(CHANGED)
    const warning = originWarning(entry, hub.draftScope())
    if (warning) throw new Error(warning)
    return entry
  }

  // Number and time come from the entry, so a closing that is resumed goes out under the number it
  // was first given, the one by which `receiptOf` looks up the answer.
  const give = (entry: LeaveEntry & { close_pending: string; close_qid: string }) => {
    const { close_pending: at, close_qid: qid } = entry
    const record = { qid, at, binding: life.binding, payload: closeMessage(entry, roster, at) }
    const meta = { cls: entry.className || roster.className, n: 1, label: `销假 ${entry.name}` }
    return handOver.give('leave_close', record, { meta })
  }

  const close = async (lid: string) => {
    await life.wait(hub.verifyNativeAccount(true))
    const entry = closable(lid)
    const picked = await hub.sheet(`确认销假：${entry.name}（${rangeText(entry)}）`, [
      { k: 'close', label: '确认销假', hint: '电脑上这条请假会改成「已销假」，不再提醒' },
    ])
    if (picked !== 'close') return
    await life.wait(hub.verifyNativeAccount(true))
    // Checked again, because the ledger or the destination may have changed while the sheet was
    // open. This fresh entry is the one that is marked, and put back on failure.
    const open = closable(lid)
    const { qid, at, binding } = handOver.number()
    const closed = { ...open, close_pending: at, close_qid: qid, close_destination: binding.destination }
    // Stored before sending: should the page end in between, the entry already holds the number
    // and destination that `resume` needs.
    ledger.replace(closed)
    paint()
    try {
      const reply = await give(closed)
      if (reply.queued) say('warn', hub.queuedText('销假', reply), { ms: 3000 })
      else {
        say('ok', '销假已发到电脑，电脑确认后这里会显示「电脑已销假」', { ms: 3000 })
        checks.sent()
      }
    } catch (error) {
      // A failed hand-over takes the mark off again, so the leave can be closed anew. When only
      // the page has ended the mark stays, and `resume` can pick it up.
      if (!(error instanceof PageEnded)) ledger.replace(open)
      throw error
    }
  }

  return {
    rows,
    paint,
    async close(lid) {
      // The flag covers the whole course including the open sheet, so a second press cannot give
      // the same leave another number.
      if (closing || deps.busy.peek() || !life.holds()) return
      closing = true
      try {
        await close(lid)
      } catch (error) {
        const trouble = errorFlags(error).notEnqueued ? '销假未保存' : '销假未提交'
        if (!(error instanceof PageEnded)) say('bad', `${trouble}：${errorText(error)}`)
      } finally {
        closing = false
        // Runs after a refusal or a cancelled sheet too, so the row shows what the ledger holds by
        // then.
        paint()
      }
    },
    resume() {
      for (const entry of readOr(ledger, [])) {
        const { close_pending, close_qid, close_destination } = entry
        // A closing noted for another computer is passed over until the page is bound to that one.
        const ours = close_pending && close_qid && close_destination === life.binding.destination
        if (!ours || handOver.has({ qid: close_qid })) continue
        // A failure is swallowed and the entry keeps its mark, so a later `resume` tries it again.
        give({ ...entry, close_pending, close_qid }).then(paint, () => undefined)
      }
    },
    open: () =>
      readOr(ledger, []).flatMap((entry) => {
        // A missing receipt counts as undecided, as does a state other than these two. Entries of
        // all classes are looked at here, unlike in `rows`.
        const settled = ['committed', 'failed'].includes(receiptOf(entry)?.state ?? '')
        return entry.close_qid && !settled ? [entry.close_qid] : []
      }),
  }
}

function readOr(ledger: LeaveLedger, otherwise: LeaveEntry[]): LeaveEntry[] {
  try {
    return ledger.read()
  } catch {
    return otherwise
  }
}
