/**
 * Two batches that wait can hold the same score. What becomes of them follows from how the cloud books a batch:
 *
 * - It knows a row by its `clientRecordId`. An unknown row is added; one with the content that it holds is skipped.
 * - Any other content is a correction. It is taken only where `previousContent` is what the cloud holds; if not, the
 *   whole batch is refused as a conflict, and nothing of it is booked.
 * - A booked batch that comes again under its operation id gets its first reply again, and changes nothing: whatever
 *   was booked in between. One that was refused is tried anew.
 */
import { listOf } from '../../kit/plain-data.ts'
import type { Changes } from '../vault/contents.ts'
import { BATCH_PATH, type RecordIntent } from './intent.ts'
import type { ScoreItem } from './score-attempts.ts'

/** Whether a newer batch has some of its rows: the cloud's first reply then says nothing about them any more. */
export function isOvertaken(batch: RecordIntent, waiting: readonly RecordIntent[]): boolean {
  return newerThan(batch, waiting).some((newer) => itemsLeft(batch, newer))
}

/**
 * Takes the rows that the cloud has now out of the older batches: it refuses an older form of one, and the whole batch
 * with it. What is left of a batch waits under another operation id. As old as the booked batch is only what another
 * receipt left of it while it was under way.
 */
export function olderWithout(
  booked: RecordIntent,
  waiting: readonly RecordIntent[],
  newPlace: () => Pick<RecordIntent, 'key' | 'operationId'>,
): Changes {
  const changes: Record<string, string | null> = {}
  for (const older of waiting.filter(({ createdAt }) => createdAt <= booked.createdAt)) {
    const items = itemsLeft(older, booked)
    if (!items) continue
    changes[older.key] = null
    if (items.length === 0) continue
    const { path, payload, createdAt } = older
    const { key, operationId } = newPlace()
    changes[key] = JSON.stringify({ operationId, path, payload: { ...payload, items }, createdAt })
  }
  return changes
}

/**
 * Before a batch is sent: a newer one may be booked already, and under its old operation id the cloud would not do
 * again what this one undoes.
 */
export function undoneAnew(
  batch: RecordIntent,
  waiting: readonly RecordIntent[],
  newId: () => string,
): Changes {
  const undone = newerThan(batch, waiting).filter((newer) => corrects(batch, newer))
  return Object.fromEntries(
    undone.map((newer) => [newer.key, JSON.stringify({ ...newer, operationId: newId() })]),
  )
}

/**
 * What the cloud may have to hold before it takes the newest batch: the waiting corrections of the same rows, in time's
 * order, a repeated one where it was last. Each goes alone, for what else was in its batch may have been cleared or
 * corrected since.
 */
export function correctionsBefore(newest: RecordIntent, waiting: readonly RecordIntent[]): ScoreItem[] {
  const corrected = correctedIds(newest)
  const newestFirst = waiting
    .filter(({ key }) => key !== newest.key)
    .flatMap(itemsOf)
    .filter(({ clientRecordId, previousContent }) => previousContent && corrected.has(clientRecordId))
    .reverse()
  return [...new Map(newestFirst.map((item) => [JSON.stringify(item), item])).values()].reverse()
}

const newerThan = ({ createdAt }: RecordIntent, waiting: readonly RecordIntent[]) =>
  waiting.filter((other) => other.createdAt > createdAt)

/** What is left of a waiting batch once the cloud has another one; nothing when that leaves it as it is. */
function itemsLeft(waiting: RecordIntent, booked: RecordIntent): ScoreItem[] | undefined {
  const ids = new Set(itemsOf(booked).map(({ clientRecordId }) => clientRecordId))
  const items = itemsWithIds(waiting)
  const left = items.filter(({ clientRecordId }) => !ids.has(clientRecordId))
  return left.length < items.length ? left : undefined
}

/** Whether booking the batch can change a score that the other one has too: only a correction does. */
function corrects(batch: RecordIntent, other: RecordIntent): boolean {
  const corrected = correctedIds(batch)
  return itemsWithIds(other).some(({ clientRecordId }) => corrected.has(clientRecordId))
}

const correctedIds = (batch: RecordIntent): Set<string> =>
  new Set(itemsOf(batch).flatMap((item) => (item.previousContent && item.clientRecordId) || []))

function itemsOf({ path, payload }: RecordIntent): ScoreItem[] {
  return path === BATCH_PATH ? (listOf(payload['items']) as ScoreItem[]) : []
}

/** None when one row has no id: then only the batch's operation id keeps it from counting twice. */
function itemsWithIds(intent: RecordIntent): ScoreItem[] {
  const items = itemsOf(intent)
  return items.every(({ clientRecordId }) => clientRecordId) ? items : []
}
