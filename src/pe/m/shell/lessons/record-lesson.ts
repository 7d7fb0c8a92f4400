import type { KeyStore } from '../../../../kit/env/env.ts'
import type { HubConfig } from '../../hub/records.ts'
import { effectiveLessons, timetableOf } from '../schedule/days.ts'
import { createContext, type LessonContext } from './resolution.ts'

interface MadeRecord {
  qid: string
  /** Of the record that this one corrects or strikes. */
  originalQid?: string | undefined
  classId?: string | undefined
  peClassId?: string | undefined
}

/**
 * The lesson of today in which a record was made; nothing for one made outside a lesson or on another day. A score
 * does not name its lesson, but what its page keeps of the lesson names both: the lesson in its key, the record in
 * its text. A test that was put away for a new one has both in its text.
 */
export function lessonOfRecord(
  local: KeyStore,
  config: HubConfig,
  today: string,
  { qid, originalQid, classId, peClassId }: MadeRecord,
): LessonContext | undefined {
  const keys = local.keys()
  const nameOf = (key: string) => (key.includes(':class-session:') ? (local.get(key) ?? '') : key)
  const holdsRecord = (key: string) => [qid, originalQid].some((id) => id && local.get(key)?.includes(id))
  return effectiveLessons(timetableOf(config), today)
    .flatMap((lesson) => createContext(config, today, lesson, classId, peClassId) ?? [])
    .find((context) => keys.some((key) => namesLesson(nameOf(key), context) && holdsRecord(key)))
}

/** Roll calls write the lesson as it is, tests as a part of an encoded list. */
function namesLesson(name: string, { date, lessonIdentity }: LessonContext): boolean {
  const encoded = encodeURIComponent(JSON.stringify(lessonIdentity))
  return name.includes(date) && (name.includes(lessonIdentity) || name.includes(encoded))
}
