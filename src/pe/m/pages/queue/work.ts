import { type Signal, signal } from '@preact/signals'
import { attempt } from '../../../../kit/attempt.ts'
import type { SubmitMeta, SubmitResult } from '../../hub/records.ts'
import type { Message } from '../../recording/messages.ts'
import type { PageLife } from '../../recording/page-life.ts'
import type { HandOver, NumberedRecord } from '../../recording/sending/hand-over.ts'
import type { FoundView, LineUpView } from './view.ts'

export type Screen = { mode: 'capture' } | { mode: 'mark' | 'sign'; view: LineUpView }

/** What labelling and signing share: the screen, its notice, and one record on its way at a time. */
export interface Work {
  readonly screen: Signal<Screen>
  readonly notice: Signal<Message | undefined>
  readonly submitting: Signal<boolean>
  /** Ask it before everything that a tap changes. */
  free(): boolean
  /**
   * Fails when the record is nowhere; sent again unchanged, it keeps its number. `note` is called before the record can
   * leave, and again when it has.
   */
  send<Data extends object>(
    type: 'queueview' | 'rollcall',
    payload: Data,
    meta: SubmitMeta,
    note?: (record: NumberedRecord<Data>) => void,
  ): Promise<SubmitResult>
}

export function createWork(
  life: Pick<PageLife, 'holds'>,
  handOver: HandOver,
  { view, notice }: FoundView,
): Work {
  const submitting = signal(false)
  let unsent: NumberedRecord<object> | undefined

  return {
    screen: signal<Screen>(view ? { mode: 'sign', view } : { mode: 'capture' }),
    notice: signal<Message | undefined>(notice ? { tone: 'warn', text: notice } : undefined),
    submitting,
    free: () => !submitting.peek() && life.holds(),
    async send(type, payload, meta, note) {
      if (!unsent || JSON.stringify(unsent.payload) !== JSON.stringify(payload)) {
        unsent = { ...handOver.number(), payload }
      }
      const record = { ...unsent, payload }
      submitting.value = true
      try {
        note?.(record)
        const reply = await handOver.give(type, record, { meta })
        unsent = undefined
        attempt(() => note?.(record))
        if (reply.state === 'failed') throw new Error('电脑入账失败，请在原电脑核对，原件仍保留')
        return reply
      } finally {
        submitting.value = false
      }
    },
  }
}
