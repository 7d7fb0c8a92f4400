/*
 * Builds a timetable around the given time instead of reading a fixed one. The current lesson's
 * start sets the other starting times, these are repeated for each day, and the two changes are
 * then picked from the finished schedule. Times are counted in minutes since midnight and become
 * text only at the end.
 */
import { clockText, localDate, weekdayOf } from './calendar.ts'
import { fifthGrade, ninthGrade, type SchoolClass, seventhGrade } from './roster.ts'

export interface Lesson {
  id: string
  weekday: number
  period: number
  startTime: string
  endTime: string
  classId: string
  className: string
  room: string
  subject: string
}

export interface LessonChange {
  type: 'move' | 'cancel'
  /** The day of the lesson that is changed. */
  date: string
  lesson_id: string
  to_date?: string
  to_period?: number
  to_start?: string
  to_end?: string
  to_venue?: string
  created_at: string
}

const lessonMinutes = 45
const breakMinutes = 10
const classes = [fifthGrade, seventhGrade, ninthGrade]

/**
 * A week in which a lesson is going on right now, whenever that is, with others around it. Today one
 * lesson is cancelled and one of another day is moved in.
 */
export function makeTimetable(now: Date): { schedule: Lesson[]; scheduleOverrides: LessonChange[] } {
  const today = weekdayOf(now)
  // The current lesson began ten minutes ago, but not before midnight: 08:20 gives 490, and 00:03
  // gives 0.
  const current = Math.max(0, now.getHours() * 60 + now.getMinutes() - 10)
  const slots = slotsAround(current)
  // On a weekend, today becomes a sixth day; on a weekday the set drops the repeat, which keeps
  // lesson ids unique.
  const days = [...new Set([1, 2, 3, 4, 5, today])]
  const schedule = days.flatMap((weekday) =>
    slots.map((start, index) => {
      // Adding the weekday shifts the classes from day to day: the first lesson on Monday takes
      // index 1, on Tuesday index 2.
      const group = classes[(index + weekday) % classes.length] ?? fifthGrade
      return lesson(weekday, index + 1, start, group)
    }),
  )

  const created_at = now.toISOString()
  const otherDay = today === 1 ? 2 : 1
  // The last lesson of today is cancelled unless it is the current one. At 23:50 the current one
  // is last, so the one before it is taken.
  const cancelled = schedule
    .filter((row) => row.weekday === today && row.startTime !== clockText(current))
    .at(-1)
  const movedIn = schedule.filter((row) => row.weekday === otherDay).at(-1)
  // The moved lesson starts as the day's last one ends. Below, its times are capped at 1438 and
  // 1439, so it stays within today and still ends after it starts.
  const evening = (slots.at(-1) ?? 0) + lessonMinutes
  return {
    schedule,
    scheduleOverrides: [
      ...(cancelled
        ? [{ type: 'cancel' as const, date: localDate(now), lesson_id: cancelled.id, created_at }]
        : []),
      ...(movedIn
        ? [
            {
              type: 'move' as const,
              date: localDate(now, otherDay - today),
              lesson_id: movedIn.id,
              to_date: localDate(now),
              to_period: slots.length + 1,
              to_start: clockText(Math.min(evening, 1438)),
              to_end: clockText(Math.min(evening + lessonMinutes, 1439)),
              to_venue: '体育馆',
              created_at,
            },
          ]
        : []),
    ],
  }
}

/** Starting minutes of a day's lessons, two before and two after the one given. */
function slotsAround(current: number): number[] {
  const step = lessonMinutes + breakMinutes
  return [-2, -1, 0, 1, 2]
    .map((place) => current + place * step)
    .filter((start) => start >= 0 && start < 1439)
}

function lesson(weekday: number, period: number, start: number, group: SchoolClass): Lesson {
  return {
    id: `lesson-${weekday}-${period}`,
    weekday,
    period,
    startTime: clockText(start),
    endTime: clockText(Math.min(start + lessonMinutes, 1439)),
    classId: group.id,
    className: group.name,
    room: period % 2 ? '田径场' : '篮球场',
    subject: '体育与健康',
  }
}
