/*
 * Checks the desk's functions on plain data, without drawing a view: formats, ledger filter and
 * export, typed scores, growth rows, trend points and old drafts. Several tests share the time,
 * the members and the records set up at the top, so a change there shifts the expected values
 * further down.
 */
import { expect, test } from 'vitest'
import { DAY_MS } from '../../kit/time/cloud-days.ts'
import { readInputs } from './entry/inputs.ts'
import { scoreWithUnit, shortRecordDate } from './formats.ts'
import { averageImprovement, growthRowsOf } from './growth/rows.ts'
import { trendLineOf } from './growth/trend-line.ts'
import { ledgerCsv } from './ledger/csv.ts'
import { FIRST_FILTER, filteredLedger } from './ledger/filter.ts'
import { countOldDrafts } from './sync/old-drafts.ts'
import { latestScores, memberMapOf, recordsForTeam, sortedMembers } from './team.ts'

/**
 * This is 04:00 on 1 January 2027 in UTC+8. A date taken in UTC would come out as 12/31 instead of
 * the expected 1/1.
 */
const NOW = Date.parse('2026-12-31T20:00:00Z')

const members = memberMapOf({
  members: [
    { athleteId: 'a', name: '=1+1,"甲"', className: '五年级' },
    { athleteId: 'b', name: '李娜', className: '七年级' },
    { athleteId: 'gone', name: '王磊', status: 'archived' },
  ],
})
/**
 * Records 2 and 3 have the same time; 3 is expected first, and its 13.9 as the latest score.
 * Record 1 is 91 days old, so the first filter drops it and `days: '0'` brings it back. Record 4
 * belongs to the archived member and must not turn up.
 */
const records = recordsForTeam(
  [
    { id: 1, athleteId: 'a', event: '', score: -2, date: NOW - 91 * DAY_MS },
    { id: 2, athleteId: 'b', event: '100m', score: 14.2, date: NOW },
    { id: 3, athleteId: 'b', event: '100m', score: 13.9, date: NOW },
    { id: 4, athleteId: 'gone', event: '100m', score: 12, date: NOW },
  ],
  [...members.keys()],
)

// 119.999 must carry over into full minutes and not read as 1 minute 60.00. The key `unknown` has
// no unit, so only the number is left.
test.each([
  [119.999, '800m', '2分00.00秒'],
  [12.3, 'softball', '12.30米'],
  [250.5, 'bb_rim_touch', '251厘米'],
  [8, 'fb_gk_rating', '8.0分'],
  [7.125, 'unknown', '7.13'],
  [null, '100m', '—'],
])('writes %s in %s', (score, key, text) => {
  expect(scoreWithUnit(score, key)).toBe(text)
})

test('lists the present members’ results, newest first, through each filter', () => {
  const ids = (filter: object) =>
    filteredLedger(records, members, { ...FIRST_FILTER, ...filter }, NOW).map(({ id }) => id)
  expect([ids({}), ids({ days: '0' })]).toEqual([
    [3, 2],
    [3, 2, 1],
  ])
  // The two search words must hit together: the item's name and the 14 of 14.2. Record 3, with
  // 13.9, falls out.
  expect([ids({ search: ' 100米 14' }), ids({ days: '0', className: '五年级' })]).toEqual([[2], [1]])
  expect([latestScores(records, '100m').get('b'), shortRecordDate(NOW)]).toEqual([13.9, '1/1'])
})

test('exports texts that no spreadsheet runs, and leaves numbers bare', () => {
  // The name begins with `=`, so an apostrophe goes in front and its quotes are doubled. The score
  // -2 also begins with a sign, but is a number and stays bare.
  expect(ledgerCsv(records.slice(1), members).split('\r\n')).toEqual([
    '日期,队员,班级,项目,成绩,单位,记录ID',
    '2027-01-01,李娜,七年级,100米,14.2,秒,2',
    `2026-10-02,"'=1+1,""甲""",五年级,未分项,-2,,1`,
  ])
})

test('takes typed scores in the roster’s order, and names the first that is no number', () => {
  const team = { roster: sortedMembers(members), subEvents: [{ key: '100m' }] }
  const read = (a: string, b: string) => readInputs(team, '100m', new Map(Object.entries({ a, b })))
  expect(read(' 1.5e1', '13.')).toEqual({
    scores: [
      { athleteId: 'b', score: 13 },
      { athleteId: 'a', score: 15 },
    ],
  })
  expect(read(' ', '')).toEqual({ error: '还没有填写任何成绩' })
  // `Number` turns `0x10` into 16 and `1e999` into Infinity, so a check for NaN alone would let
  // both through.
  for (const text of ['12,5', '0x10', '1e999'])
    expect(read('1', text)).toEqual({ error: '李娜 的成绩不是有效数字' })
})

test('ranks an unknown improvement behind a loss, and never counts it as a number', () => {
  const entry = (athleteId: string, improvementPct: number | null, scores: number[]) => ({
    athleteId,
    name: '',
    event: '100m',
    improvementPct,
    points: scores.map((score, date) => ({ date, score })),
  })
  const series = [
    entry('a', null, [9]),
    entry('b', -50, [10, 15]),
    entry('c', 9, []),
    entry('stranger', 5, [1]),
  ]
  // `c` has no points and `stranger` is not among the ids, so neither gets a row. The average is
  // -50 from `b` alone; with the null of `a` taken as 0 it would be -25.
  const rows = growthRowsOf(series, ['a', 'b', 'c'], members)
  expect([rows.map(({ athleteId }) => athleteId), averageImprovement(rows)]).toEqual([['b', 'a'], -50])
  // Two points span the width from 36 to 724, the higher score nearer the top. A single point sits
  // in the middle, at 380.
  expect(rows.map(({ points }) => trendLineOf(points).dots.map(({ x, y }) => `${x} ${y}`))).toEqual([
    ['36 222', '724 28'],
    ['380 222'],
  ])
})

test('counts only the local team drafts of earlier pages', () => {
  const stored = new Map([
    ['pe-m-form-draft:team:1', '{}'],
    ['pe-m-form-draft:team:2', '[]'],
    ['pe-m-form-draft:team:cloud:3', '{}'],
  ])
  // The `cloud:` key is left out. `[]` is no readable draft, yet it is still part of the count of
  // 2.
  const local = { keys: () => [...stored.keys()], get: (key: string) => stored.get(key) ?? null }
  expect(countOldDrafts(local)).toEqual({ count: 2, unreadable: 1 })
})
