import type { KeyStore } from '../../../kit/env/env.ts'
import { type Fields, fieldsOf, isMap, listOf, textOf } from '../../../kit/plain-data.ts'

export const QUEUE_KEY = 'pe-m-queue'
export const QUEUE_ITEM_PREFIX = 'pe-m-queue-item:'
const RECEIPT_PREFIX = 'pe-m-business-receipt:'

export type OutboxStorage = Pick<KeyStore, 'get' | 'keys'>

export interface OutboxItem {
  qid: string
  type: unknown
  data: Fields
  at: string
  ownerScope: unknown
  destination: unknown
  /** 0 for an item from before the outbox kept an order. */
  place: number
}

/**
 * What waits in the outbox, each number once, in the order in which the computer gets it. The keys alone would
 * follow a clock that can be set back. Whatever cannot be read is passed over.
 */
export function readOutbox(storage: OutboxStorage): OutboxItem[] {
  const items = new Map<string, OutboxItem>()
  const take = (stored: unknown, keyQid = '') => {
    if (!isMap(stored)) return
    const qid = textOf(stored['qid']) || keyQid
    if (qid && !items.has(qid)) items.set(qid, itemOf(qid, stored))
  }
  for (const entry of listOf(read(storage, QUEUE_KEY))) take(entry)
  for (const key of itemKeys(storage)) take(read(storage, key), key.slice(QUEUE_ITEM_PREFIX.length))
  return [...items.values()]
    .filter((item) => !wasMovedOver(storage, item))
    .sort((one, other) => one.place - other.place)
}

/** The phone keeps the original of a record that a computer has saved out of a transfer, but it waits no more. */
function wasMovedOver(storage: OutboxStorage, { qid, destination }: OutboxItem): boolean {
  const receipt = fieldsOf(read(storage, RECEIPT_PREFIX + qid))
  const saved = receipt['localTransfer'] === true && receipt['state'] === 'committed'
  return saved && receipt['destination'] === destination
}

function itemOf(qid: string, { type, data, at, ownerScope, destination, queueOrder }: Fields): OutboxItem {
  const place = Number.isSafeInteger(queueOrder) ? Number(queueOrder) : 0
  return { qid, type, data: fieldsOf(data), at: textOf(at), ownerScope, destination, place }
}

function read(storage: OutboxStorage, key: string): unknown {
  try {
    return JSON.parse(storage.get(key) ?? 'null')
  } catch {
    return null
  }
}

function itemKeys(storage: OutboxStorage): string[] {
  try {
    return storage
      .keys()
      .filter((key) => key.startsWith(QUEUE_ITEM_PREFIX))
      .sort()
  } catch {
    return []
  }
}
