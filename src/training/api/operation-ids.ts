import { toHex } from '../../kit/bytes/encodings.ts'
import type { Env, Random } from '../../kit/env/env.ts'
import { fieldsOf } from '../../kit/plain-data.ts'
import { canonicalText } from '../../kit/text/canonical-text.ts'
import { ifStorageAllows } from '../identity/app-storage.ts'
import { type Identity, NO_OWNER } from '../identity/identity.ts'
import { ownerScope, type TrainingOwner } from '../identity/people.ts'

/** Ids by which the cloud knows a create that is sent a second time. */
export interface OperationIdStore {
  /** The same id for the same teacher, school, action and content, for 14 days or until it is released. */
  acquireOperationId(action: string, payload: unknown): string
  releaseOperation(action: string, payload: unknown): void
  /** A key in app storage for the teacher and school in force; nothing without them. */
  scopedStorageKey(name: string): string | undefined
  newClientRecordId(): string
}

interface Entry {
  operationId: string
  /** A second hash, so that a collision of keys never hands one content's id to another. */
  check: string
  createdAt: number
}

const REUSE_MS = 14 * 86_400_000
const KEY_SEED = 1
const CHECK_SEED = 7

export function createOperationIds({ clock, random }: Env, identity: Identity): OperationIdStore {
  const { appStorage } = identity

  function liveEntry(key: string): Entry | undefined {
    const { operationId, check, createdAt } = fieldsOf(appStorage.get(key))
    if (!isOperationId(operationId) || typeof check !== 'string' || typeof createdAt !== 'number')
      return undefined
    return clock.now() - createdAt < REUSE_MS ? { operationId, check, createdAt } : undefined
  }

  function sweep(teacher: TrainingOwner): void {
    const keys = appStorage.keys().filter((key) => key.startsWith(prefixOf(teacher)))
    appStorage.remove(...keys.filter((key) => !liveEntry(key)))
  }

  return {
    acquireOperationId(action, payload) {
      const teacher = identity.storedTeacher()
      if (!teacher) throw new Error(NO_OWNER)
      const key = keyOf(teacher, action, payload)
      const check = cyrb53(canonicalText(payload), CHECK_SEED)
      const known = liveEntry(key)
      if (known?.check === check) return known.operationId
      const entry: Entry = { operationId: newOperationId(random), check, createdAt: clock.now() }
      ifStorageAllows(() => appStorage.set(key, entry))
      ifStorageAllows(() => sweep(teacher))
      return entry.operationId
    },
    releaseOperation(action, payload) {
      const teacher = identity.storedTeacher()
      if (teacher) ifStorageAllows(() => appStorage.remove(keyOf(teacher, action, payload)))
    },
    scopedStorageKey(name) {
      const teacher = identity.storedTeacher()
      return teacher && `pe-${name}:${ownerScope(teacher)}`
    },
    newClientRecordId: () => `cr-${randomDigits(random)}`,
  }
}

export function newOperationId(random: Random): string {
  return `app-${randomDigits(random)}`
}

export function isOperationId(value: unknown): value is string {
  return typeof value === 'string' && /^[\w-]{8,128}$/.test(value)
}

/** 32 hexadecimal digits. They tell things apart and keep no secret, so any source of chance will do. */
export function randomDigits(random: Random): string {
  return toHex(
    random.bytes?.(16) ?? Uint8Array.from({ length: 16 }, () => Math.floor(256 * random.fraction())),
  )
}

function prefixOf(teacher: TrainingOwner): string {
  return `pe-op-v1:${ownerScope(teacher)}:`
}

function keyOf(teacher: TrainingOwner, action: string, payload: unknown): string {
  return `${prefixOf(teacher)}${action}:${cyrb53(canonicalText(payload), KEY_SEED)}`
}

function cyrb53(text: string, seed: number): string {
  let low = 0xdeadbeef ^ seed
  let high = 0x41c6ce57 ^ seed
  for (let at = 0; at < text.length; at++) {
    low = Math.imul(low ^ text.charCodeAt(at), 2654435761)
    high = Math.imul(high ^ text.charCodeAt(at), 1597334677)
  }
  low = Math.imul(low ^ (low >>> 16), 2246822507) ^ Math.imul(high ^ (high >>> 13), 3266489909)
  high = Math.imul(high ^ (high >>> 16), 2246822507) ^ Math.imul(low ^ (low >>> 13), 3266489909)
  return (2 ** 32 * (high & 0x1fffff) + (low >>> 0)).toString(16).padStart(14, '0')
}
