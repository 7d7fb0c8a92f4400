import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf, listOf } from '../../../../../kit/plain-data.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { draftIds } from '../../../recording/draft-ids.ts'
import { callsOfDay, type LessonCallWorld, standingCall } from '../../../recording/lesson-call.ts'
import { draftIdOf, isOfRoster, lessonOfDraft } from '../../../recording/roll-call-drafts.ts'
import type { FormDrafts } from '../../../shell/drafts/store.ts'
import { lessonOfIdentity, lessonSlot } from '../../../shell/lessons/resolution.ts'
import { minutes } from '../../../shell/schedule/times.ts'
import type { Pupil } from '../marking/marks.ts'
import { draftOf, restore } from '../records/draft.ts'
import { type CalledClass, logEntry, type RollCallOf, type SentRollCall } from '../records/message.ts'
import type { Work } from '../records/work.ts'

/** A roll call of the class that the computer may never get, for it is not the one on the screen. */
export interface LeftCall {
  /** Of its draft. */
  id: string
  call: RollCallOf
  /** It was taken in a lesson. */
  isLessons: boolean
  label: string
  submission: SentRollCall | null
  /** It was handed in, and the computer did not keep it. */
  refused: boolean
  /** The class has another roll call of that day. */
  isSecond: boolean
}

export interface UnsentWorld extends LessonCallWorld {
  env: Pick<Env, 'local'>
  hub: LessonCallWorld['hub'] & Pick<MHub, 'localDate'>
  drafts: FormDrafts
  place: CalledClass
  pupils: readonly Pupil[]
  rosterKey: string
  work: Pick<Work, 'draft'>
}

/** All of them, the newest first, whatever has become of those that have a number. */
export function readUnsent(world: UnsentWorld): LeftCall[] {
  const { env, drafts, rosterKey, work } = world
  const ids = draftIds(env, drafts, work.draft).filter((id) => isOfRoster(id, rosterKey))
  dropCopies(world, ids)
  const startOf = ({ id }: LeftCall) =>
    minutes(lessonOfIdentity(lessonOfDraft(id)?.lessonIdentity ?? '').startTime) ?? 0
  const keys = env.local.keys()
  return ids
    .flatMap((id) => readLeft(world, id, keys) ?? [])
    .sort((one, other) => other.call.date.localeCompare(one.call.date) || startOf(other) - startOf(one))
}

/** The one of this draft; nothing where that is on the screen, was begun without a mark, or its lesson is called. */
export function readLeft(world: UnsentWorld, id: string, keys?: readonly string[]): LeftCall | undefined {
  const { hub, handOver, drafts, place, pupils, work } = world
  const { kind, scope, id: onScreen } = work.draft
  const stored = id === onScreen ? undefined : drafts.read(kind, id, scope)
  const restored = restore(stored, pupils)
  const lesson = lessonOfDraft(id)
  // Without the member `submission` it may have been sent.
  if (!restored || restored.legacy) return undefined
  const { date, marks, submission } = restored.call
  const noted = lesson && standingCall(world, lesson)
  if (noted && noted.qid !== submission?.qid) return undefined
  const listed = listOf(fieldsOf(stored)['ids'])
  const those = pupils.filter(({ key }) => listed.includes(key))
  const isBegun = submission !== null || marks.size + restored.dropped > 0
  if (those.length === 0 || !isBegun || date > hub.localDate()) return undefined

  const call = { date, ...place, pupils: those, marks }
  const slot = lesson ? `${lessonSlot(lessonOfIdentity(lesson.lessonIdentity))}，` : ''
  const gone = restored.dropped > 0 ? `，${restored.dropped} 人已不在名单` : ''
  return {
    id,
    call,
    isLessons: lesson !== undefined,
    label: `${slot}${logEntry(call).label}${gone}`,
    submission,
    refused: submission !== null && handOver.has(submission),
    isSecond: callsOfDay(world, place, date, keys).some(({ qid }) => qid !== submission?.qid),
  }
}

/** The app may have ended while a roll call made room for the next one, or came back: it then stands there twice. */
function dropCopies(
  { drafts, pupils, rosterKey, work: { draft } }: UnsentWorld,
  ids: readonly string[],
): void {
  const { kind, scope } = draft
  const textOf = (id: string) => {
    const { call } = restore(drafts.read(kind, id, scope), pupils) ?? {}
    return call && JSON.stringify(draftOf(call, pupils))
  }
  const own = draftIdOf(rosterKey)
  const text = ids.includes(own) && textOf(own)
  if (!text) return
  for (const id of ids)
    if (id !== own && !lessonOfDraft(id) && textOf(id) === text) drafts.clear(kind, id, scope)
}
