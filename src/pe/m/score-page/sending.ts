import { type ReadonlySignal, signal } from '@preact/signals'
import { errorText } from '../../../kit/text/error-text.ts'
import type { MessageType, SubmitMeta, SubmitResult } from '../hub/records.ts'
import { PageEnded } from '../recording/page-life.ts'
import type { HandOver, NumberedRecord } from '../recording/sending/hand-over.ts'
import type { ReceiptChecks } from '../recording/sending/receipt-checks.ts'

/** A record that has its number in a draft, and is not known to be in the outbox. */
export interface Unsent {
  type: MessageType
  record: NumberedRecord<object>
  meta: SubmitMeta
  /** Records of one chain, such as one student's, never overtake each other. A chain that is stuck holds up no other. */
  chain: string
  /** What has to be done right before it is handed over. When that throws, the record stays behind. */
  before?(): Promise<void>
  /** The outbox has it: note that in the draft, or throw why that failed. It is then handed over again later. */
  given(reply: SubmitResult): void | Promise<void>
}

/** Hands records over behind the page, so that no key, lap or tap waits for the outbox. */
export interface Sending {
  /** Why the last run left something in its draft; empty when it left nothing. */
  readonly stuck: ReadonlySignal<string>
  /**
   * Hands over what `unsent` lists, in that order, after all earlier runs. The list is read again after each record,
   * so what is saved meanwhile goes along. Call it after each save and whenever the page opens. True when nothing
   * stayed behind; it never fails.
   */
  send(unsent: () => readonly Unsent[]): Promise<boolean>
}

interface Deps {
  handOver: Pick<HandOver, 'give'>
  checks: Pick<ReceiptChecks, 'sent'>
}

export function createSending({ handOver, checks }: Deps): Sending {
  const stuck = signal('')
  let line: Promise<unknown> = Promise.resolve()

  async function run(unsent: () => readonly Unsent[]): Promise<boolean> {
    const tried = new Set<string>()
    const troubles = new Map<string, string>()
    const pick = () => unsent().find(({ record, chain }) => !tried.has(record.qid) && !troubles.has(chain))
    for (let next = pick(); next; next = pick()) {
      const { type, record, meta, chain } = next
      tried.add(record.qid)
      try {
        if (next.before) await next.before()
        await next.given(await handOver.give(type, record, { meta, localFirst: true }))
        checks.sent()
      } catch (error) {
        if (error instanceof PageEnded) return false
        troubles.set(chain, errorText(error, '手机存储不可用'))
      }
    }
    const [first = ''] = troubles.values()
    stuck.value = first
    return troubles.size === 0
  }

  return {
    stuck,
    send(unsent) {
      const done = line.then(() => run(unsent))
      line = done
      return done
    },
  }
}
