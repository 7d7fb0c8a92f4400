import { scalarText } from '../../../../kit/plain-data.ts'
import type { HubConfig, StudentRow } from '../../hub/records.ts'
import { comparableConfig } from '../../shell/config-refresh/compare.ts'

/** The class that a page's address names. Members that it lacks are empty. */
export interface ClassAddress {
  /** `c` */
  className: string
  /** `cid`, the roster class. */
  classId: string
  /** `pcid` */
  peClassId: string
}

/** One class and exactly those students of whom it is certain that they belong to it. */
export interface ClassRoster {
  className: string
  /** Empty where the phone's own roster gives none. */
  classId: string
  /** Names the class in drafts and per-class storage. */
  key: string
  students: StudentRow[]
  /** How many more carry the class's name without being assigned to it. */
  unassigned: number
}

export function readClassAddress({ searchParams }: URL): ClassAddress {
  const value = (name: string) => searchParams.get(name) ?? ''
  return { className: value('c'), classId: value('cid'), peClassId: value('pcid') }
}

/**
 * The class that the address means; nothing when it could be another one. The list may be empty: whether a
 * class without students is good for anything is the page's decision.
 */
export function findRoster(
  config: HubConfig,
  { className, classId }: Pick<ClassAddress, 'className' | 'classId'>,
): ClassRoster | undefined {
  const local = config.__local === true
  if (!local && !(Array.isArray(config.students) && Array.isArray(config.classes))) return undefined
  const students = config.students ?? []
  const classes = (config.classes ?? []).map((row) => ({
    id: scalarText(row.id) || scalarText(row.class_id),
    name: scalarText(row.name) || scalarText(row.className),
  }))
  const named = students.filter((student) => scalarText(student.className) === className)
  const rows = classes.filter(({ name }) => name === className)
  const ids = new Set([...rows.map(({ id }) => id), ...named.map((student) => scalarText(student.classId))])
  ids.delete('')
  const unassigned = local ? 0 : named.filter((student) => !scalarText(student.classId)).length
  const roster = (id: string, list: StudentRow[]): ClassRoster => {
    const unique = ids.size <= 1 && !(classId && unassigned > 0)
    return { className, classId: id, key: unique ? className : id, students: list, unassigned }
  }

  if (classId) {
    const [row, another] = classes.filter(({ id }) => id === classId)
    if (another || !row || row.name !== className) return undefined
    const assigned = students.filter((student) => scalarText(student.classId) === classId)
    if (assigned.some((student) => scalarText(student.className) !== className)) return undefined
    if (assigned.length === 0 && (named.length > 0 || rows.length !== 1)) return undefined
    return roster(classId, assigned)
  }

  const [only = ''] = ids
  if (!className || ids.size > 1 || (ids.size > 0 && unassigned > 0)) return undefined
  if (local) return roster(only, named)
  const certain = only && rows.length === 1 && classes.filter(({ id }) => id === only).length === 1
  return certain && rows[0]?.id === only ? roster(only, named) : undefined
}

/** What of a configuration concerns the class, as text: equal texts, and nothing has changed for it. */
export function classText(
  config: HubConfig,
  { className, classId, peClassId }: ClassAddress,
  more?: (config: HubConfig) => unknown,
): string {
  const { students, classes, peClasses, removedPeClasses } = comparableConfig(config)
  const cut = <Row extends object>(list: Row[] | undefined, belongs: (row: Row) => boolean) =>
    Array.isArray(list) ? list.filter(belongs) : null
  const inClass = (id: unknown, name: unknown) => (classId && id === classId) || name === className
  const isPeClass = (row: { rosterClassId?: unknown; peClassId?: unknown; name?: unknown }) =>
    inClass(row.rosterClassId, row.name) || (peClassId !== '' && row.peClassId === peClassId)
  return JSON.stringify([
    cut(students, (row) => inClass(row.classId, row.className)),
    cut(classes, (row) => inClass(row.id ?? row.class_id, row.name ?? row.className)),
    cut(peClasses, isPeClass),
    cut(removedPeClasses as HubConfig['peClasses'], isPeClass),
    more?.(config) ?? null,
  ])
}

/** Names a student in marks and drafts. */
export function studentKey({ student_uid, id, name }: StudentRow): string {
  return studentUid({ student_uid, id }) || scalarText(name)
}

/** Names a student in records; empty for one who cannot be named without doubt. */
export function studentUid({ student_uid, id }: { student_uid?: unknown; id?: unknown }): string {
  return scalarText(student_uid) || scalarText(id)
}

/** Says that some students are missing from the list, and how they get into it. */
export function unassignedNotice({ students, unassigned }: ClassRoster): string {
  if (unassigned === 0) return ''
  return `已核对${students.length}人；另${unassigned}人班级归属待核对，未纳入本次名单。请在电脑端学生名册勾选该学生 → 归入班级 → 手机刷新。`
}
