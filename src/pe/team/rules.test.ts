/*
 * Pins the rules for reading and showing values, personal bests, board ranks, training days and
 * class keys through worked cases. The functions run on plain data, without a store or a clock, so
 * each expected value follows from its case alone. The tests of results share one builder, `run`,
 * and override its defaults where a case needs it.
 */
import { expect, test } from 'vitest'
import { growthCurve, pbBoard } from './boards.ts'
import { classKeyOf } from './leave-link/class-key.ts'
import { bestOf, recomputePB } from './personal-bests.ts'
import { teamToday } from './today.ts'
import { fmtVal, normalizeInput } from './values.ts'

// Every text of a row must give the same stored value: 3分30秒 is 3 × 60000 + 30000 = 210000 ms, and
// 1.85 and 185 both mean 185 cm. `constructor` is a name that objects inherit, and it must not
// pass for an event.
test.each([
  ['100m', ['3分30秒', '3:30', '3：30', ' 210 '], 210_000],
  ['100m', ['1′23.5″', '1′23″5'], 83_500],
  ['100m', ['0', '0:00', '.5', '3分05秒1', 'abc'], null],
  ['hj', ['1.85', '1.85 米', '185CM', '185厘米', '185'], 185],
  ['sp', ['8.5', '8.5m'], 8.5],
  ['sp', ['850cm', '-1', ''], null],
  ['constructor', ['1'], null],
])('%s reads %j as %s', (event, texts, value) => {
  expect(texts.map((text) => normalizeInput(event, text))).toEqual(texts.map(() => value))
})

// 599990 ms must carry over into ten full minutes and not show as 9 minutes 60.
test.each([
  ['100m', 14_300, '14.3″'],
  ['400m', 65_000, `1'05"`],
  ['1500m', 290_400, `4'50.4"`],
  ['3000m', 599_990, `10'00"`],
  ['slj', 230, '2.30 m'],
  ['50m', 1, '—'],
])('%s shows %s as %s', (event, raw, text) => expect(fmtVal(event, raw)).toBe(text))

const run = (record_id: string, day: number, raw_value: number, more = {}) => ({
  record_id,
  member_id: 'm',
  event: '100m',
  date: `2026-03-0${day}`,
  raw_value,
  ...more,
})

test('only the best of a day can be a personal best, and a time of 0 counts nowhere', () => {
  // On day 1 b beats a; c only equals b's 14200, so it is the best of its day but no personal
  // best; d improves to 14100.
  const results = [
    run('a', 1, 14_500),
    run('b', 1, 14_200, { attempt: 2 }),
    run('c', 3, 14_200),
    run('d', 4, 14_100),
    run('e', 2, 0),
  ]
  const marks = Object.entries(recomputePB(results)).map(([id, mark]) => [id, mark.is_day_best, mark.is_pb])
  expect(marks).toEqual([
    ['a', false, false],
    ['b', true, true],
    ['c', true, false],
    ['d', true, true],
  ])
  expect(growthCurve(results, '100m').summary).toMatchObject({
    n: 4,
    delta: 400,
    pb_count: 2,
    invalid_count: 1,
  })
  expect(bestOf([run('race', 1, 9000, { comp_id: 'c' }), run('later', 2, 9000)], '100m')?.record_id).toBe(
    'race',
  )
})

test('a board shares ranks and leaves out who has left', () => {
  // `gone` has the fastest time and would take rank 1 if it were not left out.
  const times = { a: 12_300, b: 12_000, c: 12_300, d: 12_500, gone: 11_000 }
  const members = Object.keys(times).map((member_id) => ({
    member_id,
    status: member_id === 'gone' ? '退出' : '正式',
  }))
  const results = Object.entries(times).map(([id, ms]) => run(id, 1, ms, { member_id: id }))
  const rows = pbBoard(results, members, '100m').map(
    ({ member, rank, tie }) => `${rank}${member.member_id}${tie ? '=' : ''}`,
  )
  expect(rows).toEqual(['1b', '2a', '2c=', '4d'])
})

test('a day without training names the next one', () => {
  // 7 March 2026 is a Saturday, so the Monday of the pattern is two days off.
  expect(teamToday({ weekly_pattern: [{ dow: '1' }] }, [], '2026-03-07')).toMatchObject({
    dow_cn: '周六',
    sessions: [],
    next_session: { in_days: 2, dow: 1 },
  })
})

test('a class has one key however it is written', () => {
  // Bare digits are split by size: 510 is grade 5, class 10; 13 gives 13 − 10 = grade 3; 50 is
  // grade 5 without a class; 100 fits no range.
  const keys = {
    '初一(3)班': '7-3',
    '7年级3班': '7-3',
    四3班: '4-3',
    '高二（5）班': '11-5',
    十二年级1班: '12-1',
    510: '5-10',
    13: '3',
    50: '5',
    100: '?',
    '2023级1班': '?-1',
    六年级十班: '6',
  }
  expect(Object.keys(keys).map(classKeyOf)).toEqual(Object.values(keys))
})
