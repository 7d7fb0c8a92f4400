/*
 * Works out what a day's lessons are from one small weekly timetable and dated changes to it, then
 * checks what is built on them: exceptions, week columns, the lesson that is on, its prompt and a
 * unit's progress. Dates and times are handed in as text, so no test depends on the real clock.
 * `day` applies the overrides to the shared timetable, and `ids` reduces the result to its order.
 */
import { expect, test } from 'vitest'
import {
  type EffectiveLesson,
  effectiveLessons,
  exceptionsOf,
  type Timetable,
  type TimetableOverride,
  weekColumns,
} from './days.ts'
import { currentOf, duePrompt, lessonPromptKey, nextOf } from './now.ts'
import { minutes } from './times.ts'
import { unitForClass } from './units.ts'

const MONDAY = '2026-09-07'
const WEDNESDAY = '2026-09-09'
/**
 * Out of order on purpose, with weekdays as text and as numbers. Lessons 4 and 5 have no time, and
 * 4 has no period either.
 */
const schedule = [
  { id: 1, weekday: '1', period: 4, startTime: '10:50', endTime: '11:30', className: '初一(1)班' },
  { id: 2, weekday: 1, period: 1, startTime: '8:00', endTime: '8:40', className: '初一(2)班', room: '操场' },
  { id: 3, weekday: 1, period: 2, startTime: '9:05', endTime: '09:45', className: '初一(3)班' },
  { id: 4, weekday: 1, className: '初一(4)班' },
  { id: 5, weekday: 1, period: 7, className: '初一(5)班' },
  { id: 6, weekday: 3, startTime: '8:00', endTime: '8:40', className: '初二(1)班' },
]
const day = (date: string, ...overrides: TimetableOverride[]) =>
  effectiveLessons({ schedule, overrides }, date)
const ids = (lessons: EffectiveLesson[]) => lessons.map(({ id }) => id)

test('a day holds its lessons by the clock, those without a time last', () => {
  // Starts at 480, 545 and 650 minutes give 2, 3, 1. Among those without a time, period 7 comes
  // before a missing one, which counts as 99.
  expect(ids(day(MONDAY))).toEqual([2, 3, 1, 5, 4])
})

test('moved and cancelled lessons stand where they really take place', () => {
  // Only the start is changed, so the end and the room must come from the timetable. The id is
  // text here and a number there.
  const toWednesday = { type: 'move', lesson_id: '2', date: MONDAY, to_date: WEDNESDAY, to_start: '7:30' }
  expect(ids(day(MONDAY, toWednesday))).toEqual([3, 1, 5, 4])
  expect(day(WEDNESDAY, toWednesday)).toMatchObject([
    { id: 2, startTime: '7:30', endTime: '8:40', room: '操场', moved_in: true, moved_from: MONDAY },
    { id: 6 },
  ])
  // One Monday later: an override holds for its own date and leaves other weeks alone.
  expect(ids(day('2026-09-14', toWednesday))).toContain(2)

  // In the first row the cancellation on the day of arrival wins over the move. In the last,
  // lesson 2 leaves its regular place and returns at 840 minutes, behind lesson 1 at 650.
  const cases: [string, TimetableOverride[], number[]][] = [
    [WEDNESDAY, [toWednesday, { type: 'cancel', lesson_id: 2, date: WEDNESDAY }], [6]],
    [WEDNESDAY, [{ ...toWednesday, lesson_id: 99 }], [6]],
    [MONDAY, [{ type: 'cancel', lesson_id: 3, date: MONDAY }], [2, 1, 5, 4]],
    [MONDAY, [{ ...toWednesday, to_date: MONDAY, to_start: '14:00' }], [3, 1, 2, 5, 4]],
  ]
  for (const [date, overrides, expected] of cases) expect(ids(day(date, ...overrides))).toEqual(expected)
})

