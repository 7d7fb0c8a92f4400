/*
 * Follows one sent roster record and turns what is known of it into a message for the page. After
 * follow has named the record, the computed standing is worked out from the hub's receipt, and
 * again when the receipt checks have news. A verdict is given only if the scope is the one the
 * record was followed under and handOver has the record; otherwise the standing is a warning
 * without a verdict.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Message } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { createReceiptChecks } from '../../../recording/sending/receipt-checks.ts'
import { isWaiting, type SentRecord, type Verdict, verdictOf } from '../../../recording/sending/receipts.ts'

export interface Standing extends Message {
  qid: string
  /** Nothing where the record cannot be judged from here. */
  verdict?: Verdict
}

/** Follows the one roster record that the page speaks of. */
export interface ReceiptLine {
  readonly standing: ReadonlySignal<Standing | undefined>
  follow(qid: string): void
  clear(): void
}

interface Deps {
  hub: Pick<MHub, 'receipt' | 'refreshReceipts' | 'submissionBinding'>
  life: PageLife
  handOver: Pick<HandOver, 'has'>
  /** The form scope; empty while it cannot be read. */
  scope(): string
}

const WORDS: Readonly<Record<Verdict, Message>> = {
  local: { text: '已存手机，尚未送到电脑。' },
  queued: { text: '已存手机，等待补传到原电脑。' },
  received: { text: '电脑已收件，仍待核对入账。' },
  committed: { tone: 'ok', text: '电脑已核对入账，请到电脑名册查看实际新增和冲突。' },
  failed: { tone: 'bad', text: '这笔名单需处理，请到原电脑核对；手机原件保留。' },
  unknown: { tone: 'warn', text: '这笔名单状态待核对，请查看原记录。' },
}

export function createReceiptLine(env: Pick<Env, 'clock' | 'page'>, deps: Deps): ReceiptLine {
  const { hub, life, handOver, scope } = deps
  const followed = signal<(SentRecord & { formScope: string }) | undefined>(undefined)
  // Names the record only while its verdict is a waiting one; a settled record, or none, gives an
  // empty list.
  const checks = createReceiptChecks(env, { hub, life }, () => {
    const record = followed.peek()
    return record && isWaiting(verdictOf(record, hub.receipt(record.qid))) ? [record.qid] : []
  })

  function standingOf(record: SentRecord & { formScope: string }): Standing {
    const { qid } = record
    const doubt = (text: string): Standing => ({ qid, tone: 'warn', text })
    // This test must come first: an empty scope also differs from the record's, and would be
    // reported as a changed account.
    if (!scope()) return doubt('当前身份暂不能核对原记录，请回原环境查看。')
    if (scope() !== record.formScope)
      return doubt('账号或电脑已变化，原提交结果请回原环境核对；本机名单不变。')
    // Without a verdict the standing is not 'committed', so the computer's questions stay hidden
    // in sending.ts.
    if (!handOver.has(record)) return doubt('已取得原记录号，当前状态暂未核对，请查看原记录，勿重复发送。')
    const verdict = verdictOf(record, hub.receipt(qid))
    return { qid, verdict, ...WORDS[verdict] }
  }

  let last: Standing | undefined
  return {
    standing: computed(() => {
      // Read only to subscribe: news of a receipt must renew the standing even when the followed
      // record is the same.
      void checks.news.value
      const record = followed.value
      // Under the cover nothing can be read: what was known stands until the teacher is back.
      if (record && last?.qid === record.qid && !scope() && !life.ended.value) return last
      last = record && standingOf(record)
      return last
    }),
    follow(qid) {
      const { destination, formScope } = hub.submissionBinding()
      // A new object counts as a change even for the same qid, so the record is judged afresh. It
      // is set before checks.sent, since the callback given to the checks reads it.
      followed.value = { qid, type: 'roster', destination, formScope }
      checks.sent()
    },
    clear() {
      followed.value = undefined
    },
  }
}
