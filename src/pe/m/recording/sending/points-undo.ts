import type { Env, Stop } from '../../../../kit/env/env.ts'
import { fieldsOf, mapsIn } from '../../../../kit/plain-data.ts'
import { type PointsBatch, type ReversedBatch, reversePayload } from '../../../points/message.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { isForgotten } from '../../hub/outbox/receipts/forgotten.ts'
import type { ResubmitOptions, SubmissionBinding, SubmitResult } from '../../hub/records.ts'
import { createFormDrafts } from '../../shell/drafts/store.ts'
import { draftIds } from '../draft-ids.ts'
import { inPasses } from '../in-passes.ts'
import { createHandOver, type HandOver } from './hand-over.ts'
import { verdictOf } from './receipts.ts'
import { sameBinding } from './same-binding.ts'

/** A message of the points page whose fate its draft follows. */
export interface FollowedPoints {
  qid: string
  sid: string
  binding: SubmissionBinding
  /** Noted once the computer's confirmation was seen: a full phone gives up old receipts. */
  confirmed?: true
}

/** A tap that was taken back, as the draft of its class keeps it. */
export interface UndonePoints extends FollowedPoints, ReversedBatch, ResubmitOptions {
  /** Empty, like the other two of the original, until the tap is claimed. */
  originalPayload: PointsBatch | null
  /** The reversal is in the outbox. */
  queued?: true
}

/** `sent`: the outbox or the computer has it. `foreign`: it was made for another computer. */
export type PointsFate = 'unsent' | 'sent' | 'committed' | 'failed' | 'foreign'

interface World {
  env: Pick<Env, 'local'>
  hub: Pick<MHub, 'receipt'>
  handOver: Pick<HandOver, 'has'>
  binding: SubmissionBinding
}

/** What became of the message. `left`: it is known to have left the page for the outbox. */
export function pointsFate(
  { env, hub, handOver, binding }: World,
  message: FollowedPoints,
  left: () => boolean,
): PointsFate {
  if (!sameBinding(message.binding, binding)) return 'foreign'
  if (message.confirmed) return 'committed'
  const { qid, sid } = message
  const record = { qid, type: 'points', destination: binding.destination, businessId: `points:${sid}` }
  const verdict = verdictOf(record, hub.receipt(qid))
  if (verdict === 'committed' || verdict === 'failed') return verdict
  if (handOver.has(message)) return 'sent'
  // A full phone gives up the receipts of booked messages.
  return left() && isForgotten(env, qid) ? 'committed' : 'unsent'
}

/** Hands over what takes the booked tap back in the computer's books. */
export async function giveReversal(
  handOver: HandOver,
  undone: UndonePoints,
  original: PointsBatch,
): Promise<SubmitResult> {
  const { qid, at, binding } = undone
  const meta = { cls: original.className, n: 1, label: '积分撤销 1 笔' }
  const record = { qid, at, binding, payload: reversePayload(undone, original) }
  return handOver.give('points', record, { meta, localFirst: true })
}

type HomeEnv = Pick<Env, 'clock' | 'random' | 'local' | 'page'>
type HomeHub = Pick<
  MHub,
  'submit' | 'receipt' | 'formScope' | 'submissionBinding' | 'withSubmissionDraftLock'
>

/**
 * For the home page: a tap that was undone can only be taken back once the computer has booked it, and by then its own
 * page is often closed. Follows all of them, as that page does while it is open.
 */
export function followUndonePoints(env: HomeEnv, hub: HomeHub): Stop {
  /** The drafts in which an undo waits for its tap; unknown until all were looked through. */
  let waiting: readonly string[] | undefined
  const pass = inPasses(async () => {
    // Teacher or computer may not be known: then it is tried again at the next news.
    waiting = await reverseBooked(env, hub, waiting).catch(() => undefined)
  })
  const lookAnew = () => {
    waiting = undefined
    pass()
  }
  const stops = [
    env.page.listen('pe-m-hub', (detail) => {
      if (!waiting || (waiting.length > 0 && fieldsOf(detail)['kind'] === 'receipt')) pass()
    }),
    env.page.on('pageshow', ({ restored }) => restored && lookAnew()),
    env.page.on('visibilitychange', () => env.page.visible() && lookAnew()),
  ]
  pass()
  return () => {
    for (const stop of stops) stop()
  }
}

/** Reverses what the computer has booked by now. Gives the ids of the drafts in which an undo still waits for that. */
async function reverseBooked(env: HomeEnv, hub: HomeHub, ids?: readonly string[]): Promise<string[]> {
  const binding = hub.submissionBinding()
  const scope = binding.formScope
  const drafts = createFormDrafts(env, hub)
  // Nothing is shown, and the hub refuses a record of another teacher or computer.
  const handOver = createHandOver(env, { hub, life: { binding, wait: (work) => work } })
  const read = (id: string) => {
    const draft = fieldsOf(drafts.read('points', id, scope))
    return { draft, undos: mapsIn<UndonePoints>(draft['undoIntents']) }
  }
  const markQueued = (id: string, { qid }: UndonePoints) =>
    hub.withSubmissionDraftLock(() => {
      const { draft, undos } = read(id)
      // The points page may have been here as well, and have marked it or moved the draft.
      if (!undos.some((one) => one.qid === qid && !one.queued)) return
      const undoIntents = undos.map((one) => (one.qid === qid ? { ...one, queued: true } : one))
      const revision = (Number(draft['revision']) || 0) + 1
      drafts.write('points', id, { ...draft, undoIntents, revision }, scope)
    })

  const waiting = new Set<string>()
  for (const id of ids ?? draftIds(env, drafts, { kind: 'points', scope })) {
    const { draft, undos } = read(id)
    for (const undo of undos) {
      const { originalQid: qid, originalSid: sid, originalPayload } = undo
      if (undo.queued || undo.confirmed || !originalPayload) continue
      const hasLeft = () => fieldsOf(draft['journal'])['qid'] !== qid
      const fate = pointsFate({ env, hub, handOver, binding }, { qid, sid, binding: undo.binding }, hasLeft)
      if (fate === 'sent') waiting.add(id)
      if (fate !== 'committed') continue
      // What fails is told, and tried again, by its own page.
      await giveReversal(handOver, undo, originalPayload)
        .then(() => markQueued(id, undo))
        .catch(() => undefined)
    }
  }
  return [...waiting]
}