test('says which regular lessons do not take place as planned', () => {
  // The last two yield nothing: a move within the same day is no exception, and lesson 6 belongs
  // to Wednesday.
  const overrides = [
    { type: 'cancel', lesson_id: 1, date: MONDAY, created_at: '2026-09-06T18:00:00Z' },
    { type: 'move', lesson_id: 2, date: MONDAY, to_date: WEDNESDAY },
    { type: 'move', lesson_id: 3, date: MONDAY, to_date: MONDAY, to_start: '14:00' },
    { type: 'cancel', lesson_id: 6, date: MONDAY },
  ]
  expect(exceptionsOf({ schedule, overrides }, MONDAY)).toEqual([
    { lesson: schedule[0], type: 'cancel', toDate: '', updatedAt: '2026-09-06T18:00:00Z' },
    { lesson: schedule[1], type: 'move', toDate: WEDNESDAY, updatedAt: '' },
  ])
})

test('the week runs to Friday, or to the last day with lessons', () => {
  expect(weekColumns(schedule).map(({ label }) => label)).toEqual(['周一', '周二', '周三', '周四', '周五'])
  const sunday = weekColumns([{ id: 1, weekday: '7' }])
  expect(sunday.map(({ lessons }) => lessons.length)).toEqual([0, 0, 0, 0, 0, 0, 1])
})

test('finds the lesson that is on, and the next one', () => {
  const lessons = day(MONDAY)
  const at = (now: string) => [nextOf(lessons, now)?.id, currentOf(lessons, now)?.id]
  // At 8:40 lesson 2 is over for `currentOf`, which leaves out the end minute, but `nextOf` still
  // counts it. At 11:31 the last timed lesson has ended at 11:30, so the first one without an end
  // time follows.
  expect(['7:59', '08:00', '8:40', '9:50', '11:31', 'soon'].map(at)).toEqual([
    [2, undefined],
    [2, 2],
    [2, undefined],
    [1, undefined],
    [5, undefined],
    [undefined, undefined],
  ])
  // `minutes` reads "8:0" as 480, but a lesson needs exact times at both ends to be on or to have
  // a key.
  for (const times of [
    { startTime: '8:0', endTime: '8:40' },
    { startTime: '8:00', endTime: '24:00' },
  ]) {
    expect(minutes(times.startTime)).toBe(480)
    expect(currentOf([{ id: 1, ...times }], '8:10')).toBeUndefined()
    expect(lessonPromptKey(MONDAY, { id: 1, ...times })).toBeUndefined()
  }
})

test('a lesson is prompted once, and again when it changes', () => {
  const due = (timetable: Timetable, prompted: string[]) =>
    duePrompt(timetable, MONDAY, '8:10', new Set(prompted))?.key
  const key = due({ schedule, overrides: [] }, []) ?? ''
  // Times stand as minutes, 480 to 520, and the unknown class id and subject as empty texts.
  expect(key).toBe('["2026-09-07","2",480,520,"","初一(2)班","","操场"]')
  expect(due({ schedule, overrides: [] }, [key])).toBeUndefined()
  // A new room changes the key, so the old one no longer holds the prompt back.
  const elsewhere = schedule.map((entry) => ({ ...entry, room: '体育馆' }))
  expect(due({ schedule: elsewhere, overrides: [] }, [key])).toContain('体育馆')
})

test('the unit plan leads to the lesson after the confirmed ones', () => {
  const lessons = Array.from({ length: 18 }, (_, index) => ({ no: index + 1 }))
  const unit = (changes: object, copies = 1) => {
    const row = { rosterClassId: 7, peClassId: 'p7', doneLessons: 3, totalLessons: 18, lessons, ...changes }
    const state = unitForClass({ classProgress: Array(copies).fill(row) }, '7', 'p7')
    return state && [state.next?.no, state.completed]
  }
  expect(unit({})).toEqual([4, false])
  expect(unit({ doneLessons: 18 })).toEqual([undefined, true])
  expect(unit({ totalLessons: null })).toEqual([4, false])
  // Number 4 occurs twice, once as text, so no next lesson is named, yet the unit is not
  // completed.
  expect(unit({ lessons: [{ no: 4 }, { no: '4' }] })).toEqual([undefined, false])
  // Two rows that fit the same class give no answer at all, rather than the first of them.
  expect(unit({}, 2)).toBeUndefined()
  expect(unit({ peClassId: 'p8' })).toBeUndefined()
})
