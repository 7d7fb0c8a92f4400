/*
 * Checks the catalogue's rules for scores, event items, calendar days and team plans with small
 * worked values. Dates are given as fixed instants, so the results depend neither on the clock nor
 * on the machine's time zone. The school's own items are state shared through `EventUniverse`,
 * which is why they are reset after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { AttendanceSchedule } from './attendance-schedule.ts'
import { EventUniverse } from './event-universe.ts'
import { todaySessionsForTeam } from './team-plans.ts'
import { Utc8Dates } from './utc8-dates.ts'

const { parseScoreInput, formatScore, describeSecondsInput, gradeOf, getSubEvents, eventLabel } =
  EventUniverse

afterEach(() => EventUniverse.setEventUniverse())

// Zero is no time but a valid distance. A count of 12.5 rounds to 13; a rating of 8.25 becomes
// 82.5 tenths, rounds to 83 and gives 8.3. Without a type the text is read as a time.
test.each([
  ['0', 'time', null],
  ['0', 'dist', 0],
  ['12.5', 'count', 13],
  ['8.25', 'rating', 8.3],
  [' 7 ', undefined, 7],
  ['7秒', 'time', null],
  ['-1', 'dist', null],
  [' ', 'dist', null],
] as const)('reads "%s" as a %s', (text, inputType, score) => {
  expect(parseScoreInput(text, inputType)).toBe(score)
})

test('writes times so that the seconds of a minute never come to 60', () => {
  expect([-3, 9.8, 59.999, 61.2, 119.999].map((time) => formatScore(time, '秒'))).toEqual([
    '0.00秒',
    '9.80秒',
    '60.00秒',
    '1分01.20秒',
    '2分00.00秒',
  ])
  // Rounding to one decimal comes before the split: 119.96 becomes 120, hence 2 minutes and 0
  // seconds rather than 1 minute and 60.
  expect(['12.5', '65.5', '119.96', 'x'].map(describeSecondsInput)).toEqual([
    '12.5秒',
    '1分5.5秒',
    '2分0秒',
    null,
  ])
})

test('grades in the direction of the item', () => {
  const lines = { '100m': { excellent: 13, pass: 15 }, long_jump: { excellent: 5, pass: 4 } }
  // For a time lower is better and a line met exactly is reached: 13 is excellent, 15 passes, 15.5
  // fails.
  expect([13, 15, 15.5].map((time) => gradeOf('100m', time, lines))).toEqual(['excellent', 'pass', 'fail'])
  expect([gradeOf('long_jump', 3.9, lines), gradeOf('200m', 20, lines)]).toEqual(['fail', null])
})

test("puts the school's own track items behind those of every track event", () => {
  EventUniverse.setEventUniverse([
    { key: 'own', label: '跨栏技评', unit: '分', group: 'track_custom', custom: true },
    { key: 'plain', label: '内置', unit: '秒', group: 'jump' },
  ])
  // The item marked `custom` follows the built-in ones, and its unit gives it the rating input.
  // The one without that mark is left out, though its group is `jump`.
  expect(getSubEvents('jump').slice(2)).toMatchObject([{ key: 'sttj' }, { key: 'own', inputType: 'rating' }])
  // Plain objects inherit a "constructor", so this key shows that lookups find own entries only.
  expect([getSubEvents('tennis').length, getSubEvents('constructor')]).toEqual([2, []])
  expect(['sprint', 'own', 'constructor'].map(eventLabel)).toEqual(['短跑', '跨栏技评', 'constructor'])
})

test('counts days, weekdays and half days in UTC+8', () => {
  const { dateStrUtc8, timeStrUtc8, weekdayUtc8, todayBucketUtc8, dayRangeUtc8 } = Utc8Dates
  const { currentSession, cutoffFor, isSessionActive, DEFAULT_SCHEDULE } = AttendanceSchedule
  // Eight hours later than 16:30 UTC is 00:30 on the next day, Monday 2 March.
  const monday = Date.parse('2026-03-01T16:30:00Z')
  const midnight = todayBucketUtc8(monday)
  expect([dateStrUtc8(monday), timeStrUtc8(monday)]).toEqual(['2026-03-02', '00:30'])
  expect([midnight - 1, midnight].map(weekdayUtc8)).toEqual([7, 1])
  // 30 February rolls over to 2 March, the same Monday. Minus 28,800,000 ms is eight hours before
  // the epoch.
  expect([dayRangeUtc8('2026-02-30').start, dayRangeUtc8('').start]).toEqual([midnight, -28_800_000])
  // 43,200,000 ms are twelve hours: noon itself already belongs to the afternoon.
  expect([43_199_999, 43_200_000].map((ms) => currentSession(midnight + ms))).toEqual([
    'morning',
    'afternoon',
  ])
  // The default afternoon has cutoffs for weekdays 2 and 4 only, so Wednesday falls back to the
  // usual one.
  expect([cutoffFor(DEFAULT_SCHEDULE, 'afternoon', 3), isSessionActive(null, 'morning', 1)]).toEqual([
    '07:30',
    false,
  ])
})

test("finds a team's sessions of the day, by its name only while no other team bears it", () => {
  const plans = [
    { teamId: 'a', sessions: [{ date: 'today', timeStart: '15:30' }, { date: 'tomorrow' }] },
    { teamName: '田径队', sessions: [{ date: 'today', timeStart: '07:10' }] },
    { teamId: 'b', teamName: '田径队', sessions: [{ date: 'today', timeStart: '06:00' }] },
  ]
  const starts = (...ids: string[]) => {
    const teams = ids.map((id) => ({ id, name: '田径队' }))
    return todaySessionsForTeam(plans, 'a', teams, 'today').map(({ session }) => session.timeStart)
  }
  // Alone, team `a` also gets the plan that bears only the name, sorted by start time. Once `b`
  // shares the name, that plan fits either team and is dropped. The plan with the id `b` never
  // counts for `a`.
  expect([starts('a'), starts('a', 'b')]).toEqual([['07:10', '15:30'], ['15:30']])
})
