import { textOf } from '../../../../../kit/plain-data.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { momentOf } from '../../../shell/computer-time.ts'
import {
  type DayException,
  type EffectiveLesson,
  effectiveLessons,
  exceptionsOf,
  type TimetableEntry,
  timetableOf,
} from '../../../shell/schedule/days.ts'
import { currentOf, nextOf } from '../../../shell/schedule/now.ts'
import { minutes } from '../../../shell/schedule/times.ts'
import type { UnitPlanState } from '../../../shell/schedule/units.ts'
import { unitOf } from './class.ts'

export interface LessonRow {
  lesson: EffectiveLesson
  state: 'current' | 'next' | 'past' | 'later'
  start: string
  end: string
  title: string
  /** Period, room, and where it was moved from. */
  place: string
  /** What to teach; empty where no plan says. */
  teaching: string
  /** What the button that enters the lesson does, in full. */
  enter: string
}

/** A lesson that does not take place as the timetable has it. */
export interface ExceptionRow {
  id: string
  start: string
  title: string
  note: string
  state: string
}

export interface LessonDay {
  lessons: LessonRow[]
  exceptions: ExceptionRow[]
}

/** The day's lessons as they stand at this clock time, such as 08:05. */
export function lessonDay(config: HubConfig, date: string, clock: string): LessonDay {
  const timetable = timetableOf(config)
  const lessons = effectiveLessons(timetable, date)
  const [current, next] = [currentOf(lessons, clock), nextOf(lessons, clock)]
  const now = minutes(clock) ?? 0

  const stateOf = (lesson: EffectiveLesson): LessonRow['state'] => {
    if (lesson === current) return 'current'
    const end = minutes(lesson.endTime)
    if (lesson === next && (end ?? minutes(lesson.startTime) ?? now) >= now) return 'next'
    return end !== undefined && end <= now ? 'past' : 'later'
  }
  return {
    lessons: lessons.map((lesson) => {
      const state = stateOf(lesson)
      return {
        lesson,
        state,
        start: startOf(lesson),
        end: textOf(lesson.endTime),
        title: `${lesson.className || '未命名班级'} · ${lesson.subject || '体育课'}`,
        place: joined([
          lesson.period && `第${lesson.period}节`,
          lesson.room,
          lesson.moved_in && `调入（原 ${monthDay(lesson.moved_from)}）`,
        ]),
        teaching: state === 'past' ? '' : teachingLine(unitOf(config, lesson)),
        enter: `进入${lesson.className || '本班'}第${lesson.period || '—'}节课堂`,
      }
    }),
    exceptions: exceptionsOf(timetable, date).map(exceptionRow),
  }
}

/** All that the timetable says of a lesson, in one line. */
export function lessonDetail(lesson: EffectiveLesson): string {
  const { startTime, endTime, period, room, subject, moved_in, moved_from } = lesson
  return joined([
    startTime && `${startTime}${endTime ? `–${endTime}` : ''}`,
    period && `第${period}节`,
    room && `📍${room}`,
    subject,
    moved_in && `原 ${monthDay(moved_from)} 调来`,
  ])
}

/** Names a lesson where its class alone would not tell which it is. */
export function lessonTitle({ className, startTime, period }: TimetableEntry): string {
  return `${className || '课程'} · ${startTime || `第${period || '—'}节`}`
}

function exceptionRow({ lesson, type, toDate, updatedAt }: DayException): ExceptionRow {
  const state = type === 'cancel' ? '停课' : `调走至 ${toDate}`
  return {
    id: textOf(lesson.id),
    start: startOf(lesson),
    title: textOf(lesson.className) || '未命名班级',
    note: joined([
      `第${lesson.period || '—'}节`,
      state,
      updatedAt && `调整记录 ${momentOf(updatedAt) ?? updatedAt}`,
    ]),
    state,
  }
}

function teachingLine(unit: UnitPlanState | undefined): string {
  if (unit?.completed) return '本单元已完成 · 可查看历史课时'
  if (!unit?.next) return ''
  return `建议第${unit.next.no}课：${unit.next.content || unit.progress.unitTitle || '查看教案'}`
}

const startOf = ({ startTime }: TimetableEntry) => textOf(startTime) || '时间待定'

const monthDay = (date: unknown) => textOf(date).slice(5)

const joined = (parts: readonly unknown[]) => parts.filter(Boolean).join(' · ')
