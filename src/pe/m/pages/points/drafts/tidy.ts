import type { FollowedPoints } from '../../../recording/sending/points-undo.ts'
import type { Fates } from './fates.ts'
import { classDraftId, NO_DRAFT, type PointsDraft, pendingIdentity } from './format.ts'
import type { Shelf } from './shelf.ts'

const KEPT_MS = 7 * 86_400_000

/** The draft with a note on each message that the computer has confirmed; the same draft when nothing is new. */
function withConfirmations(draft: PointsDraft, fates: Pick<Fates, 'of'>): PointsDraft {
  const isNews = (message: FollowedPoints) => !message.confirmed && fates.of(message) === 'committed'
  const noted = <T extends FollowedPoints>(message: T): T =>
    isNews(message) ? { ...message, confirmed: true } : message
  if (!draft.displayOps.some(isNews) && !draft.undoIntents.some(isNews)) return draft
  return { ...draft, displayOps: draft.displayOps.map(noted), undoIntents: draft.undoIntents.map(noted) }
}

/** A confirmed tap leaves a week after it was made, together with its undo, which must be as far. */
function withoutOld(draft: PointsDraft, now: number, shownDate: string): PointsDraft {
  const isOver = ({ confirmed }: FollowedPoints, at = '') => confirmed && now - Date.parse(at) >= KEPT_MS
  const undos = new Map(draft.undoIntents.map((intent) => [intent.opId, intent]))
  const old = new Set(
    draft.displayOps.flatMap((shown) => {
      const id = pendingIdentity(shown.op)
      const undo = undos.get(id)
      const over = isOver(shown, shown.at ?? shown.op.at) && (!undo || isOver(undo, undo.at))
      return over && shown.date !== shownDate && shown.qid !== draft.journal?.qid ? [id] : []
    }),
  )
  if (old.size === 0) return draft
  return {
    ...draft,
    last: old.has(draft.last?.pending_id ?? '') ? null : draft.last,
    sentIds: draft.sentIds.filter((id) => !old.has(id)),
    undoIntents: draft.undoIntents.filter(({ opId }) => !old.has(opId)),
    displayOps: draft.displayOps.filter(({ op }) => !old.has(pendingIdentity(op))),
  }
}

interface Tidying {
  shelf: Shelf
  fates: Fates
  classKey: string
  /** The draft on the screen, and the day whose points are shown. */
  shown: { id: string; date: string }
  now: number
}

/** Notes what the computer has confirmed, and lets go of what nobody needs any more. */
export async function tidyDrafts({ shelf, fates, classKey, shown, now }: Tidying): Promise<void> {
  for (const [id, seen] of shelf.drafts.peek()) {
    const tidied = (draft: PointsDraft) => withoutOld(withConfirmations(draft, fates), now, shown.date)
    const goes = (draft: PointsDraft) => id !== shown.id && id !== classDraftId(classKey) && isEmpty(draft)
    if (tidied(seen) === seen && !goes(seen)) continue
    await shelf.locked(({ write, remove }) => {
      const stored = shelf.read(id)
      const draft = tidied(stored)
      if (goes(draft)) remove(id)
      else if (draft !== stored) write(id, draft)
    })
  }
}

/** Earlier versions kept a class's draft under its name. It moves whole, and only then is that key removed. */
export async function moveEarlierDraft(shelf: Shelf, className: string, classId: string): Promise<void> {
  const [from, to] = [classDraftId(className), classDraftId(classId)]
  if (from === to || shelf.read(from) === NO_DRAFT) return
  await shelf.locked(({ write, remove }) => {
    const [earlier, draft] = [shelf.read(from), shelf.read(to)]
    // A draft has room for one journal: the earlier draft waits for the page's next opening.
    if (earlier.journal && draft.journal && earlier.journal.qid !== draft.journal.qid) return
    write(to, draft === NO_DRAFT ? earlier : merged(earlier, draft))
    remove(from)
  })
}

/** Takes nothing twice, also where the earlier draft had moved already and only its key was left. */
function merged(earlier: PointsDraft, draft: PointsDraft): PointsDraft {
  const sentIds = union(earlier.sentIds, draft.sentIds, (id) => id)
  const pending = union(earlier.pending, draft.pending, pendingIdentity)
  return {
    ...draft,
    pending: pending.filter((op) => !sentIds.includes(pendingIdentity(op))),
    sentIds,
    undoIntents: union(earlier.undoIntents, draft.undoIntents, ({ opId }) => opId),
    displayOps: union(earlier.displayOps, draft.displayOps, ({ op }) => pendingIdentity(op)),
    journal: draft.journal ?? earlier.journal,
  }
}

function union<T>(earlier: T[], later: T[], keyOf: (entry: T) => string): T[] {
  return [...new Map([...earlier, ...later].map((entry) => [keyOf(entry), entry])).values()]
}

function isEmpty({ pending, journal, displayOps, undoIntents }: PointsDraft): boolean {
  return !journal && pending.length + displayOps.length + undoIntents.length === 0
}
