import type { Clock } from '../../../kit/env/env.ts'
import { entryOf } from '../../../kit/plain-data.ts'
import type { EntranceRecord } from '../record.ts'
import type { EntranceStandard } from '../standard.ts'
import { standardFingerprint, standardSnapshotKey } from './identity.ts'

/** Copies of standards by snapshot key; the oldest stand under a bare fingerprint. */
export type Snapshots = Record<string, EntranceStandard>

type Binding = Pick<EntranceRecord, 'standard_fingerprint' | 'standard_snapshot_key'>

/** The standard that a record was scored with; null when its snapshot is gone or is not what it was. */
export function resolveStandardSnapshot(
  record: Binding | null | undefined,
  snapshots?: Readonly<Snapshots> | null,
): EntranceStandard | null {
  if (!record?.standard_fingerprint) return null
  const explicit = hasSnapshotKey(record)
  const key = explicit ? record.standard_snapshot_key : record.standard_fingerprint
  const snapshot = key && typeof key === 'string' ? entryOf(snapshots, key) : undefined
  if (!snapshot || !Array.isArray(snapshot.projects)) return null
  // An old record's fingerprint may come from an earlier algorithm, so there is nothing to check it against.
  if (!explicit) return snapshot
  if (!snapshot.projects.every(Boolean)) return null
  const intact =
    standardSnapshotKey(snapshot) === key && standardFingerprint(snapshot) === record.standard_fingerprint
  return intact ? snapshot : null
}

/** Whether a record was bound by a snapshot key, even one that has since been emptied. */
export function hasSnapshotKey(record: Binding): boolean {
  return Object.hasOwn(record, 'standard_snapshot_key')
}

/** Keeps a copy of the standard under its key, unless one is there, and gives the key. Throws over a damaged copy. */
export function bindStandardSnapshot(
  snapshots: Snapshots,
  standard: EntranceStandard,
  clock: Pick<Clock, 'now'>,
): string {
  const key = standardSnapshotKey(standard)
  if (!Object.hasOwn(snapshots, key)) {
    // A deep copy: editing a rung of the standard afterwards must not reach what records are bound to.
    const copy: EntranceStandard = JSON.parse(JSON.stringify(standard))
    snapshots[key] = { ...copy, snapshot_at: new Date(clock.now()).toISOString() }
    return key
  }
  const binding = { standard_fingerprint: standardFingerprint(standard), standard_snapshot_key: key }
  if (!resolveStandardSnapshot(binding, snapshots)) throw new Error('标准身份快照损坏，请核对原账')
  return key
}
