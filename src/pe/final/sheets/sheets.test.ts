/*
 * Tests the helpers that read score sheets and standards workbooks, name sheets and look up
 * national ladders. Names such as 'constructor' and '__proto__' appear among the samples because
 * headers and names become object keys, where inherited members must not pass for data.
 */
import { expect, test } from 'vitest'
import { discoverItems } from './discover-items.ts'
import { mergeGroupHeaders } from './group-headers.ts'
import { matchItemColumns } from './match-columns.ts'
import { nationalPrefill } from './national-prefill.ts'
import { standardsFromRows } from './read-standards.ts'
import { sanitizeSheetName } from './sheet-name.ts'

test('a header finds its item, a whole name before a part of one', () => {
  const items = ['50米', '50米x8往返跑', '800米', '1000米', '1分钟跳绳', '总分', '__proto__'].map((name) => ({
    name,
  }))
  // For '800/1000米' no whole name fits, so its pieces are tried, and 800米 wins because it stands
  // before 1000米 in the items.
  const matches = [
    ['50米x8往返跑', '50米x8往返跑'],
    ['女子50米x8往返跑成绩', '50米x8往返跑'],
    ['50米原始成绩', '50米'],
    ['男子1000米成绩', '1000米'],
    ['800/1000米', '800米'],
    [' 一分钟 跳绳（男）', '1分钟跳绳'],
    ['__proto__', '__proto__'],
  ]
  // None of these may match: '男子成绩', for one, is empty once suffix and sex are taken away.
  const headers = [...matches.map(([header]) => header), '总评', '男子成绩', 'constructor', null]
  expect(Object.entries(matchItemColumns(headers, items))).toEqual(matches)
})

test('items are discovered in a sheet, and every column left out is explained', () => {
  const headers =
    '姓名 50米成绩 50米得分 跳绳成绩 1000米成绩 运球等级 坐位体前屈 800米 备注 constructor 跳绳'.split(' ')
  // One numeric sample is enough, so the blank in the first row does no harm. The 218 does not
  // help 800米, because a timed name is refused before samples are read.
  const found = discoverItems(headers, [{ 坐位体前屈: '' }, { 坐位体前屈: '-3.5', '800米': 218, 跳绳: 1 }])
  expect(found.items.map(({ name }) => name)).toEqual(['50米', '跳绳', '坐位体前屈'])
  expect(found.scoreCols).toEqual({ '50米': '50米得分', 跳绳: '跳绳成绩', 坐位体前屈: '坐位体前屈' })
  // 跳绳 has no score column and is not timed, so its 成绩 column serves as both score and raw result.
  expect(found.rawCols).toEqual({ '50米': '50米成绩', 跳绳: '跳绳成绩' })
  // Names with a suffix come first, then the solo headers. 姓名 and 备注 get no entry, as identity and
  // remark columns are passed over silently.
  expect(found.skipped).toEqual([
    '1000米（计时原值列没有评分对照表，不能直接当分数）',
    '运球（仅等级列，无分数/成绩）',
    '800米（计时原值列没有评分对照表，不能直接当分数）',
    'constructor（无数值样例，未自动识别为项目）',
  ])
})

test('a header of two rows becomes one', () => {
  const top = ['姓名', '50米', '', '跳绳', '', '']
  // The header rows stand at 2 and 3, so the data starts at 4. The blank beside 50米 takes over its
  // group for 得分, but the last column has no sub-header and stays empty.
  expect(mergeGroupHeaders([['期末成绩'], [], top, ['', '成绩', '得分', '成绩', '成绩', '']])).toEqual({
    headers: ['姓名', '50米成绩', '50米得分', '跳绳成绩', '跳绳成绩·2', ''],
    dataStart: 4,
  })
  expect(mergeGroupHeaders([top, ['', '成绩']])).toBeNull()
  // Height and weight count as identity columns, so there are no two groups to merge.
  expect(
    mergeGroupHeaders([
      ['姓名', '身高', '体重'],
      ['', '成绩', '得分'],
    ]),
  ).toBeNull()
})

test('a standards workbook is read to its end, with a warning for each row passed over', () => {
  // '权重（%）' is present though empty, so it hides the 60 under 权重 and the weight ends as null.
  const { items, warnings } = standardsFromRows(
    [
      { 项目名称: '50米', 单位: '秒（s）', 满分: '100', '权重（%）': '', 权重: 60 },
      { 项目: '运球', 类型: '对照', 单位: 'count' },
      { 项目名称: '50米' },
    ],
    [
      { 项目: '50米', 性别: '男生', 成绩: '8.5秒', 得分: 90 },
      { 项目: '50米', 性别: '其他', 成绩: 9, 得分: 80 },
      { 项目: '50米', 性别: '女', 成绩: '快' },
      { 项目: 'constructor', 成绩: 9, 得分: 80 },
      { 项目: '运球', 性别: '通用', 成绩: '优', 分值: 100 },
      { 项目: '运球', 成绩: '优秀', 分值: 80 },
    ],
  )
  // 运球 was declared as measured, but the word 优 turns it into a graded item without a unit. 优秀 is
  // the same grade, so only the first score, 100, is kept.
  expect(items).toEqual([
    {
      name: '50米',
      maxScore: 100,
      weight: null,
      unit: 's',
      criterion: 'measure',
      table: { 男: [[8.5, 90]] },
    },
    {
      name: '运球',
      maxScore: null,
      weight: null,
      unit: '',
      criterion: 'graded',
      table: { '': [['优', 100]] },
    },
  ])
  // Warnings come from the item rows first, then from the table rows, and the grade conflicts
  // last.
  expect(warnings).toEqual([
    '项目「50米」在项目表中重复，只保留第一行',
    '「50米」未知性别：其他',
    '「50米」对照行成绩/得分无法解析（快 / 空），已跳过',
    '对照表行「constructor」没有对应项目行，已跳过',
    expect.stringContaining('（优：100 与 80）'),
  ])
})

test('sheet names are made acceptable and unique', () => {
  // Shared by all the calls, so a name used earlier forces a suffix on a later one.
  const used = {}
  const names = ['初三/1班  期末[上]', '初三_1班 期末_上_', '', 'constructor', '__proto__', '__proto__']
  expect(names.map((name) => sanitizeSheetName(name, undefined, used))).toEqual([
    '初三_1班 期末_上_',
    '初三_1班 期末_上_-2',
    '批次',
    'constructor',
    '__proto__',
    '__proto__-2',
  ])
})

// 150米 and 1800米 find nothing because a digit may not stand before the distance. 仰卧起坐 is a known
// name, but there is no ladder for grade 1.
test.each<[name: string, grade: number, code: string | undefined]>([
  ['50米x8', 5, 'shuttle_run_50x8_ms'],
  ['50米×8往返跑', 5, 'shuttle_run_50x8_ms'],
  ['50*8', 6, 'shuttle_run_50x8_ms'],
  ['女子50米', 7, 'run_50m_s'],
  ['150米', 7, undefined],
  ['1800米', 7, undefined],
  ['仰卧起坐', 1, undefined],
])('the national ladder of %s in grade %i', (name, grade, code) => {
  expect(nationalPrefill(name, grade, '女')?.code).toBe(code)
})

test('a national endurance ladder comes in seconds', () => {
  const prefill = nationalPrefill('800米', '9', '女')
  expect(prefill).toMatchObject({ unit: 'minsec', grade: '9', gender: '女' })
  // The code ends in _ms, so thresholds are divided by 1000: 205000 becomes 205.
  expect(prefill?.ladder).toContainEqual([205, 100])
})
