import { textOf } from '../../../../kit/plain-data.ts'
import {
  type EffectiveLesson,
  effectiveLessons,
  inOrder,
  type Timetable,
  type TimetableEntry,
} from './days.ts'
import { exactMinutes, isDate, minutes } from './times.ts'

/** A lesson that has begun and of which the teacher was not told yet. */
export interface DueLessonPrompt {
  lesson: EffectiveLesson
  key: string
}

/** The lesson that is on at this clock time, or else comes next. */
export function nextOf<Lesson extends TimetableEntry>(
  lessons: readonly Lesson[],
  now: string,
): Lesson | undefined {
  const clock = minutes(now)
  if (clock === undefined) return undefined
  return inOrder(lessons).find(({ endTime }) => (minutes(endTime) ?? clock) >= clock)
}

export function currentOf<Lesson extends TimetableEntry>(
  lessons: readonly Lesson[],
  now: string,
): Lesson | undefined {
  const clock = exactMinutes(now)
  if (clock === undefined) return undefined
  return inOrder(lessons).find((lesson) => {
    const slot = slotOf(lesson)
    return slot !== undefined && slot.start <= clock && clock < slot.end
  })
}

/** Names a lesson on a date. Another time, class, subject or room makes another key: the teacher hears of it again. */
export function lessonPromptKey(date: string, lesson: TimetableEntry | null | undefined): string | undefined {
  const slot = lesson && slotOf(lesson)
  if (!slot || !textOf(lesson.id) || !isDate(date)) return undefined
  const { id, classId, className, subject, room } = lesson
  return JSON.stringify([
    date,
    textOf(id),
    slot.start,
    slot.end,
    ...[classId, className, subject, room].map(textOf),
  ])
}

export function duePrompt(
  timetable: Timetable,
  date: string,
  now: string,
  prompted: Pick<ReadonlySet<string>, 'has'>,
): DueLessonPrompt | undefined {
  const lesson = currentOf(effectiveLessons(timetable, date), now)
  const key = lessonPromptKey(date, lesson)
  return lesson && key && !prompted.has(key) ? { lesson, key } : undefined
}

function slotOf({ startTime, endTime }: TimetableEntry): { start: number; end: number } | undefined {
  const [start, end] = [exactMinutes(startTime), exactMinutes(endTime)]
  return start !== undefined && end !== undefined && end > start ? { start, end } : undefined
}
