import { sumOf } from '../../kit/numbers.ts'
import { type Fields, fieldsOf, isCount, isMap, listOf, parseJson } from '../../kit/plain-data.ts'
import type { ApiEnvelope } from '../api/envelope.ts'
import { isOperationId } from '../api/operation-ids.ts'
import type { ScoreItem } from './score-attempts.ts'

/** A submission that stays in the vault, under `key`, until the cloud has confirmed exactly this. */
export interface RecordIntent {
  operationId: string
  path: string
  payload: Fields
  createdAt: number
  key: string
}

/** `id` answers one score, the counts a batch, `data.seconds` a play time. */
export interface Receipt extends ApiEnvelope<{ seconds?: number }> {
  id?: number
  count?: number
  skipped?: number
  updated?: number
}

export const SINGLE_PATH = '/records'
export const BATCH_PATH = '/records/batch'

export function isIntentPath(path: unknown): path is string {
  return typeof path === 'string' && /^\/(records|records\/batch|matches\/[^/]+\/play-time)$/.test(path)
}

export function readIntent(key: string, text: string | null): RecordIntent {
  const { operationId, path, payload, createdAt } = fieldsOf(parseJson(text))
  if (
    !isOperationId(operationId) ||
    !isIntentPath(path) ||
    !isMap(payload) ||
    typeof createdAt !== 'number'
  ) {
    throw new Error('本机待确认记录无法读取，原资料已保留，请核对')
  }
  return { operationId, path, payload, createdAt, key }
}

/** Whether the reply accounts for everything that was sent. */
export function isCompleteReceipt({ path, payload }: RecordIntent, reply: Receipt): boolean {
  if (reply.success !== true) return false
  if (path === SINGLE_PATH) return isCount(reply.id) && reply.id > 0
  if (path !== BATCH_PATH) return isCount(reply.data?.seconds)
  const counts = [reply.count, reply.skipped ?? 0, reply.updated ?? 0]
  return counts.every(isCount) && sumOf(counts) === listOf(payload['items']).length
}

/** What is left of a waiting batch once the cloud has another one; nothing when that leaves it as it is. */
export function itemsLeft(waiting: RecordIntent, booked: RecordIntent): ScoreItem[] | undefined {
  const ids = new Set(itemsOf(booked).map(({ clientRecordId }) => clientRecordId))
  const items = itemsWithIds(waiting)
  const left = items.filter(({ clientRecordId }) => !ids.has(clientRecordId))
  return left.length < items.length ? left : undefined
}

/** Whether booking the batch can change a score that the other one has too: only a correction does. */
export function corrects(batch: RecordIntent, other: RecordIntent): boolean {
  const corrected = correctedIds(batch)
  return itemsWithIds(other).some(({ clientRecordId }) => corrected.has(clientRecordId))
}

/** The waiting corrections of what the newest batch corrects, in time's order; a repeated one where it was last. */
export function correctionsBefore(newest: RecordIntent, waiting: readonly RecordIntent[]): ScoreItem[] {
  const corrected = correctedIds(newest)
  const newestFirst = waiting
    .filter(({ key }) => key !== newest.key)
    .flatMap(itemsOf)
    .filter(({ clientRecordId, previousContent }) => previousContent && corrected.has(clientRecordId))
    .reverse()
  return [...new Map(newestFirst.map((item) => [JSON.stringify(item), item])).values()].reverse()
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
