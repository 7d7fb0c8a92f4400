import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../../kit/plain-data.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { isForgotten } from '../../../hub/outbox/receipts/forgotten.ts'
import { RECEIPT_PREFIX } from '../../../hub/outbox/receipts/store.ts'
import type { SubmissionBinding } from '../../../hub/records.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { verdictOf } from '../../../recording/sending/receipts.ts'
import { type Followed, type PointsDraft, type PointsUndoIntent, sameBinding } from './format.ts'
import type { Shelf } from './shelf.ts'

/** `sent`: the outbox or the computer has it. `foreign`: it was made for another computer. */
export type Fate = 'unsent' | 'sent' | 'committed' | 'failed' | 'foreign'

export interface Fates {
  /** Changes whenever a fate may have changed. */
  readonly news: ReadonlySignal<number>
  of(message: Followed): Fate
  /** Of the tap that an undo takes back. */
  ofOriginal(intent: PointsUndoIntent, draft: PointsDraft): Fate
}

interface Deps {
  env: Pick<Env, 'local' | 'page'>
  hub: Pick<MHub, 'receipt'>
  handOver: Pick<HandOver, 'has'>
  shelf: Pick<Shelf, 'drafts'>
  binding: SubmissionBinding
}

/** These come with every tap, and never with the computer's verdict on one. */
const NO_VERDICT: readonly unknown[] = ['queued', 'sent', 'retry', 'connection']

/** What became of the messages. Remembered between two news: a day has hundreds, and every tap draws them. */
export function followFates({ env, hub, handOver, shelf, binding }: Deps): Fates {
  const news = signal(0)
  const known = new Map<string, Fate>()

  /** A tap is in its draft's journal until the outbox has it; an undo says so itself. */
  const wasHandedOver = (message: Followed | PointsUndoIntent) =>
    'opId' in message
      ? message.queued === true
      : ![...shelf.drafts.peek().values()].some(({ journal }) => journal?.qid === message.qid)
  const ask = (message: Followed): Fate => {
    if (!sameBinding(message.binding, binding)) return 'foreign'
    if (message.confirmed) return 'committed'
    const { qid, sid } = message
    const record = { qid, type: 'points', destination: binding.destination, businessId: `points:${sid}` }
    const verdict = verdictOf(record, hub.receipt(qid))
    if (verdict === 'committed' || verdict === 'failed') return verdict
    if (handOver.has(message)) return 'sent'
    // A full phone gives up the receipts of booked messages.
    return wasHandedOver(message) && isForgotten(env, qid) ? 'committed' : 'unsent'
  }
  const of = (message: Followed) => {
    const remembered = known.get(message.qid)
    if (remembered && !(message.confirmed && remembered !== 'committed')) return remembered
    const fate = ask(message)
    if (fate !== 'unsent') known.set(message.qid, fate)
    return fate
  }
  const askAnew = () => {
    for (const [qid, fate] of known) if (fate !== 'committed') known.delete(qid)
    news.value++
  }

  env.page.listen('pe-m-hub', (detail) => {
    if (!NO_VERDICT.includes(fieldsOf(detail)['kind'])) askAnew()
  })
  env.page.on('visibilitychange', askAnew)
  env.page.on('focus', askAnew)
  env.local.onChange(({ key }) => {
    if (!key?.startsWith(RECEIPT_PREFIX)) return
    known.delete(key.slice(RECEIPT_PREFIX.length))
    news.value++
  })

  return {
    news,
    of,
    ofOriginal({ originalQid: qid, originalSid: sid, binding }, { displayOps }) {
      return qid ? of(displayOps.find((shown) => shown.qid === qid) ?? { qid, sid, binding }) : 'unsent'
    },
  }
}
