import { sumOf } from '../../kit/numbers.ts'
import { type Fields, fieldsOf, isCount, isMap, listOf, parseJson } from '../../kit/plain-data.ts'
import type { ApiEnvelope } from '../api/envelope.ts'
import { isOperationId } from '../api/operation-ids.ts'

/**
 * A submission that stays in the vault, under `key`, until the cloud has confirmed it, or a newer form of all its scores;
 * or until it is given up, by the coach or after a refusal.
 */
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
