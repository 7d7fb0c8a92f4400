import { scalarText } from '../../../../kit/plain-data.ts'

/** A class that can be picked. The id is empty when the phone's own roster gives none. */
export interface ClassEntry {
  id: string
  name: string
  /** Number of students. */
  count: number
}

/** The class that a page works for; both members may be empty. */
export type CurrentClass = Pick<ClassEntry, 'id' | 'name'>

type Text = string | number | null | undefined

/** What is read of the configuration, from the computer or from the phone's own roster. */
export interface ClassSource {
  __local?: unknown
  students?: readonly { classId?: Text; className?: Text }[] | undefined
  classes?: readonly { id?: Text; class_id?: Text; name?: Text; className?: Text }[] | undefined
}

/** Why a page cannot take records for its class. */
export type BlockedKind = 'no-class' | 'ambiguous' | 'unavailable-class' | 'no-roster'

const byText = new Intl.Collator('zh-CN').compare

/**
 * The classes of the students at hand, sorted by name. Of the computer's classes only those whose id and name
 * its class list confirms: a record under a doubtful id would end up with the wrong class.
 */
export function classEntries(config: ClassSource | null | undefined): ClassEntry[] {
  const entries = new Map<string, ClassEntry>()
  const renamed = new Set<string>()
  for (const student of config?.students ?? []) {
    const id = scalarText(student.classId)
    const name = scalarText(student.className) || id || '未分班'
    const key = id ? `id ${id}` : `name ${name}`
    const entry = entries.get(key) ?? { id, name, count: 0 }
    if (id && entry.name !== name) renamed.add(id)
    entry.count++
    entries.set(key, entry)
  }
  const table = classTable(config)
  const confirmed = ({ id, name }: ClassEntry) => {
    const [row, another] = table?.filter((known) => known.id === id) ?? []
    return !!id && !renamed.has(id) && !another && row?.name === name
  }
  return [...entries.values()]
    .filter((entry) => !table || confirmed(entry))
    .sort((a, b) => byText(a.name, b.name) || byText(a.id, b.id))
}

/** The one class that is meant; nothing when none or several could be. */
export function findClass(entries: readonly ClassEntry[], name: string, id?: string): ClassEntry | null {
  const meant = id
    ? entries.filter((entry) => entry.id === id && (!name || entry.name === name))
    : entries.filter((entry) => name && entry.name === name)
  return (meant.length === 1 && meant[0]) || null
}

export function sameClass(
  entry: ClassEntry | null | undefined,
  current: CurrentClass | null | undefined,
  entries: readonly ClassEntry[],
): boolean {
  if (!entry || !current) return false
  if (current.id) return entry.id === current.id && (!current.name || entry.name === current.name)
  return !!current.name && entry.name === current.name && !isShared(entry.name, entries)
}

/** The class's name, with its id where another class has the same name. */
export function classLabel({ id, name }: CurrentClass, entries: readonly CurrentClass[]): string {
  return id && isShared(name, entries) ? `${name} · 编号 ${id}` : name
}

export function isPrimaryClassName(name: unknown): boolean {
  return /^[一二三四五六1-6]\s*年级/.test(scalarText(name))
}

/**
 * Pages report every doubt about their class as `ambiguous`; this tells what the class list proves beyond that.
 */
export function blockedKind(
  config: ClassSource | null | undefined,
  name: string,
  id: string,
  fallback: BlockedKind,
): BlockedKind {
  if (fallback !== 'ambiguous') return fallback
  const table = classTable(config)
  const rows = (table ?? []).filter((row) => (id ? row.id === id : name && row.name === name))
  const [row, another] = rows
  const students = config?.students ?? []
  if (another) return 'ambiguous'
  if (!row) {
    const known = students.some((student) =>
      id ? scalarText(student.classId) === id : name && scalarText(student.className) === name,
    )
    return !table && known ? 'ambiguous' : 'unavailable-class'
  }
  if (id && row.name !== name) return 'unavailable-class'
  const hasStudents = students.some(
    (student) =>
      (row.id && scalarText(student.classId) === row.id) || (name && scalarText(student.className) === name),
  )
  return hasStudents ? 'ambiguous' : 'no-roster'
}

/** Whether several classes have this name. */
export function isShared(name: string, entries: readonly CurrentClass[]): boolean {
  return entries.filter((entry) => entry.name === name).length > 1
}

/** The computer's class list; nothing where there is none to check against. */
function classTable(config: ClassSource | null | undefined): CurrentClass[] | undefined {
  if (!config || config.__local || !Array.isArray(config.classes)) return undefined
  return config.classes.map((row) => ({
    id: scalarText(row.id) || scalarText(row.class_id),
    name: scalarText(row.name) || scalarText(row.className),
  }))
}
