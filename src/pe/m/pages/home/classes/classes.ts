import { mapsIn, textOf } from '../../../../../kit/plain-data.ts'
import type { HubConfig, StudentRow } from '../../../hub/records.ts'
import { isShared } from '../../../score-entry/class-scope/score-classes.ts'
import type { HomeClassEntry } from '../context.ts'

type Reference = Pick<HomeClassEntry, 'id' | 'name'>

/** The class that a visit begins with. */
export interface InitialClass {
  entry: HomeClassEntry | undefined
  /** Name and id, joined by `|`, of a remembered class that could not be found; else empty. */
  unresolved: string
}

const byText = new Intl.Collator('zh-CN').compare

/** The classes of the configuration's students, and the computer's PE classes that have no students yet. */
export function homeClasses(config: HubConfig): HomeClassEntry[] {
  const entries = new Map<string, HomeClassEntry & { students: StudentRow[] }>()
  for (const student of mapsIn<StudentRow>(config.students)) {
    const id = textOf(student.classId)
    const name = textOf(student.className) || id || '未分班'
    const key = id ? `id ${id}` : `name ${name}`
    const entry = entries.get(key) ?? { id, name, students: [] }
    entry.students.push(student)
    entries.set(key, entry)
  }
  return [...entries.values(), ...emptyClasses(config)].sort(
    (one, other) => byText(one.name, other.name) || byText(one.id, other.id),
  )
}

/**
 * The one class that name and id mean. With the computer's configuration only a class that its class list
 * confirms: records must not end up with another class of the same name.
 */
export function findHomeClass(
  config: HubConfig,
  entries: readonly HomeClassEntry[],
  { name, id }: Reference,
): HomeClassEntry | undefined {
  const [entry, another] = entries.filter((known) =>
    id ? known.id === id && (!name || known.name === name) : name !== '' && known.name === name,
  )
  if (!entry || another) return undefined
  return config.__local || isConfirmed(config, entry, id === '') ? entry : undefined
}

/** Whether an address asks for a class, be it for none. */
export const namesClass = (query: URLSearchParams): boolean => query.has('c') || query.has('cid')

/** The class that the address names, else the one that was chosen last, else the lesson's, else the first. */
export function initialClass(
  config: HubConfig,
  entries: readonly HomeClassEntry[],
  query: URLSearchParams,
  remembered: Reference,
  ofLesson?: Reference,
): InitialClass {
  const find = (reference: Reference) => findHomeClass(config, entries, reference)
  if (namesClass(query)) {
    const name = query.get('c') ?? ''
    const id = query.get('cid') || (name === remembered.name ? remembered.id : '')
    return { entry: find({ name, id }), unresolved: '' }
  }
  if (remembered.name || remembered.id) {
    const entry = find(remembered)
    return { entry, unresolved: entry ? '' : `${remembered.name}|${remembered.id}` }
  }
  const first = () => entries.find((entry) => find(entry) === entry)
  return { entry: (ofLesson && find(ofLesson)) ?? first(), unresolved: '' }
}

/** Students of a name that several classes have, who belong to none of them yet: no class to choose. */
export function isUnassigned(
  config: HubConfig,
  { id, name }: Reference,
  entries: readonly HomeClassEntry[],
): boolean {
  return !config.__local && id === '' && isShared(name, entries)
}

function isConfirmed(config: HubConfig, entry: HomeClassEntry, byName: boolean): boolean {
  const table = classTable(config)
  const [row, another] = table.filter(({ id }) => id === entry.id)
  if (!entry.id || !row || another || row.name !== entry.name) return false
  if (!byName) return true
  const others = mapsIn<StudentRow>(config.students).some(
    ({ className, classId }) => textOf(className) === entry.name && textOf(classId) !== entry.id,
  )
  return !others && table.filter(({ name }) => name === entry.name).length === 1
}

function emptyClasses(config: HubConfig): HomeClassEntry[] {
  const { students, classes, peClasses } = config
  if (config.__local || ![students, classes, peClasses].every(Array.isArray)) return []
  const taken = new Set(
    mapsIn<StudentRow>(students).flatMap(({ classId, className }) => [textOf(classId), textOf(className)]),
  )
  const table = classTable(config)
  return table.flatMap(({ id, name }) => {
    if (!id || !name || taken.has(id) || taken.has(name)) return []
    const lessons = mapsIn<{ rosterClassId?: unknown; name?: unknown }>(peClasses).filter(
      (row) => textOf(row.rosterClassId) === id && textOf(row.name) === name,
    )
    const alike = table.filter((row) => row.id === id || row.name === name)
    return lessons.length === 1 && alike.length === 1 ? [{ id, name, students: [] }] : []
  })
}

function classTable({ classes }: HubConfig): Reference[] {
  return mapsIn(classes).map((row) => ({
    id: textOf(row['id']) || textOf(row['class_id']),
    name: textOf(row['name']) || textOf(row['className']),
  }))
}
