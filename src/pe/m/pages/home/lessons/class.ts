import { groupBy } from '../../../../../kit/group-by.ts'
import { mapsIn, textOf } from '../../../../../kit/plain-data.ts'
import type { HubConfig, StudentRow } from '../../../hub/records.ts'
import { resolveScope } from '../../../score-entry/class-scope/resolve.ts'
import type { TimetableEntry } from '../../../shell/schedule/days.ts'
import { type UnitPlanState, unitForClass } from '../../../shell/schedule/units.ts'
import type { HomeContext } from '../context.ts'

export interface LessonClass {
  /** The roster class; empty when its students carry none. */
  id: string
  name: string
}

type Lesson = Pick<TimetableEntry, 'classId' | 'className'>

/** The class that a lesson is for. Nothing where there is any doubt: its records would go to the wrong pupils. */
export function lessonClassOf(config: HubConfig, lesson: Lesson): LessonClass | undefined {
  const [wantedId, wantedName] = [textOf(lesson.classId), textOf(lesson.className)]
  const { byId, byName } = membersOf(config)
  const members = (wantedId ? byId.get(wantedId) : byName.get(wantedName)) ?? []
  const [id, anotherId] = distinct(members.map(({ classId }) => textOf(classId)))
  const name = textOf(members[0]?.className) || wantedName
  if (id === undefined || anotherId !== undefined || !name) return undefined
  if (wantedName && wantedName !== name) return undefined
  if (members.some(({ className }) => textOf(className) && textOf(className) !== name)) return undefined

  const idsOfName = distinct((byName.get(name) ?? []).map(({ classId }) => textOf(classId))).filter(Boolean)
  const [listed, anotherListed] = mapsIn<{ id?: unknown; name?: unknown; className?: unknown }>(
    config.classes,
  ).filter((row) => (textOf(row.name) || textOf(row.className)) === name)
  const listedId = textOf(listed?.id)
  if (idsOfName.length > 1 || anotherListed || (listedId && listedId !== id)) return undefined
  return { id, name }
}

/** The unit plan that the lesson's class works through; only for a class that has joined PE lessons. */
export function unitOf(config: HubConfig, lesson: Lesson): UnitPlanState | undefined {
  const { id, name } = lessonClassOf(config, lesson) ?? {}
  const scope = id ? resolveScope(config, { rosterClassId: id, className: name }) : undefined
  return scope?.state === 'active' ? unitForClass(config, id, scope.peClassId) : undefined
}

export interface ClassPlan {
  className: string
  unit: UnitPlanState
}

/** The classes of the page that work through a unit. */
export function unitPlans({ config, classes }: Pick<HomeContext, 'config' | 'classes'>): ClassPlan[] {
  return classes.flatMap(({ id, name }) => {
    const unit = unitOf(config, { classId: id, className: name })
    return unit ? [{ className: name, unit }] : []
  })
}

type Groups = ReadonlyMap<string, readonly StudentRow[]>

const sorted = new WeakMap<HubConfig, { byId: Groups; byName: Groups }>()

/** Sorted once: the list of lessons asks for each of its classes every minute. */
function membersOf(config: HubConfig): { byId: Groups; byName: Groups } {
  const known = sorted.get(config)
  if (known) return known
  const students = mapsIn<StudentRow>(config.students)
  const members = {
    byId: groupBy(students, ({ classId }) => textOf(classId)),
    byName: groupBy(students, ({ className }) => textOf(className)),
  }
  sorted.set(config, members)
  return members
}

const distinct = (values: readonly string[]) => [...new Set(values)]
