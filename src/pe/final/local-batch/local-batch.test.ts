/*
 * Follows a phone-only batch from spreadsheet lines through building, calculating and changing.
 * `batchOf` makes a batch from tables of text lines, and the cases vary its settings and scheme.
 * Refusals are checked by a part of their message, so those words are part of what the tests hold
 * fixed.
 */
import { expect, test } from 'vitest'
import { deepFreeze } from '../../../kit/plain-data.ts'
import { AS_SCORES, BATCH, batchOf, SCORES } from '../testing/sample-batch.ts'
import type { LocalScheme } from './batch.ts'
import type { BatchOptions } from './build.ts'
import { calculateLocalBatch } from './calculation.ts'
import { updateLocalCell, updateLocalScheme, updateLocalSettings } from './changes.ts'

const percent: LocalScheme = { mode: 'percent', maxTotal: 100, bands: null }
/**
 * A sum scheme with a single level line: a total equal to `value` already passes.
 */
const passAt = (value: number): LocalScheme => ({
  mode: 'sum',
  maxTotal: null,
  bands: { pass: { value, op: 'gte' } },
})

test('one project over the tables of two classes, and namesakes who have numbers', () => {
  // Number 1 occurs in both tables, which is allowed because they are different classes. The two
  // 张三 of the first table are told apart by their numbers, and the second one's blank value is
  // left out.
  const batch = batchOf([
    ['学号,姓名,50米', '1,张三,8.6', '2,张三,'],
    ['班级,姓名,学号,50米成绩', '五4班,张三,1,9.1'],
  ])
  expect(batch.projects).toMatchObject([{ name: '50米', sourceKind: 'raw', mode: 'pending' }])
  expect(batch.students.map(({ raws }) => raws)).toEqual([{ '50米': '8.6' }, {}, { '50米': '9.1' }])
  // The row id counts through all tables, hence r3, while the source row counts within its own
  // table, with the headers as row 1.
  expect(batch.students[2]).toMatchObject({ localRowId: `${BATCH}-r3`, fileNumber: '1', source: { row: 2 } })
  expect(calculateLocalBatch(batch)).toMatchObject({
    ready: false,
    analysis: null,
    itemStats: [{ configured: false, count: 0, average: null }],
  })
})

// The cases fail at different stages: the preview, the batch's own fields, its projects and
// students, the settings, and last the scheme, whose engine answers with a code word.
test.each<[message: string, tables: string[][], options?: Partial<BatchOptions>]>([
  ['文件还有格式错误', [['姓名,跳绳', '张三,=1+1']]],
  ['请填写有效的批次名与日期', [SCORES], { date: '1月9日' }],
  ['同时有原始成绩和得分列', [SCORES, ['姓名,跳绳', '李四,150']]],
  ['与系统字段冲突', [['姓名,constructor', '张三,1']]],
  ['同班同名且有学生缺身份编号', [['学号,姓名,跳绳', '1,张三,1', ',张三,1']]],
  ['同班学号重复', [['学生UID,学号,姓名,跳绳', 'a,1,张三,1', 'b,1,李四,1']]],
  ['是原始成绩，不能直接当成分数', [['姓名,跳绳', '张三,150']], { settings: AS_SCORES }],
  ['权重须在 0～100 之间', [SCORES], { settings: { 跳绳: { weight: '120' } } }],
  ['“运球”须填写大于 0 的满分和 0～100 的权重', [SCORES], { settings: AS_SCORES, scheme: percent }],
  ['不能设置总评等级线', [SCORES], { scheme: passAt(18) }],
  ['invalid-bands', [SCORES], { settings: AS_SCORES, scheme: passAt(31) }],
])('no batch: %s', (message, tables, options) => {
  expect(() => batchOf(tables, options)).toThrow(message)
})

test('scores are totalled, and a missing or invalid one leaves its total pending', () => {
  const { itemStats, analysis } = calculateLocalBatch(
    batchOf([SCORES], { settings: AS_SCORES, scheme: passAt(18) }),
  )
  // The first average is that of 8.5 and 8, which is 8.25 and shows as 8.3. The invalid value does
  // not pull it down.
  expect(itemStats).toMatchObject([
    { count: 2, invalid: 1, average: 8.3 },
    { count: 1, invalid: 1, average: 18 },
  ])
  // The first student has 8.5 + 18 = 26.5, above the line of 18. The second lacks a score and the
  // third has invalid ones, so neither gets a total.
  expect(analysis?.students.map(({ total, level }) => `${total} ${level}`)).toEqual([
    '26.5 及格',
    'null 待补录',
    'null 待补录',
  ])
})

test('each change gives a new batch, or fails and leaves the old one', () => {
  // Frozen all the way down, so a change that wrote into the old batch would throw.
  const batch = deepFreeze(batchOf([SCORES], { settings: AS_SCORES }))
  const second = `${BATCH}-r2`
  expect(updateLocalCell(batch, second, '运球', ' 20 ').students[1]?.raws).toEqual({ 跳绳: '8', 运球: '20' })
  // An emptied cell loses its key; it does not stay behind as an empty text.
  expect(updateLocalCell(batch, second, '跳绳', '').students[1]?.raws).toEqual({})
  expect(() => updateLocalCell(batch, second, '跳绳', '=1+1')).toThrow('成绩格式异常')
  expect(() => updateLocalCell(batch, `${BATCH}-r9`, '跳绳', '1')).toThrow('学生或项目已变化')
  // Settings replace the earlier ones as a whole: a project left out goes back to pending and
  // loses its full marks.
  expect(updateLocalSettings(batch, { 跳绳: AS_SCORES.跳绳 }).projects[1]).toMatchObject({
    mode: 'pending',
    maxScore: null,
  })

  const weighing = (weight: number) =>
    calculateLocalBatch(
      updateLocalScheme(batch, percent, { ...AS_SCORES, 运球: { ...AS_SCORES.运球, weight } }),
    )
  expect(weighing(30)).toMatchObject({ ready: false, weight: 90, issues: [expect.stringContaining('100%')] })
  expect(weighing(40).analysis?.students[0]?.total).toBe(87)
  // Empty settings make all projects pending, and level lines cannot stand on those.
  expect(() => updateLocalScheme(batch, passAt(18), {})).toThrow('不能设置总评等级线')
})
