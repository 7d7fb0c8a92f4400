/*
 * Checks the timetable on a Monday morning, a Saturday just after midnight and a Sunday just
 * before it, where the day's edges cut lessons off.
 */
import { expect, test } from 'vitest'
import { localDate, weekdayOf } from './calendar.ts'
import { makeTimetable } from './timetable.ts'

test.each(['2026-03-02T08:20', '2026-03-07T00:03', '2026-03-08T23:50'])(
  'a lesson is going on at %s, beside a cancelled and a moved one',
  (time) => {
    const now = new Date(time)
    // The text from position 11 is the zero-padded time, such as 08:20, so comparing strings
    // compares times.
    const clock = time.slice(11)
    const { schedule, scheduleOverrides } = makeTimetable(now)
    const going = schedule.filter(
      (lesson) => lesson.weekday === weekdayOf(now) && lesson.startTime <= clock && clock < lesson.endTime,
    )
    expect(going).toHaveLength(1)
    const [cancelled, moved] = scheduleOverrides
    expect(cancelled).toMatchObject({ type: 'cancel', date: localDate(now) })
    expect(cancelled?.lesson_id).not.toBe(going[0]?.id)
    expect(moved).toMatchObject({ type: 'move', to_date: localDate(now) })
  },
)
