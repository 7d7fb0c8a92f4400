import { type Fields, mapsIn, textOf } from '../../../../kit/plain-data.ts'
import { DOW_CN, minutes, weekdayOf } from './times.ts'

/** The computer writes numbers as numbers or as text, and leaves out what it does not know. */
export type Field = string | number | null | undefined

/** One lesson of the weekly timetable. */
export interface TimetableEntry {
  id?: Field
  weekday?: Field
  period?: Field
  startTime?: Field
  endTime?: Field
  /** The roster class. */
  classId?: Field
  className?: Field
  room?: Field
  subject?: Field
}

/** One lesson that is moved or cancelled on one date. Empty `to_` members keep what the timetable says. */
export interface TimetableOverride {
  type?: Field
  date?: Field
  lesson_id?: Field
  to_date?: Field
  to_period?: Field
  to_start?: Field
  to_end?: Field
  to_venue?: Field
  created_at?: Field
}

export interface Timetable {
  schedule: TimetableEntry[]
  overrides: TimetableOverride[]
}

/** A lesson as it really takes place on one date. */
export interface EffectiveLesson extends TimetableEntry {
  moved_in?: true
  /** The date it was taken from. */
  moved_from?: Field
}

/** A lesson of the weekly timetable that does not take place as planned. */
export interface DayException {
  lesson: TimetableEntry
  type: 'cancel' | 'move'
  toDate: string
  updatedAt: string
}

export interface WeekColumn {
  dow: number
  label: string
  lessons: TimetableEntry[]
}

/** The timetable of a configuration; empty where it has none. */
export function timetableOf(config: Fields | null | undefined): Timetable {
  return {
    schedule: mapsIn<TimetableEntry>(config?.['schedule']),
    overrides: mapsIn<TimetableOverride>(config?.['scheduleOverrides']),
  }
}

export function effectiveLessons({ schedule, overrides }: Timetable, date: string): EffectiveLesson[] {
  const changed = new Map(
    overrides
      .filter((override) => textOf(override.date) === date && textOf(override.lesson_id))
      .map((override) => [textOf(override.lesson_id), override]),
  )
  const weekday = weekdayOf(date)
  const regular = schedule.filter(
    (entry) => Number(entry.weekday) === weekday && !changed.has(textOf(entry.id)),
  )
  const entries = byId(schedule)
  const movedIn = overrides.flatMap((override) => {
    if (override.type !== 'move' || textOf(override.to_date) !== date) return []
    const id = textOf(override.lesson_id)
    const entry = entries.get(id)
    const changedAgain = (changed.get(id) ?? override) !== override
    return entry && !changedAgain ? [moved(entry, override)] : []
  })
  return inOrder([...regular, ...movedIn])
}

export function exceptionsOf({ schedule, overrides }: Timetable, date: string): DayException[] {
  const weekday = weekdayOf(date)
  const entries = byId(schedule)
  return overrides.flatMap((override) => {
    const { type, to_date, created_at } = override
    const lesson = entries.get(textOf(override.lesson_id))
    if (!lesson || textOf(override.date) !== date || Number(lesson.weekday) !== weekday) return []
    if (type !== 'cancel' && (type !== 'move' || textOf(to_date) === date)) return []
    return [{ lesson, type, toDate: textOf(to_date), updatedAt: textOf(created_at) }]
  })
}

/** The weekly timetable from Monday to Friday, or to the last day that has lessons. */
export function weekColumns(schedule: readonly TimetableEntry[]): WeekColumn[] {
  const last = Math.max(5, ...schedule.map(({ weekday }) => Number(weekday) || 0))
  return Array.from({ length: Math.min(last, 7) }, (_, index) => {
    const dow = index + 1
    const lessons = schedule.filter(({ weekday }) => Number(weekday) === dow)
    return { dow, label: DOW_CN[dow] ?? '', lessons: inOrder(lessons) }
  })
}

/** By the clock, never by comparing the texts of times: "8:00" comes before "10:50". */
export function inOrder<Lesson extends TimetableEntry>(lessons: readonly Lesson[]): Lesson[] {
  return [...lessons].sort((one, other) => {
    const [start, otherStart] = [minutes(one.startTime), minutes(other.startTime)]
    if (start === undefined && otherStart === undefined) return periodOf(one, 99) - periodOf(other, 99)
    if (start === undefined) return 1
    if (otherStart === undefined) return -1
    return start - otherStart || periodOf(one, 0) - periodOf(other, 0)
  })
}

function periodOf({ period }: TimetableEntry, missing: number): number {
  return Number(period) || missing
}

function byId(schedule: readonly TimetableEntry[]): Map<string, TimetableEntry> {
  return new Map(schedule.filter(({ id }) => textOf(id)).map((entry) => [textOf(entry.id), entry]))
}

function moved(entry: TimetableEntry, override: TimetableOverride): EffectiveLesson {
  return {
    ...entry,
    period: override.to_period || entry.period,
    startTime: override.to_start || entry.startTime,
    endTime: override.to_end || entry.endTime,
    room: textOf(override.to_venue) ? override.to_venue : entry.room,
    moved_in: true,
    moved_from: override.date,
  }
}
