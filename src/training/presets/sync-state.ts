import { fieldsOf } from '../../kit/plain-data.ts'

/** Gives a fresh value of the known fields only, or null for what is no such preset. */
export type Whitelist<Preset> = (value: unknown) => Preset | null

/** Null: the cloud has nothing yet, and nothing waits for it. */
export type PresetStatus =
  'saved' | 'queued' | 'conflict' | 'not-authenticated' | 'storage-failed' | 'read-failed' | null

/** Both values are held until the teacher chooses. */
export interface PresetConflict<Preset> {
  local: Preset
  /** Null while the cloud's value is missing or unreadable. */
  remote: Preset | null
  remoteRevision: number | null
}

/** What is stored for one teacher at one school. */
export interface PresetSyncState<Preset> {
  /** The key it is stored under. */
  scope: string
  /** The cloud's revision that the local value was last based on; 0 before the first. */
  baseRevision: number
  value: Preset | null
  /** What the cloud has not accepted yet. */
  pending: Preset | null
  conflict: PresetConflict<Preset> | null
  updatedAt: number
  /** The cloud refused the token of a push. Only the next save clears it. */
  authRequired: boolean
}

/** The empty state for whatever was not stored for this scope. */
export function readSyncState<Preset>(
  stored: unknown,
  scope: string,
  whitelist: Whitelist<Preset>,
): PresetSyncState<Preset> {
  const { baseRevision, value, pending, conflict, updatedAt, authRequired } = fieldsOf(
    fieldsOf(stored)['scope'] === scope && stored,
  )
  const { local, remote, remoteRevision } = fieldsOf(conflict)
  const ours = whitelist(local)
  return {
    scope,
    baseRevision: wholeNumber(baseRevision) ?? 0,
    value: whitelist(value),
    pending: whitelist(pending),
    conflict: ours && { local: ours, remote: whitelist(remote), remoteRevision: wholeNumber(remoteRevision) },
    updatedAt: typeof updatedAt === 'number' && Number.isFinite(updatedAt) ? updatedAt : 0,
    authRequired: authRequired === true,
  }
}

export function wholeNumber(value: unknown): number | null {
  return typeof value === 'number' && Number.isSafeInteger(value) ? value : null
}
