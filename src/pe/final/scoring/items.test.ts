/*
 * Follows a result from typed text to a score: `parseRaw` and `formatRaw` handle the number,
 * `lookupLadder` picks the step, and `convertScore` joins reading and lookup. Later tests check
 * which items `validateItems` refuses and what `itemsFingerprint` makes of an untidy table.
 * `rungs` turns short text into [threshold, score] pairs, while `item` and `graded` build items
 * for each case to alter.
 */
import { expect, test } from 'vitest'
import { lookupLadder } from './conversion-table.ts'
import { convertScore } from './convert-score.ts'
import { itemsFingerprint, normalizeItem } from './item.ts'
import { formatRaw, parseRaw } from './raw-result.ts'
import { validateItems } from './validate-items.ts'

const REFUSED = null

// The reading depends on which pattern matches first. After a colon 5 is five seconds, so 3:5 is 3
// × 60 + 5 = 185; after a point it is padded to 50, so 3.5 is 230. The word in 3.5秒 keeps it out
// of the minute reading.
test.each<[unit: string, cases: Record<string, number | null>]>([
  ['minsec', { '3分38秒': 218, '3：38': 218, '3′38″': 218, '3:5': 185, '1:08.21': 68.21, '3:60': REFUSED }],
  ['minsec', { '3.38': 218, '3.5': 230, '4.': 240, '4': 240, '10': 10, '75.3': 75.3, '60.': 60 }],
  ['minsec', { '3.5秒': 3.5, '3.6': REFUSED, '3.385': REFUSED, '-1': REFUSED, '3分': REFUSED }],
  ['s', { '3.5': 3.5, '1:05.3': 65.3, '-1秒': REFUSED, '8.6次': REFUSED }],
  ['cm', { '2.3米': 230, '-3.5 厘米': -3.5, '3:38': REFUSED }],
  ['m', { '210厘米': 2.1, '1.1厘米': 0.011 }],
  ['count', { '120个': 120, '120毫升': REFUSED }],
  ['', { '85分': 85, ' ': REFUSED, '.5': REFUSED, '1,5': REFUSED, '+5': REFUSED, '８５': REFUSED }],
])('under "%s" results are read as they were meant: %j', (unit, cases) => {
  expect(Object.fromEntries(Object.keys(cases).map((text) => [text, parseRaw(text, unit)]))).toEqual(cases)
})

test('a written time reads back as the same time', () => {
  // 119.9999999 leaves a rest that rounds to 60 and must carry into the minutes. 45.5 and 5 need
  // the zero minute, because bare they would read back as minutes; a bare 59 already reads as
  // seconds.
  const times = [218, 185, 65.5, 119.9999999, 59, 45.5, 5]
  const written = [`3'38"`, `3'05"`, `1'05.5"`, `2'00"`, '59', `0'45.5"`, `0'05"`]
  expect(times.map((time) => formatRaw(time, 'minsec'))).toEqual(written)
  expect([formatRaw(218, 's'), formatRaw('优', ''), formatRaw(null, 'minsec')]).toEqual(['218', '优', ''])
  // Strict equality from 0 to 129.99 also catches binary noise that a few picked times could miss.
  const hundredths = Array.from({ length: 13_000 }, (_, count) => count / 100)
  expect(hundredths.filter((time) => parseRaw(formatRaw(time, 'minsec'), 'minsec') !== time)).toEqual([])
})

const rungs = (text: string) =>
  text.split(' ').map((rung): [number, number] => [Number(rung.split('=')[0]), Number(rung.split('=')[1])])

// 130 has reached both rungs at 120, and the higher score of 85 wins. Missing every rung scores 0,
// while an empty ladder gives null.
test('a result takes the step that it has reached, in whatever order the ladder stands', () => {
  const scores = (ladder: string, lowerBetter: boolean, results: number[]) =>
    results.map((raw) => lookupLadder(rungs(ladder), raw, lowerBetter)?.score)
  expect(scores('140=100 100=60 120=80 120=85', false, [130, 120, 150, 99])).toEqual([85, 85, 100, 0])
  expect(scores('8.5=90 8=100 9=80 9=85', true, [8.2, 7.5, 9, 9.1])).toEqual([90, 100, 85, 0])
  expect(lookupLadder(rungs('100=60'), 99, false)).toEqual({ score: 0, threshold: null })
  expect(lookupLadder([], 99, false)).toBeNull()
})

