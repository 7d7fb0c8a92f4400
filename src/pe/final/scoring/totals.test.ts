/*
 * Checks totals from start to finish: `analyze` under each scheme, the report that `buildSnapshot`
 * makes of it, the rules for level lines, and `rejudge`. Most tests share one set of items and
 * students, so a changed mark there shifts expected figures in several of them. The expected
 * values can be worked out by hand from those marks.
 */
import { expect, test } from 'vitest'
import { buildSnapshot } from '../report/snapshot.ts'
import { analyze } from './analysis.ts'
import { DEFAULT_BANDS, gradeGapText, normBands, validateBands } from './legacy-bands.ts'
import { rejudge } from './rejudge.ts'
import { normalizeScheme, schemeGradeGapText } from './scheme.ts'

/**
 * Full marks add up to 140 and weights to 100, so a mode that mixes up the two gives a visibly
 * wrong total.
 */
const items = [
  { name: '跑', maxScore: 100, weight: 40 },
  { name: '跳', maxScore: 30, weight: 30 },
  { name: '投', maxScore: 10, weight: 30 },
]
const best = { name: '王浩宇', className: '五2班', scores: { 跑: '85', 跳: 27, 投: 9.5 } }
const students = [
  best,
  { name: '李梓涵', className: '五2班', scores: { 跑: 50, 跳: 15, 投: 5 } },
  { name: '张子轩', className: '五1班', scores: { 跑: 120, 跳: 30, 投: '' } },
  null,
]
const above = (value: number) => ({ value, op: 'gt' })

// The same marks give 34 + 27 + 28.5 = 89.5 by weight, 121.5 as a plain sum, half of 89.5 when the
// full total is 50, and 9 as an average out of 10. The stored 7 is ignored in sum mode. 121.5 is
// not above 121.5, so it falls to the good line.
test.each<[scheme: object | null, total: number, level: string, first: string]>([
  [null, 89.5, '优秀', '85 ÷ 100 × 40'],
  [{ mode: 'sum', maxTotal: 7, bands: { excellent: above(121.5), good: 121.5 } }, 121.5, '良好', '85'],
  [{ mode: 'percent', maxTotal: 50, bands: { pass: 45 } }, 44.75, '未达已设等级', '85 ÷ 100 × 40 × 50 ÷ 100'],
  [{ mode: 'average', maxTotal: '10', bands: {} }, 9, '待设置等级', '85 ÷ 100 × 10 ÷ 3'],
])('the total under %j', (scheme, total, level, expression) => {
  const [result] = analyze(items, [best], null, scheme).students
  expect(result).toMatchObject({ total, level, scoring_trace: [{ expression }, {}, {}] })
})

test('a missing or impossible score leaves a total pending and counts in no average', () => {
  // Only the excellent line is given, so 89.5 falls to the default good line. The average is (89.5
  // + 50) ÷ 2 = 69.75, shown as 69.8. The 120 is invalid and leaves (85 + 50) ÷ 2 = 67.5 for its
  // item, yet the same student's 30 still counts in the next: (90 + 50 + 100) ÷ 3 = 80.
  const { students: results, summary, itemStats, classStats } = analyze(items, students, { excellent: 90 })
  expect(results.map(({ level }) => level)).toEqual(['良好', '待提升', '待补录', '待补录'])
  expect(results[2]).toMatchObject({ total: null, missing: ['跑（超出范围）', '投'] })
  expect(summary).toMatchObject({ valid: 2, pending: 2, average: 69.8, excellentRate: 0, passRate: 0.5 })
  expect(summary).toMatchObject({ invalidValues: 1, counts: { 良好: 1, 待提升: 1, 及格: 0 } })
  expect(itemStats).toMatchObject([
    { n: 2, invalid: 1, averageRate: 67.5 },
    { n: 3, averageRate: 80 },
    { n: 2 },
  ])
  expect(classStats).toMatchObject([
    { className: '五1班', valid: 0, pending: 1, average: null },
    { className: '五2班', valid: 2, averageRate: 69.8 },
    { className: '未分班', pending: 1 },
  ])
})

test('without all weights nobody has a total, and the report says so', () => {
  // The student has every score; the one missing weight is what holds back the total.
  const analysis = analyze([...items.slice(0, 2), { name: '投', maxScore: 10 }], [best])
  expect(analysis.students[0]).toMatchObject({ total: null, level: '待配置权重' })
  expect(analysis.summary).toMatchObject({ configurationPending: true, excellentRate: null, passRate: null })
  const report = buildSnapshot(analysis)
  expect(report.warnings).toHaveLength(2)
  expect(report.kpis.map(({ value }) => value)).toEqual(['1 人', '0 人', '暂无', '暂无', '暂无', '1 人'])
  expect(report.sections.at(-1)).toMatchObject({ rows: [['跑', '直录', '100 分', '40%'], {}, { 3: '暂无' }] })
})

