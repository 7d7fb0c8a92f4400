import type { Env } from '../../../kit/env/env.ts'
import { fieldsOf } from '../../../kit/plain-data.ts'
import type { MHub } from '../hub/mhub-api.ts'
import { createFormDrafts } from '../shell/drafts/store.ts'
import type { LessonContext } from '../shell/lessons/resolution.ts'
import { findRoster } from './class/roster.ts'
import { draftIds } from './draft-ids.ts'
import { type LessonCallWorld, standingCall } from './lesson-call.ts'
import type { PageLife } from './page-life.ts'

/** The kind of draft that the list of the roll call keeps. */
export const ROLL_CALL = 'rollcall'

type LessonOfDay = Pick<LessonContext, 'date' | 'lessonIdentity'>

/** Names the draft of a class, or of one of its lessons. `key` is the roster's. */
export function draftIdOf(key: string, lesson?: LessonOfDay): string {
  return `rollcall:${key}${lesson ? `:lesson:${lesson.date}:${lesson.lessonIdentity}` : ''}`
}

/** What the ids of a class's roll calls begin with that wait under their own day, while its draft holds a newer one. */
export const idsOfDay = (key: string, date: string): string => `${draftIdOf(key)}:day:${date}:`

/** The lesson of which `draftIdOf` made the id; nothing where that is a class's own. */
export function lessonOfDraft(id: string): LessonOfDay | undefined {
  const [, date, lessonIdentity] = /:lesson:(\d{4}-\d{2}-\d{2}):(.*)$/s.exec(id) ?? []
  return date && lessonIdentity ? { date, lessonIdentity } : undefined
}

/** Whether the draft is of the class, with or without a lesson. */
export function isOfRoster(id: string, key: string): boolean {
  const own = draftIdOf(key)
  return id === own || id.startsWith(`${own}:lesson:`) || id.startsWith(`${own}:day:`)
}

interface World extends LessonCallWorld {
  env: Pick<Env, 'local' | 'clock'>
  hub: LessonCallWorld['hub'] & Pick<MHub, 'formScope'>
  life: Pick<PageLife, 'config' | 'binding'>
}

/** How many students of the class are marked in the list for that day, in roll calls that nobody has handed in. */
export function markedInList(
  world: World,
  group: { className: string; classId: string },
  date: string,
): number {
  const { env, hub, life } = world
  const key = findRoster(life.config, group)?.key
  if (key === undefined) return 0
  const drafts = createFormDrafts(env, hub)
  const scope = life.binding.formScope
  const marked = draftIds(env, drafts, { kind: ROLL_CALL, scope }).flatMap((id) => {
    if (!isOfRoster(id, key)) return []
    const draft = fieldsOf(drafts.read(ROLL_CALL, id, scope))
    const lesson = lessonOfDraft(id)
    const isOpen = draft['date'] === date && draft['submission'] === null
    if (!isOpen || (lesson && standingCall(world, lesson))) return []
    return [draft['absent'], draft['late'], draft['leave']].flatMap((list) => Object.keys(fieldsOf(list)))
  })
  return new Set(marked).size
}
