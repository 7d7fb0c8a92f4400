import { listOf, textOf } from '../../../../kit/plain-data.ts'
import type { HubConfig } from '../../hub/records.ts'
import { studentUid } from '../../recording/class/roster.ts'

export interface Pupil {
  student_uid: string
  name: string
  className: string
  /** Empty in the phone's own roster. */
  classId: string
}

export interface ClassEntry {
  name: string
  id: string
}

/** All students who have a name, whatever their class. */
export function rosterOf({ students }: HubConfig): Pupil[] {
  return listOf(students)
    .filter((row) => row?.name)
    .map((row) => ({
      student_uid: studentUid(row),
      name: textOf(row.name),
      className: textOf(row.className) || textOf(row.classId) || '未分班',
      classId: textOf(row.classId),
    }))
}

export function classNamesOf(roster: readonly Pupil[]): string[] {
  return [...new Set(roster.map(({ className }) => className))].sort()
}

/** Each class once, in no particular order: known by its id, or by its name where it has none. */
export function classesOf(roster: readonly Pupil[]): ClassEntry[] {
  const classes = new Map<string, ClassEntry>()
  for (const { className: name, classId: id } of roster) {
    const key = id ? `id:${id}` : `name:${name}`
    if (!classes.has(key)) classes.set(key, { name, id })
  }
  return [...classes.values()]
}

/** The one class that a link or an earlier choice means; nothing when it could be another one. */
export function findClass(classes: readonly ClassEntry[], wanted: ClassEntry): ClassEntry | undefined {
  const [found, rival] = classes.filter(({ name, id }) =>
    wanted.id ? id === wanted.id && (!wanted.name || name === wanted.name) : name === wanted.name,
  )
  return rival ? undefined : found
}

/** The students of a class whose name and id agree throughout the roster; nothing for any other class. */
export function certainMembers(roster: readonly Pupil[], cls: ClassEntry | undefined): Pupil[] | undefined {
  if (!cls?.id) return undefined
  const members = roster.filter(({ classId }) => classId === cls.id)
  const doubtful =
    members.some(({ className }) => className !== cls.name) ||
    roster.some(({ className, classId }) => className === cls.name && !classId)
  return doubtful || members.length === 0 ? undefined : members
}

/** What the class picker offers. The fitness page also takes a class without an id, if its name is enough. */
export function classChoices(
  classes: readonly ClassEntry[],
  forFitness: boolean,
): { cls: ClassEntry; label: string }[] {
  const isShared = (cls: ClassEntry) => classes.some((other) => other !== cls && other.name === cls.name)
  return classes
    .filter((cls) => cls.id || (forFitness && !isShared(cls)))
    .sort((a, b) => a.name.localeCompare(b.name, 'zh-CN') || a.id.localeCompare(b.id))
    .map((cls) => ({ cls, label: isShared(cls) ? withId(cls) : cls.name }))
}

export function withId({ name, id }: ClassEntry): string {
  return id ? `${name} · 编号 ${id}` : name
}