test('a report shows only the levels that have a line', () => {
  // The two complete students total 121.5 and 70, so a pass line at 84 splits them and the rate is
  // 50%.
  const under = (bands: object) => buildSnapshot(analyze(items, students, null, { mode: 'sum', bands }))
  const report = under({ pass: 84 })
  expect(report.sections[0]).toMatchObject({
    items: [{ label: '及格', value: '1 人' }, { label: '未达已设等级' }, { label: '待补录', tone: 'warn' }],
  })
  expect(report.kpis.slice(3, 5)).toMatchObject([{ value: '暂无' }, { value: '50%', tone: 'warn' }])
  expect(report.warnings.at(-1)).toContain('只统计已设置')
  expect(under({}).sections.map(({ id }) => id)).toEqual(['classes', 'items', 'standards'])
})

// A bare 60 would mean "at or above", but an object must name its `op`. Above 140 is out of reach
// because full marks are 140. At a shared 90, "above" is harder and so cannot belong to the lower
// line.
test.each<[code: string, scheme: object]>([
  ['invalid-scheme', { mode: 'legacy' }],
  ['invalid-max-total', { mode: 'percent', maxTotal: 0 }],
  ['invalid-bands', { mode: 'sum', bands: { top: 100 } }],
  ['invalid-bands', { mode: 'sum', bands: { pass: { value: 60 } } }],
  ['invalid-bands', { mode: 'sum', bands: { excellent: above(140) } }],
  ['invalid-bands', { mode: 'sum', bands: { excellent: 90, pass: above(90) } }],
])('%s: %j', (code, scheme) => {
  expect(() => normalizeScheme(items, scheme)).toThrow(code)
})

test('typed lines are checked as typed, and count only when they fall', () => {
  // The blank good line is skipped here, but `normBands` fills it with 75. That is above 70, so
  // all three defaults return.
  expect(validateBands({ excellent: 70, good: '' })).toEqual({ ok: true })
  expect(normBands({ excellent: 70 })).toEqual(DEFAULT_BANDS)
  expect(validateBands({ excellent: 80, pass: 80 })).toEqual({ ok: false, reason: '优秀线须大于及格线' })
  expect(validateBands({ good: 101 })).toEqual({ ok: false, reason: '「良好」线 101 超出 0～100' })
})

test('the way to the next level', () => {
  expect([84.95, 85, 60, ''].map((score) => gradeGapText(score, DEFAULT_BANDS))).toEqual([
    '距「优秀」还差 0.1 分',
    '已达最高等第',
    '距「良好」还差 15 分',
    '—',
  ])
  // Equal lines do not fall, and this function puts in no defaults, hence the dash.
  expect(gradeGapText(70, { excellent: 85, good: 85, pass: 60 })).toBe('—')
  const scheme = normalizeScheme(items, { mode: 'sum', bands: { excellent: above(90), pass: 60 } })
  // With no good line set, 80 looks straight to excellent. At exactly 90 the gap would read as 0,
  // so the text says the line must be passed.
  expect([55, 80, 90, 91].map((score) => schemeGradeGapText(score, scheme))).toEqual([
    '距「及格」达到 60 分还差 5 分',
    '距「优秀」超过 90 分还差 10 分',
    '须超过 90 分才达「优秀」',
    '已达最高已设等级',
  ])
})

test('judging again replaces, empties or leaves each score, and never touches its input', () => {
  // Every plain object inherits a `constructor`, so the last item shows that only a student's own
  // entries are read as raw results.
  const standards = [
    { name: '800米', unit: 'minsec', maxScore: 100, table: { 女: [[220, 90]] } },
    { name: '笔记', maxScore: 20 },
    { name: 'constructor', maxScore: 5 },
  ]
  const girl = (name: string, raws: object, more = {}) => ({
    name,
    gender: '女',
    raws,
    scores: { '800米': '90' },
    ...more,
  })
  // 3:38 is 218 seconds and reaches the 220 rung for 90. A bare 5 is five minutes, 300 seconds,
  // and scores 0. 3:99 has too many seconds, and 21 exceeds the full 20.
  const given = [
    girl('同', { '800米': '3:38', 笔记: '18分' }),
    girl('慢', { '800米': '5' }),
    girl('错', { '800米': '3:99', 笔记: '21' }),
    girl('定', { '800米': '5' }, { scoreSource: { '800米': 'direct' } }),
  ]
  // A deep copy, so that a write inside `raws` or `scores` would show up in the last comparison.
  const before = structuredClone(given)
  const { next, changes, unresolved, converted, locked } = rejudge(standards, given)
  expect(next.map(({ scores }) => scores)).toEqual([
    { '800米': '90', 笔记: 18 },
    { '800米': 0 },
    { '800米': '', 笔记: '' },
    { '800米': '90' },
  ])
  expect(changes).toMatchObject([
    { name: '同', item: '笔记', from: '（空）', to: 18 },
    { name: '慢', from: '90', to: 0 },
  ])
  expect(unresolved.map(({ issue }) => issue)).toEqual(['原始成绩无法解析（3:99）', '分数超出范围或无法解析'])
  // Two results of the first student and one of the second were converted, including the 90 that
  // did not change.
  expect({ converted, locked }).toEqual({ converted: 3, locked: 1 })
  expect(given).toEqual(before)
})