const sprint = { name: '50米', unit: 's', table: { 男: rungs('8=100 9=80') } }
const skill = { name: '运球', criterion: 'graded', table: { '': [['优秀', '100']] } }

// 8.5 seconds misses the rung at 8 but reaches the one at 9, hence 80. A table under the empty key
// needs no gender.
test.each<[item: object, gender: unknown, raw: unknown, outcome: number | string]>([
  [sprint, '男', '8.5', 80],
  [sprint, '男', 12, 0],
  [sprint, '女', 8, '该性别无对照'],
  [sprint, 1, 8, '缺性别'],
  [sprint, '男', '', '无原始成绩'],
  [sprint, '男', '快', '原始成绩无法解析'],
  [{ unit: 's' }, '男', 8, '无对照表'],
  [skill, '女', '优等', 100],
  [skill, '', 'A', '等第不在对照表（A）'],
])('conversion %#', (item, gender, raw, outcome) => {
  const converted = convertScore(item, gender, raw)
  expect(converted.ok ? converted.score : converted.issue).toBe(outcome)
})

const item = (more: object) => ({ name: '跳绳', maxScore: 100, weight: 100, ...more })
const graded = (...ladder: unknown[]) => item({ criterion: 'graded', table: { '': ladder } })

// Monotonic depends on the unit: more must not score less for a plain number, and slower must not
// score more under seconds.
test.each<[code: string, items: unknown[]]>([
  ['empty-items', []],
  ['invalid-item', [item({ maxScore: 0 })]],
  ['invalid-item', [item({ weight: '' })]],
  ['duplicate-item', [item({}), item({ name: ' 跳绳 ' })]],
  ['invalid-table', [item({ table: { M: rungs('1=1') } })]],
  ['invalid-table', [item({ table: { 男: [['多', 60]] } })]],
  ['invalid-table', [item({ table: { 男: rungs('100=101') } })]],
  ['conflict-grade', [graded(['优', 100], ['优秀', 80])]],
  ['conflict-table', [item({ table: { 男: rungs('100=80 100=85') } })]],
  ['non-monotonic-table', [item({ table: { 男: rungs('100=80 120=60') } })]],
  ['non-monotonic-table', [item({ unit: 's', table: { 男: rungs('8=60 9=80') } })]],
  ['weight-total', [item({ weight: 50 }), item({ name: '50米', weight: 49.98 })]],
])('%s (%#)', (code, items) => {
  expect(() => validateItems(items)).toThrow(code)
})

test('what may be allowed to be incomplete', () => {
  // 99.995 passes as a full weight, while the 99.98 above is refused.
  expect(validateItems([item({ weight: 50 }), item({ name: '50米', weight: 49.995 })])).toHaveLength(2)
  expect(validateItems([graded(['优', 100], ['优秀', 100])])[0]?.table).toEqual({ '': [['优', 100]] })
  const allowed = { allowPartialWeights: true, allowPendingRaw: true }
  expect(validateItems([{ name: '跳绳', criterion: 'measure', maxScore: null }], allowed)).toHaveLength(1)
  expect(() => validateItems([{ name: '跳绳', criterion: 'measure' }], allowed)).toThrow('invalid-item')
  expect(() => validateItems([item({ weight: -1 })], allowed)).toThrow('invalid-item')
})

test('the fingerprint does not depend on how a table was written down', () => {
  // This table replaces the one spread from `sprint`. Text numbers become numbers, the stray 'x'
  // is dropped, and rungs and genders come out in a fixed order.
  const untidy = {
    ...sprint,
    maxScore: ' 10 ',
    table: { 女: [['9', 60], [8, 100], 'x'], 男: rungs('7=100') },
  }
  expect(itemsFingerprint([untidy])).toBe(
    '[{"n":"50米","u":"s","m":10,"w":null,"t":{"男":[[7,100]],"女":[[8,100],[9,60]]}}]',
  )
  expect(normalizeItem({ unit: '秒' })).toMatchObject({ unit: '', criterion: 'measure', table: null })
})
