import { sha256Hex } from '../../kit/bytes/text-digest.ts'
import { parseJson } from '../../kit/plain-data.ts'
import { ownerScope, type TrainingOwner } from '../identity/people.ts'

export const STOPWATCH_PREFIX = 'pe-stopwatch-v1:'
export const MATCH_CLOCK_PREFIX = 'pe-match-clock:'

const FAMILIES = ['pe-training-draft', 'pe-training-view', 'pe-training-pending', 'pe-match-clock'] as const

export function trainingOwnerKey({ userId, schoolId }: TrainingOwner): string {
  return JSON.stringify([userId, schoolId])
}

export function trainingOwnerHash(owner: TrainingOwner): string {
  return sha256Hex(trainingOwnerKey(owner))
}

/** The key of one entry in an owner's vault; without a name, what all keys of the family begin with. */
export function vaultKey(family: (typeof FAMILIES)[number], owner: TrainingOwner, name = ''): string {
  return `${family}:${ownerScope(owner)}:${name}`
}

/** Teacher, school and team of a stopwatch key; nothing for any other key. */
export function stopwatchKeyParts(key: string): readonly unknown[] | undefined {
  const parts = key.startsWith(STOPWATCH_PREFIX) && parseJson(key.slice(STOPWATCH_PREFIX.length))
  return Array.isArray(parts) && parts.length === 3 ? parts : undefined
}

export function belongsTo(owner: TrainingOwner, key: string): boolean {
  const parts = stopwatchKeyParts(key)
  if (parts) return parts[0] === owner.userId && parts[1] === owner.schoolId
  return FAMILIES.some((family) => key.startsWith(vaultKey(family, owner)))
}
