import { asMap, type Fields, listOf, parseJson, textOf } from '../../../../kit/plain-data.ts'
import type { HubConfig } from '../../hub/records.ts'
import { type EffectiveLesson, effectiveLessons, timetableOf } from '../schedule/days.ts'
import { isDate } from '../schedule/times.ts'

/**
 * The lesson that a page works for, carried from page to page in the address. It says which lesson, and never
 * holds results or attendance. The order of the members is part of it.
 */
export interface LessonContext {
  version: 1
  date: string
  scheduleId: string
  lessonIdentity: string
  className: string
  rosterClassId: string
  peClassId: string
  accountId: string
  workspaceId: string
}

export interface HeldLesson {
  ok: true
  context: LessonContext
  lesson: EffectiveLesson
}

export type LessonResolution =
  | HeldLesson
  /** `absent`: the page was not opened for a lesson at all. */
  | { ok: false; reason: string; absent?: true }

/** The class that a page shows; with `date`, its lessons must be of that day. */
export interface LessonScope {
  classId?: string | undefined
  className?: string | undefined
  peClassId?: string | undefined
  date?: string | undefined
}

/** Why nothing more can be begun for a lesson of an earlier day. */
export const ANOTHER_DAY = '课次已跨日，请回今日课重新选择'

type Config = Partial<Pick<HubConfig, 'owner'>> & { schedule?: unknown; scheduleOverrides?: unknown }

export function createContext(
  config: Config | null | undefined,
  date: string,
  lesson: EffectiveLesson | null | undefined,
  rosterClassId: string | undefined,
  peClassId: string | undefined,
): LessonContext | undefined {
  const { accountId, workspaceId } = config?.owner ?? {}
  if (!isDate(date) || !lesson || !textOf(lesson.id)) return undefined
  if (!rosterClassId || !peClassId || !accountId || !workspaceId) return undefined
  return {
    version: 1,
    date,
    scheduleId: textOf(lesson.id),
    lessonIdentity: identityOf(lesson),
    className: textOf(lesson.className),
    rosterClassId,
    peClassId,
    accountId,
    workspaceId,
  }
}

/** Whether the lesson in the page's address is still what the page was opened for. Never throws. */
export function resolveLesson(
  config: Config | null | undefined,
  search: string,
  scope: LessonScope,
): LessonResolution {
  const given = lessonInSearch(search)
  if (!given) return { ok: false, absent: true, reason: '未从今日课进入' }
  if (given !== 'invalid' && scope.date && textOf(given['date']) !== scope.date) {
    return refused(ANOTHER_DAY)
  }
  const context = given === 'invalid' ? undefined : readContext(given)
  if (!context || !belongs(context, config, scope)) {
    return refused('学校、班级或体育班身份已变化，请回今日课重新选择')
  }
  const [lesson, another] = effectiveLessons(timetableOf(config), context.date).filter((entry) =>
    isLesson(entry, context),
  )
  if (!lesson || another || !isOfClass(lesson, context)) {
    return refused('本节课已调走、停课或改动，请回今日课重新核对')
  }
  return { ok: true, context, lesson }
}

/** The lesson in the page's address as it was entered, where that was one of this class, whatever has become of it. */
export function enteredLesson(
  config: Config | null | undefined,
  search: string,
  scope: LessonScope,
): HeldLesson | undefined {
  const given = lessonInSearch(search)
  const context = given && given !== 'invalid' ? readContext(given) : undefined
  if (!context || !belongs(context, config, scope)) return undefined
  return { ok: true, context, lesson: lessonOfIdentity(context.lessonIdentity) }
}

/** Whether this entry of the lesson's day is the lesson itself, as it was when it was entered. */
export function isLesson(entry: EffectiveLesson, { scheduleId, lessonIdentity }: LessonContext): boolean {
  return textOf(entry.id) === scheduleId && identityOf(entry) === lessonIdentity
}

/** Whether it is a lesson of the same class. */
export function isOfClass(
  entry: EffectiveLesson,
  { className, rosterClassId }: Pick<LessonContext, 'className' | 'rosterClassId'>,
): boolean {
  const classId = textOf(entry.classId)
  return textOf(entry.className) === className && (!classId || classId === rosterClassId)
}

/** What stands under `lesson` in a page's query; `invalid` when that is no record. */
export function lessonInSearch(search: string): Fields | 'invalid' | undefined {
  const text = new URLSearchParams(search).get('lesson')
  if (!text) return undefined
  return asMap(parseJson(text)) ?? 'invalid'
}

/** The address of a page that goes on with this lesson. */
export function withLesson(address: string, context: LessonContext | null | undefined): string {
  if (!context) return address
  const [, beforeHash = '', fragment = ''] = /^([^#]*)(.*)$/s.exec(address) ?? []
  const [, base = '', search = ''] = /^([^?]*)(.*)$/s.exec(beforeHash) ?? []
  const query = new URLSearchParams(search)
  query.set('lesson', JSON.stringify(context))
  return `${base}?${query}${fragment}`
}

/** When on its day the lesson is. */
export const lessonSlot = ({ period, startTime }: EffectiveLesson): string =>
  period ? `第${period}节` : textOf(startTime) || '时间待定'

export function lessonLabel(resolution: LessonResolution): string {
  if (!resolution.ok) return ''
  const { context, lesson } = resolution
  const slot = lessonSlot(lesson)
  return [context.date, slot, ...(lesson.moved_in ? ['调入'] : []), context.className].join(' · ')
}

/** Changes with the lesson's slot, times, class and date. */
export function identityOf(lesson: EffectiveLesson): string {
  const { id, period, startTime, endTime, classId, className, moved_in, moved_from } = lesson
  return JSON.stringify(
    [id, period, startTime, endTime, classId, className, moved_in, moved_from].map(textOf),
  )
}

/** What `lessonIdentity` tells of a lesson. */
export function lessonOfIdentity(lessonIdentity: string): EffectiveLesson {
  const [id, period, startTime, endTime, classId, className, movedIn, movedFrom] = listOf(
    parseJson(lessonIdentity),
  ).map(textOf)
  return {
    id,
    period,
    startTime,
    endTime,
    classId,
    className,
    ...(movedIn && { moved_in: true }),
    moved_from: movedFrom,
  }
}

/** A lesson that was carried or kept as text; nothing when it is none. */
export function readContext(given: Fields): LessonContext | undefined {
  const text = (name: keyof LessonContext) => textOf(given[name])
  const { version, date } = given
  if (version !== 1 || !isDate(date)) return undefined
  return {
    version,
    date,
    scheduleId: text('scheduleId'),
    lessonIdentity: text('lessonIdentity'),
    className: text('className'),
    rosterClassId: text('rosterClassId'),
    peClassId: text('peClassId'),
    accountId: text('accountId'),
    workspaceId: text('workspaceId'),
  }
}

function belongs(context: LessonContext, config: Config | null | undefined, scope: LessonScope): boolean {
  const { scheduleId, rosterClassId, peClassId, className, accountId, workspaceId } = context
  const { accountId: owner, workspaceId: school } = config?.owner ?? {}
  return (
    Boolean(scheduleId && rosterClassId && peClassId && accountId && workspaceId) &&
    accountId === owner &&
    workspaceId === school &&
    rosterClassId === textOf(scope.classId) &&
    className === textOf(scope.className) &&
    peClassId === textOf(scope.peClassId)
  )
}

const refused = (reason: string): LessonResolution => ({ ok: false, reason })
