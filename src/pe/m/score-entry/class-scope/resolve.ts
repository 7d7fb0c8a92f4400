import { type Fields, scalarText } from '../../../../kit/plain-data.ts'

/** The members of the computer's configuration that name its PE classes, as they came. */
export interface PeClassSource {
  peClasses?: unknown
  removedPeClasses?: unknown
}

/** The class that a page asks about. The name is only shown, never compared. */
export interface ClassReference {
  peClassId?: string | number | null | undefined
  rosterClassId?: string | number | null | undefined
  className?: string | null | undefined
  name?: string | null | undefined
}

export interface ClassScope {
  state: 'active' | 'removed' | 'unknown' | 'ambiguous'
  peClassId: string
  rosterClassId: string
  name: string
}

/** Another class that the teacher can go on with. */
export interface SwitchTarget {
  name: string
  /** The roster class. */
  classId: string
  peClassId: string
}

type PeClass = Omit<ClassScope, 'state'>

/** Whether the class is one of the computer's PE classes, decided by its ids alone. */
export function resolveScope(
  config: PeClassSource | null | undefined,
  reference: ClassReference | null | undefined,
): ClassScope {
  const asked: PeClass = {
    peClassId: scalarText(reference?.peClassId),
    rosterClassId: scalarText(reference?.rosterClassId),
    name: scalarText(reference?.className) || scalarText(reference?.name),
  }
  const active = peClasses(config?.peClasses)
  const removed = peClasses(config?.removedPeClasses)
  if (!active.listed && !removed.listed) return { state: 'unknown', ...asked }

  const meant = (row: PeClass) =>
    (asked.peClassId || asked.rosterClassId) &&
    (!asked.peClassId || row.peClassId === asked.peClassId) &&
    (!asked.rosterClassId || row.rosterClassId === asked.rosterClassId)
  const [here, gone] = [active.rows.filter(meant), removed.rows.filter(meant)]
  const [only, another] = [...here, ...gone]
  if (!only || another) return { state: 'ambiguous', ...asked }
  return { state: here.length ? 'active' : 'removed', ...only }
}

/** The classes that have joined PE lessons, each once. */
export function switchTargets(config: PeClassSource | null | undefined): SwitchTarget[] {
  const targets = new Map<string, SwitchTarget>()
  for (const { name, rosterClassId, peClassId } of peClasses(config?.peClasses).rows) {
    if (!name || !(rosterClassId || peClassId)) continue
    const key = peClassId || `${rosterClassId}|${name}`
    if (!targets.has(key)) targets.set(key, { name, classId: rosterClassId, peClassId })
  }
  return [...targets.values()]
}

/** `listed` also counts rows that cannot be read: the computer has sent its PE classes. */
function peClasses(list: unknown): { listed: boolean; rows: PeClass[] } {
  if (!Array.isArray(list)) return { listed: false, rows: [] }
  const rows = list.flatMap((row: unknown) => {
    if (typeof row !== 'object' || row === null) return []
    const { peClassId, rosterClassId, name } = row as Fields
    return [
      { peClassId: scalarText(peClassId), rosterClassId: scalarText(rosterClassId), name: scalarText(name) },
    ]
  })
  return { listed: list.length > 0, rows }
}
