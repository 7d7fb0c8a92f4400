import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../../kit/plain-data.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { RECEIPT_PREFIX } from '../../../hub/outbox/receipts/store.ts'
import type { SubmissionBinding } from '../../../hub/records.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { type FollowedPoints, type PointsFate, pointsFate } from '../../../recording/sending/points-undo.ts'
import type { PointsDraft, PointsUndoIntent } from './format.ts'
import type { Shelf } from './shelf.ts'

export interface Fates {
  /** Changes whenever a fate may have changed. */
  readonly news: ReadonlySignal<number>
  of(message: FollowedPoints): PointsFate
  /** Of the tap that an undo takes back. */
  ofOriginal(intent: PointsUndoIntent, draft: PointsDraft): PointsFate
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
  const known = new Map<string, PointsFate>()

  /** A tap is in its draft's journal until the outbox has it; an undo says so itself. */
  const wasHandedOver = (message: FollowedPoints | PointsUndoIntent) =>
    'opId' in message
      ? message.queued === true
      : ![...shelf.drafts.peek().values()].some(({ journal }) => journal?.qid === message.qid)
  const ask = (message: FollowedPoints) =>
    pointsFate({ env, hub, handOver, binding }, message, () => wasHandedOver(message))
  const of = (message: FollowedPoints) => {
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
