import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Say } from '../../../recording/messages.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { ReceiptChecks } from '../../../recording/sending/receipt-checks.ts'
import { isWaiting, type Verdict, verdictOf } from '../../../recording/sending/receipts.ts'
import { sameBinding } from '../../../recording/sending/same-binding.ts'
import type { LessonContext } from '../../../shell/lessons/resolution.ts'
import type { LeaveLedger } from '../leave/ledger.ts'
import { noteAttendance } from '../lesson/record.ts'
import type { GiveCall } from './give.ts'
import { bookedAs, type SentRollCall } from './message.ts'
import type { Work } from './work.ts'

export interface Sending {
  /** A roll call is being handed over, or the computer is being asked. */
  busy: ReadonlySignal<boolean>
  verdict(sent: SentRollCall): Verdict
  /** Hands over the roll call that the draft holds. */
  send(): Promise<void>
  /** Asks the computer for the teacher, who is told the answer. */
  ask(): Promise<void>
  /** Draws the conclusions from what is known by now; false when nothing is decided. */
  settle(): boolean
  /** A tap now was meant for what the button said a moment ago, and must not touch the next roll call. */
  justTurned(): boolean
  /** Its number while the computer has not decided on it. */
  open(): string[]
}

interface Deps {
  env: Pick<Env, 'local' | 'clock'>
  hub: Pick<MHub, 'receipt' | 'ownedKey'>
  life: PageLife
  work: Work
  handOver: HandOver
  give: GiveCall
  checks: ReceiptChecks
  ledger: LeaveLedger
  lesson: LessonContext | undefined
  say: Say
}

const REST_MS = 1000

const HELD = '手机里的点名还在'
const NOT_YET = '电脑还没保存好这次点名，请稍等一会儿再看；不用重新提交'
const REFUSED = `电脑没能保存这次点名，请在电脑上看一下；${HELD}`
const DIFFERS = `电脑保存的点名和手机里的不一样，请在电脑上看一下；${HELD}`

/** Follows one roll call from the draft into the computer's books. */
export function createSending(deps: Deps): Sending {
  const { env, hub, life, work, handOver, give, checks, ledger, lesson, say } = deps
  /** Number of the roll call that is being handed over or asked about. */
  const running = signal('')
  let turnedAt = Number.NEGATIVE_INFINITY
  const current = () => work.now.peek().submission
  const verdict = (sent: SentRollCall) => {
    const { qid, binding } = sent
    const record = { qid, type: 'rollcall', destination: binding.destination, businessId: bookedAs(sent) }
    return verdictOf(record, hub.receipt(qid))
  }

  /** One step at a time for each roll call. The next one waits for none of an earlier one's. */
  const exclusively = async (step: (sent: SentRollCall) => Promise<void>) => {
    const sent = current()
    if (!sent || running.peek() === sent.qid) return
    running.value = sent.qid
    try {
      await step(sent)
    } finally {
      if (running.peek() === sent.qid) running.value = ''
    }
  }

  const mark = (sent: SentRollCall, notEnqueued: boolean) => {
    if (sent.notEnqueued === notEnqueued || current()?.qid !== sent.qid) return
    work.change({ ...work.now.peek(), submission: { ...sent, notEnqueued } })
  }

  /** Its leaves must not wait for the computer: the teacher may be gone by then. */
  const noteLeaves = (sent: SentRollCall) => {
    try {
      ledger.record(sent)
    } catch {
      say('warn', '点名请求已保存，但手机请假台账未能保存；请到电脑核对')
    }
  }

  const finish = (sent: SentRollCall) => {
    let trouble = ''
    try {
      ledger.record(sent)
    } catch {
      trouble = '电脑已确认点名，但手机请假台账未能保存；请到电脑核对'
    }
    const again = '请清理手机空间后点“查看电脑是否保存”重试'
    try {
      if (lesson) noteAttendance({ env, hub, handOver }, lesson, sent)
    } catch {
      say('warn', `电脑已保存点名，但手机未能保存本节确认标记；原点名编号和草稿已保留，${again}`)
      return
    }
    if (!work.startAnew()) {
      const kept = '原点名编号已保留，请点“查看电脑是否保存”重试'
      say('warn', `电脑已保存点名，但手机未能清除原草稿；${kept}`)
      return
    }
    turnedAt = env.clock.monotonic()
    work.readNoted()
    if (trouble) say('warn', trouble)
    else say('ok', '电脑已保存这次点名，可以点下一个班了')
  }

  /** The marks stay, to be sent once more under a new number. */
  const takeBack = (refused: SentRollCall) => {
    if (!work.change({ ...work.now.peek(), submission: null })) return
    ledger.forget(refused)
    say('warn', REFUSED)
  }

  const settle = () => {
    const sent = current()
    const now = sent && life.holds() ? verdict(sent) : undefined
    if (sent && now === 'committed') finish(sent)
    if (sent && now === 'failed') takeBack(sent)
    return now === 'committed' || now === 'failed'
  }

  return {
    busy: computed(() => running.value !== '' && running.value === work.now.value.submission?.qid),
    open() {
      const sent = current()
      return sent && isWaiting(verdict(sent)) ? [sent.qid] : []
    },
    verdict,
    settle,
    justTurned: () => env.clock.monotonic() - turnedAt < REST_MS,

    send: () =>
      exclusively(async (sent) => {
        const foreign = !sameBinding(sent.binding, life.binding)
        if (foreign && !handOver.has(sent)) {
          // It was numbered for another computer and never got away: its marks get a number for this one.
          work.change({ ...work.now.peek(), submission: null })
          return
        }
        try {
          const reply = await give(sent, work.draft.id)
          if (verdict(sent) === 'local') turnedAt = env.clock.monotonic()
          mark(sent, false)
          noteLeaves(sent)
          if (!reply.queued) checks.sent()
          settle()
        } catch (error) {
          if (error instanceof PageEnded) return
          mark(sent, true)
          say('warn', `还没确认电脑是否收到，${HELD}：${errorText(error)}`)
        }
      }),

    ask: () =>
      exclusively(async (sent) => {
        try {
          await checks.ask()
          if (current()?.qid === sent.qid && !settle())
            say('warn', verdict(sent) === 'unknown' ? DIFFERS : NOT_YET)
        } catch (error) {
          if (error instanceof PageEnded) return
          say('warn', `还没确认电脑是否保存，${HELD}：${errorText(error)}`)
        }
      }),
  }
}
