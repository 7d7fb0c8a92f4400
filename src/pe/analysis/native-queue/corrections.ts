import { type CorrectionGroup, isValid, type NativeRecordEntry } from './registrations.ts'

/** The registration that counts, and when the result that it goes back to was measured. */
export interface Head {
  entry: NativeRecordEntry
  firstTakenAt: number
}

/**
 * Settles the statuses within a group. Nothing when no registration counts, or when several compete: then nobody
 * here can say which is right. A correction that does not count leaves the earlier result in force.
 */
export function chooseCorrection({ entries }: CorrectionGroup): Head | undefined {
  const chains = [...entries.values()].map((entry) => ({ entry, ancestors: ancestorsOf(entry, entries) }))
  const active = chains.filter(({ entry }) => isValid(entry.status))
  const superseded = new Set(active.flatMap(({ ancestors }) => ancestors ?? []))
  const [head, rival] = active.filter(({ entry }) => !superseded.has(entry))
  const inConflict = rival !== undefined || chains.some(({ ancestors }) => !ancestors)
  for (const { entry } of active) {
    if (inConflict) entry.status = 'conflict'
    else if (superseded.has(entry)) entry.status = 'superseded'
  }
  if (inConflict || !head) return undefined
  return { entry: head.entry, firstTakenAt: (head.ancestors?.at(-1) ?? head.entry).record.takenAt }
}

/** From the parent up to the first measurement. Nothing when the chain leaves the group or runs in a circle. */
function ancestorsOf(
  entry: NativeRecordEntry,
  group: CorrectionGroup['entries'],
): NativeRecordEntry[] | undefined {
  const ancestors: NativeRecordEntry[] = []
  for (let id = entry.record.revisionOf; id !== undefined; ) {
    const parent = group.get(id)
    if (!parent || ancestors.length === group.size) return undefined
    ancestors.push(parent)
    id = parent.record.revisionOf
  }
  return ancestors
}
