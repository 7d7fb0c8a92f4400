import type { Env } from '../../../../kit/env/env.ts'
import { randomText } from '../../../../kit/text/random-text.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { ITEM_PREFIX } from '../../hub/outbox/storage/outbox-store.ts'
import type { MessageType, Payload, ResubmitOptions, SubmitMeta, SubmitResult } from '../../hub/records.ts'
import { PageEnded, type PageLife } from '../page-life.ts'

/**
 * A record as its draft keeps it, from before it is first handed over. Number, time and binding never change
 * again: however often it is handed over, it stays one record.
 */
export interface NumberedRecord<Data extends object = Payload> extends ResubmitOptions {
  payload: Data
  /** Another page has handed it over. It is not given again: the teacher may have deleted it there since. */
  given?: true
}

export interface HandOver {
  /** Number, time and binding for a new record. Save it in the draft with them, then hand it over. */
  number(): ResubmitOptions
  /** Whether the outbox, or the computer, has the record. */
  has(record: Pick<ResubmitOptions, 'qid'>): boolean
  /**
   * Hands the record to the outbox, unless it is there already. Once this resolves the record will reach the
   * computer without the page. When it fails the record is nowhere but in the draft, to be handed over again:
   * when the teacher asks for it, and whenever the page opens.
   */
  give(
    type: MessageType,
    record: NumberedRecord<object>,
    options?: { meta?: SubmitMeta; localFirst?: boolean },
  ): Promise<SubmitResult>
}

interface Deps {
  hub: Pick<MHub, 'submit' | 'receipt'>
  life: Pick<PageLife, 'binding' | 'wait'>
}

export function createHandOver(env: Pick<Env, 'clock' | 'random' | 'local'>, { hub, life }: Deps): HandOver {
  const has: HandOver['has'] = ({ qid }) =>
    hub.receipt(qid) !== null || env.local.get(ITEM_PREFIX + qid) !== null

  /** What can be said of a record that has left the draft, without a word from the computer. */
  const known = ({ qid, binding }: ResubmitOptions): SubmitResult => {
    const state = hub.receipt(qid)?.state
    if (state) return { ok: true, qid, state, alreadyReceived: true }
    return { queued: true, qid, state: 'local_pending', destination: binding.destination }
  }

  return {
    has,
    number: () => ({
      qid: `q-${env.clock.now().toString(36)}-${randomText(env, 8)}`,
      at: new Date(env.clock.now()).toISOString(),
      binding: life.binding,
    }),
    async give(type, record, { meta, localFirst } = {}) {
      if (record.given || has(record)) return known(record)
      const { qid, at, binding, payload } = record
      try {
        return await life.wait(hub.submit(type, payload as Payload, meta, { qid, at, binding }, localFirst))
      } catch (error) {
        if (error instanceof PageEnded || !has(record)) throw error
        return known(record)
      }
    },
  }
}
