/*
 * Picks out of a snapshot of stored texts the work that belongs to one teacher, and for earlier
 * records also to one computer. Queue items and points journals are stored in different shapes,
 * yet both leave as an EarlierRecord, so a caller can treat them alike. A text that belongs
 * elsewhere is skipped in silence, while one that is ours but malformed throws and so stops the
 * whole listing. Nothing here writes to storage.
 */
import { parseJson } from '../../../../kit/plain-data.ts'
import { DRAFT_PREFIX } from '../draft-prefix.ts'
import { HubError } from '../hub-error.ts'
import { sameComputer } from '../link/proof/computer-identity.ts'
import { RECEIPT_PREFIX } from '../outbox/receipts/store.ts'
import { ITEM_PREFIX } from '../outbox/storage/outbox-store.ts'
import type { BusinessReceipt, ComputerIdentity, Payload, QueueItem } from '../records.ts'

const POINTS_PREFIX = `${DRAFT_PREFIX}points:`

/** A record of this teacher and this computer, with the text that it was read from. */
export interface EarlierRecord {
  item: QueueItem
  text: string
  kind: 'legacy-queue' | 'legacy-points'
}

interface Whose {
  scope: string
  identity: ComputerIdentity
}

export type Texts = ReadonlyMap<string, string>

/** The outbox records and points journals that were made for this very computer. */
export function earlierRecords(texts: Texts, whose: Whose): EarlierRecord[] {
  const found = [...texts].flatMap(([key, text]) => {
    if (key.startsWith(ITEM_PREFIX)) return queueRecord(key, text, whose)
    return key.startsWith(POINTS_PREFIX) ? pointsRecord(key, text, whose) : []
  })
  // False counts as 0 and true as 1, so queue records come first. The sort is stable: within one
  // kind the order of the map stays.
  return found.sort(
    (one, other) => Number(one.kind === 'legacy-points') - Number(other.kind === 'legacy-points'),
  )
}

function queueRecord(key: string, text: string, { scope, identity }: Whose): EarlierRecord[] {
  const item = readJson(text) as QueueItem | undefined
  const ours =
    item?.ownerScope === scope &&
    sameComputer(identity, item.computerIdentity) &&
    typeof item.destination === 'string' &&
    item.destination !== 'local'
  if (!item || !ours) return []
  // Ownership is settled by now, so damage is an error and no reason to skip. The key must be the
  // prefix followed by the record's own qid; a copy under another key is refused.
  if (key !== ITEM_PREFIX + item.qid || !item.type || !item.data || !isDate(item.at)) {
    throw new HubError('原电脑队列身份原件无法核验，原件仍保留')
  }
  return [{ item, text, kind: 'legacy-queue' }]
}

interface Journal {
  qid?: string
  at?: string
  payload?: Payload
  requestDigest?: string
  binding?: { formScope?: string; destination?: string; computerIdentity?: ComputerIdentity }
}

function pointsRecord(key: string, text: string, { scope, identity }: Whose): EarlierRecord[] {
  const { journal } = (readJson(text) ?? {}) as { journal?: Journal }
  const binding = journal?.binding
  const destination = binding?.destination
  if (!journal || !binding || typeof destination !== 'string') return []
  // JSON quoting keeps the two parts apart whatever they contain. For scope s and destination d
  // the text is ["s","d"], and both the binding and the storage key have to carry it.
  const formScope = JSON.stringify([scope, destination])
  const ours =
    binding.formScope === formScope &&
    sameComputer(identity, binding.computerIdentity) &&
    key.startsWith(`${POINTS_PREFIX}${formScope}:points:`)
  if (!ours) return []
  const { qid, at, payload, requestDigest } = journal
  if (!qid || !at || !isDate(at) || !payload || !/^[A-Za-z0-9_-]{4,96}$/.test(String(payload['sid']))) {
    throw new HubError('原积分批次无法核验，原件仍保留')
  }
  // The journal is recast as a queue item. Optional fields that are absent are left out, not set
  // to undefined.
  const item: QueueItem = {
    qid,
    type: 'points',
    data: payload,
    at,
    ...(requestDigest && { requestDigest }),
    ownerScope: scope,
    destination,
    ...(binding.computerIdentity && { computerIdentity: binding.computerIdentity }),
  }
  return [{ item, text, kind: 'legacy-points' }]
}

/** A stored record or receipt, with its key. */
export interface StoredValue {
  key: string
  value: QueueItem | BusinessReceipt
}

/** All stored records and receipts of this teacher. */
export function ownValues(texts: Texts, scope: string): StoredValue[] {
  return [...texts].flatMap(([key, text]) => {
    // The computer does not matter here, only the teacher's scope does, and a mismatch is dropped
    // without an error.
    if (!key.startsWith(ITEM_PREFIX) && !key.startsWith(RECEIPT_PREFIX)) return []
    const value = readJson(text) as StoredValue['value'] | undefined
    return value?.ownerScope === scope ? [{ key, value }] : []
  })
}

/**
 * Arrays pass as objects. Null, numbers and strings become undefined, so callers can go on with
 * optional chaining.
 */
export function readJson(text: string): object | undefined {
  const value = parseJson(text)
  return typeof value === 'object' && value !== null ? value : undefined
}

function isDate(text: unknown): boolean {
  return typeof text === 'string' && !Number.isNaN(Date.parse(text))
}
