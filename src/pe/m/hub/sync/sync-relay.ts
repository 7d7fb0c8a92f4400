import { fnv1a } from '../../../../kit/bytes/fnv1a.ts'
import type { KeyStore } from '../../../../kit/env/env.ts'
import { fieldsOf, isMap } from '../../../../kit/plain-data.ts'
import { publish } from '../../../../kit/publish.ts'
import type { Payload } from '../records.ts'
import { BOXES_KEY } from './stored-boxes.ts'

const MAX_BOXES = 6
const MAX_MARKS = 100

/** The sealed data of one computer, as the phone carries it to the teacher's other ones. */
interface StoredBox {
  box: Payload
  entity: string
  at: number
  digest: string
  /** Whose data it is. Boxes of earlier versions don't say, and go to nobody. */
  ownerScope?: string
}

export interface PendingBox {
  /** The computer that it comes from. */
  deviceId: string
  entity: string
  box: Payload
  at: number
  digest: string
}

/** One box on its way to one computer. */
export interface Delivery {
  source: string
  digest: string
  receiver: string
}

/** The record that carries a box: the same one however often it is offered. */
export interface BoxSubmission {
  qid: string
  at: string
  destination: string
}

interface RelayStore {
  boxes: Record<string, StoredBox>
  /** By delivery: when the receiving computer had it in its books. */
  applied: Record<string, number>
  submitted: Record<string, BoxSubmission>
}

type Storage = Pick<KeyStore, 'get' | 'set'>

/** The newest box of each computer that the phone has met, and who has had it already. */
export const PE_M_SYNC_RELAY = publish('PE_M_SYNC_RELAY', {
  KEY: BOXES_KEY,
  MAX_BOXES,
  digest,
  read,
  remember,
  pendingFor,
  markApplied,
  submissionOf,
  noteSubmission,
  summary,
  forget,
})

export type SyncRelay = typeof PE_M_SYNC_RELAY

function digest(box: unknown): string {
  return fnv1a(JSON.stringify(box ?? {}))
    .toString(16)
    .padStart(8, '0')
}

function read(storage: Storage): RelayStore {
  let value: unknown
  try {
    value = JSON.parse(storage.get(BOXES_KEY) ?? '{}')
  } catch {
    // What can't be read is replaced by the next box.
  }
  const store = fieldsOf(value)
  const member = (name: string) => fieldsOf(store[name])
  return {
    ...store,
    boxes: Object.fromEntries(Object.entries(member('boxes')).filter(([, stored]) => isMap(stored))),
    applied: member('applied'),
    submitted: member('submitted'),
  } as RelayStore
}

function remember(
  storage: Storage,
  deviceId: string,
  box: Payload,
  meta: { ownerScope: string; entity?: string; at?: number },
): { deviceId: string; digest: string } {
  if (!deviceId || !isMap(box)) throw new Error('中转仓需要机器标识与加密快照')
  const store = read(storage)
  const stored: StoredBox = {
    box,
    entity: meta.entity || 'student',
    at: meta.at || Date.now(),
    digest: digest(box),
    ownerScope: meta.ownerScope,
  }
  const boxes = newest({ ...store.boxes, [deviceId]: stored }, MAX_BOXES, ({ at }) => at || 0)
  write(storage, { ...store, boxes })
  return { deviceId, digest: stored.digest }
}

/** The boxes that this owner's computer has not had yet, oldest first. */
function pendingFor(
  storage: Storage,
  currentDeviceId: string,
  options: { ownerScope: string; entity?: string },
): PendingBox[] {
  const { boxes, applied } = read(storage)
  return Object.entries(boxes)
    .filter(
      ([source, { entity, digest, ownerScope }]) =>
        source !== currentDeviceId &&
        ownerScope === options.ownerScope &&
        (!options.entity || entity === options.entity) &&
        !(nameOf({ source, digest, receiver: currentDeviceId }) in applied),
    )
    .map(([deviceId, { entity, box, at, digest }]) => ({ deviceId, entity, box, at, digest }))
    .sort((one, other) => one.at - other.at)
}

function markApplied(storage: Storage, source: string, digest: string, receiver: string): true {
  if (!receiver) throw new Error('同步回执缺少接收电脑标识')
  const store = read(storage)
  const marked = { ...store.applied, [nameOf({ source, digest, receiver })]: Date.now() }
  write(storage, { ...store, applied: newest(marked, MAX_MARKS, (at) => at) })
  return true
}

function submissionOf(storage: Storage, delivery: Delivery): BoxSubmission | undefined {
  return read(storage).submitted[nameOf(delivery)]
}

function noteSubmission(storage: Storage, delivery: Delivery, submission: BoxSubmission): void {
  const store = read(storage)
  write(storage, { ...store, submitted: { ...store.submitted, [nameOf(delivery)]: submission } })
}

function summary(storage: Storage): { deviceId: string; entity: string; at: number; applied: boolean }[] {
  const { boxes, applied } = read(storage)
  const marks = Object.keys(applied)
  return Object.entries(boxes)
    .map(([deviceId, { entity, at, digest }]) => ({
      deviceId,
      entity,
      at,
      applied: marks.some((mark) => mark.startsWith(`${deviceId}|${digest}|`)),
    }))
    .sort((one, other) => other.at - one.at)
}

function forget(storage: Storage, deviceId: string): void {
  const store = read(storage)
  delete store.boxes[deviceId]
  write(storage, store)
}

/** Submissions of boxes that have been replaced go with them. */
function write(storage: Storage, store: RelayStore): void {
  const current = Object.entries(store.boxes).map(([source, { digest }]) => `${source}|${digest}|`)
  const submitted = Object.entries(store.submitted).filter(([name]) =>
    current.some((start) => name.startsWith(start)),
  )
  const text = JSON.stringify({ ...store, submitted: Object.fromEntries(submitted) })
  if (text !== storage.get(BOXES_KEY)) storage.set(BOXES_KEY, text)
}

const nameOf = ({ source, digest, receiver }: Delivery) => `${source}|${digest}|${receiver}`

function newest<T>(all: Record<string, T>, most: number, timeOf: (one: T) => number): Record<string, T> {
  const entries = Object.entries(all)
  if (entries.length <= most) return all
  return Object.fromEntries(entries.sort((one, other) => timeOf(other[1]) - timeOf(one[1])).slice(0, most))
}
