import type { PointsBatch } from '../../../../points/message.ts'
import type { ClassAddress } from '../../../recording/class/roster.ts'
import {
  type PointsDraft,
  type PointsJournal,
  type PointsLastStep,
  type PointsPendingOp,
  type PointsUndoIntent,
  pendingIdentity,
  tapsOf,
  withDisplayOp,
} from './format.ts'
import { batchOf } from './message.ts'

export function withTap(draft: PointsDraft, op: PointsPendingOp): PointsDraft {
  const id = pendingIdentity(op)
  // A write that could not be read back may have happened all the same.
  if (draft.sentIds.includes(id) || draft.pending.some(({ pending_id }) => pending_id === id)) return draft
  const last: PointsLastStep = { kind: op.scope ? 'group' : 'single', pending_id: id, op }
  return { ...draft, pending: [...draft.pending, op], last }
}

/** Notes an undo. Its op stays: it goes to the computer like any other, and the reversal follows. */
export function withUndo(draft: PointsDraft, intent: PointsUndoIntent, place: ClassAddress): PointsDraft {
  const { opId } = intent
  const isLast = draft.last?.pending_id === opId
  const last = isLast ? null : draft.last
  if (draft.undoIntents.some((other) => other.opId === opId)) return { ...draft, last }
  const batch = intent.originalQid ? undefined : claimedBatch(draft, opId, place)
  return { ...draft, last, undoIntents: [...draft.undoIntents, batch ? linked(intent, batch) : intent] }
}

/** A step of an earlier version names no op, and is taken back on the phone alone: one tap for each entry. */
export function withoutEntries(
  draft: PointsDraft,
  entries: NonNullable<PointsLastStep['entries']>,
): PointsDraft {
  const pending = entries.reduce((ops, { student_uid, rule_id }) => {
    const first = ops.find((op) => !op.scope && op.student_uid === student_uid && op.rule_id === rule_id)
    return ops.flatMap((op) => (op !== first ? [op] : tapsOf(op) > 1 ? [{ ...op, n: tapsOf(op) - 1 }] : []))
  }, draft.pending)
  return { ...draft, pending, last: null }
}

/** One change, so that the op is either pending or in the journal: never both and never neither. */
export function withClaim(draft: PointsDraft, op: PointsPendingOp, journal: PointsJournal): PointsDraft {
  const id = pendingIdentity(op)
  const { qid, payload } = journal
  const { last } = draft
  return {
    ...draft,
    pending: draft.pending.filter((other) => other !== op),
    last: last?.pending_id === id ? { ...last, qid, sid: payload.sid, payload } : last,
    sentIds: [...draft.sentIds, id],
    undoIntents: draft.undoIntents.map((intent) => (intent.opId === id ? linked(intent, journal) : intent)),
    displayOps: withDisplayOp(draft.displayOps, journal),
    journal,
  }
}

/** The outbox has this journal's message. Another page may have noted that already, and claimed the next op. */
export function withoutJournal(draft: PointsDraft, { qid, version, ready }: PointsJournal): PointsDraft {
  if (draft.journal?.qid !== qid) return draft
  // The last step of an earlier version's journal does not know its batch.
  const lost = version !== 2 && ready.some(({ pending_id }) => pending_id === draft.last?.pending_id)
  return { ...draft, last: lost ? null : draft.last, journal: undefined }
}

export function withIntentMarked(draft: PointsDraft, qid: string, mark: 'queued' | 'dismissed'): PointsDraft {
  const intent = draft.undoIntents.find((other) => other.qid === qid)
  if (!intent) throw new Error('撤销原件无法核对')
  if (intent[mark]) return draft
  const undoIntents = draft.undoIntents.map((other) =>
    other === intent ? { ...other, [mark]: true } : other,
  )
  return { ...draft, undoIntents }
}

interface Batch {
  qid: string
  payload: PointsBatch
}

function linked(intent: PointsUndoIntent, { qid, payload }: Batch): PointsUndoIntent {
  return { ...intent, originalQid: qid, originalSid: payload.sid, originalPayload: payload }
}

/** The batch of an op that was claimed while its undo waited for the lock. */
function claimedBatch(
  { last, displayOps }: PointsDraft,
  opId: string,
  place: ClassAddress,
): Batch | undefined {
  if (last?.pending_id === opId && last.qid && last.payload) return { qid: last.qid, payload: last.payload }
  // Another page has made a step of its own since.
  const shown = displayOps.find(({ op }) => op.pending_id === opId)
  return shown && { qid: shown.qid, payload: batchOf(shown.op, place, shown.sid, shown.at ?? '') }
}
