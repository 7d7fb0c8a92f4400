/*
 * Carries a confirmed command from its card to the outbox, with a log entry that outlives the
 * page. `execute` confirms the account, builds the write, stores an entry that has `unsent`, and
 * then calls `give`, which hands the record over and clears `unsent`. `resume` sends the entries
 * that still have `unsent` through the same `give`, without asking or announcing anything. Both
 * run inside `alone`, so they share one `busy` flag and cannot overlap.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { QuickCommand } from '../../../../quick-command/command.ts'
import type { QuickContext } from '../../../../quick-command/roster.ts'
import { buildWrites } from '../../../../quick-command/writes.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { SubmitResult } from '../../../hub/records.ts'
import { PageEnded } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { School } from '../school.ts'
import {
  MOST_LOGGED,
  type ParkedSentence,
  type QuickLogEntry,
  type RecordWrite,
  type Unsent,
} from './entries.ts'
import type { BoxScope, Tell } from './scope.ts'
import type { StoredList } from './stored-list.ts'

/** A command on its confirm card. */
export interface Order {
  command: QuickCommand
  sentence: string
  /** Where it comes out of the parked sentences. */
  parkedId?: string
}

export interface Execution {
  readonly busy: ReadonlySignal<boolean>
  /** Carries out a confirmed command; one at a time. */
  run(order: Order): Promise<void>
  /** Hands over what a killed page had logged and no more. */
  resume(): Promise<void>
}

interface Deps {
  hub: Pick<MHub, 'getConfig' | 'queuedText' | 'receipt'>
  scope: BoxScope
  school: School
  handOver: HandOver
  log: StoredList<QuickLogEntry>
  parked: StoredList<ParkedSentence>
  tell: Tell
  context(): QuickContext
  open(address: string): void
  /** The order stays in the log: its card must not be confirmed again. */
  spent(order: Order): void
}

export function createExecution(deps: Deps): Execution {
  const { hub, scope, school, handOver, log, parked, tell } = deps
  const busy = signal(false)

  // A call that comes while another runs returns at once and does nothing. `attempt` catches what
  // the work throws, so `busy` is cleared after a failure too.
  async function alone(work: () => Promise<void>): Promise<void> {
    if (busy.value) return
    busy.value = true
    await scope.attempt(work)
    busy.value = false
  }

  async function execute(order: Order): Promise<void> {
    await scope.confirm()
    // Points for a whole class are refused when the latest roster cannot be fetched. The refresh
    // has to end before `deps.context()` is read below.
    if (order.command.type === 'classpoints') await refreshRoster()
    const [write] = buildWrites(order.command, deps.context())
    if (!write) throw new Error('班级名单已变化或指令缺少学生，本次没有提交；请重新核对')
    // A timer is a page to open and no record: it is neither logged nor handed over.
    if (write.channel === 'timer') return deps.open(write.href)

    const entry = newEntry(order, write)
    // The entry must be stored before the hand-over. A page killed in between then leaves `unsent`
    // behind for `resume`; when the entry cannot be stored, nothing is handed over.
    if (!log.change((entries) => [...entries, entry])) throw notSubmitted('本机存储不可用，请先检查本机存储')
    // After a failure that took the entry back, `find` gives nothing and the card can be confirmed
    // again. If the entry is still there, the card is spent, because `resume` would send the
    // record a second time beside a new one.
    const result = await give(entry, entry.unsent).finally(() => {
      if (log.find(entry.id)) deps.spent(order)
    })
    await scope.confirm()
    announce(entry, result)
  }

  /** The page keeps the new roster: the teacher's next check counts the class as it is now. */
  async function refreshRoster(): Promise<void> {
    const asking = hub.getConfig(true).catch(() => {
      throw new Error('暂时无法核对最新班级名单，整班积分没有提交；请连接电脑后重试')
    })
    // `wait` throws when the scope no longer holds, so a roster that arrives too late is not put
    // in place.
    school.config.value = await scope.wait(asking)
  }

  function newEntry({ command, sentence, parkedId }: Order, { channel, payload }: RecordWrite) {
    // The number is taken once and kept in the entry, so a later `resume` hands over the same
    // `qid`, time and binding.
    const { qid, at, binding } = handOver.number()
    const { title } = command.confirm
    const n = 'rows' in payload ? payload.rows.length : 1
    return {
      id: freeId(Date.parse(at), log.read()),
      at,
      text: sentence || title,
      cmdType: command.type,
      channel,
      sid: payload.sid,
      payload,
      undone: false,
      queued: false,
      qid,
      unsent: { binding, meta: { cls: payload.className, n, label: `一句话·${title}` }, parkedId },
    }
  }

  /** When it fails, the record is nowhere and its entry is taken back. */
  async function give(entry: QuickLogEntry, { binding, meta, parkedId }: Unsent): Promise<SubmitResult> {
    const { id, qid, at, channel, payload } = entry
    // `PageEnded` passes through with the entry untouched, so `unsent` stays for `resume`. After
    // any other error the entry is removed; if even that fails, the message says that the sentence
    // will be submitted at the next opening.
    const result = await handOver.give(channel, { qid, at, binding, payload }, { meta }).catch((error) => {
      if (error instanceof PageEnded) throw error
      if (log.remove(id)) throw notSubmitted(errorText(error))
      throw new Error(`提交失败：${errorText(error)}（这句已记在手机上，重开本页时会再提交）`)
    })
    // This comes before `unsent` is cleared, because `parkedId` is kept in there: a page killed
    // between the two steps can still finish both.
    if (parkedId) parked.remove(parkedId)
    log.amend(id, { queued: result.queued === true, unsent: undefined })
    // The list runs oldest first, so the slice drops from the front: of 103 entries the first 3
    // go.
    if (log.entries.value.length > MOST_LOGGED) log.change((entries) => entries.slice(-MOST_LOGGED))
    return result
  }

  function announce({ qid }: QuickLogEntry, result: SubmitResult): void {
    // A refusal is a result and not an error: `give` has kept the entry, and the reason comes from
    // the receipt.
    if (result.state === 'failed') tell('bad', `提交失败：${hub.receipt(qid)?.reason || '请在电脑端核对'}`)
    else if (result.queued) tell('ok', `${hub.queuedText('记录', result)}（可撤销）`)
    else tell('ok', '已提交，电脑端入库后生效（可撤销）')
  }

  return {
    busy,
    run: (order) => alone(() => execute(order)),
    resume: () =>
      alone(async () => {
        // Entries go one after another over the list as it was at the start. A failure is told and
        // the next entry still gets its turn; a page that ended stops the loop.
        for (const entry of log.entries.value) {
          if (!entry.unsent) continue
          await give(entry, entry.unsent).catch((error: unknown) => {
            if (error instanceof PageEnded) throw error
            tell('bad', `「${entry.text}」${errorText(error)}`)
          })
        }
      }),
  }
}

function notSubmitted(reason: string): Error {
  return new Error(`提交失败：${reason}（未入执行记录）`)
}

/** Two tabs may confirm in the same millisecond. */
function freeId(time: number, entries: readonly QuickLogEntry[]): string {
  // The id is the time in base 36, moved on by a millisecond until it is free: for time 1000 it is
  // `qcrs`, and if that is taken, 1001 gives `qcrt`.
  const id = `qc${time.toString(36)}`
  return entries.some((entry) => entry.id === id) ? freeId(time + 1, entries) : id
}
