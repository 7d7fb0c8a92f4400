/*
 * Tests the published score text functions with sample lines as a teacher might write them.
 * Parsing uses the real pinyin table from the data folder, while the checks get a small made-up
 * roster and a simple verdict function. The tables cover splitting and matching, converting values
 * to a unit, the issue shown for each row, and telling score lists from other messages.
 */
import { readFile } from 'node:fs/promises'
import { describe, expect, it } from 'vitest'
import { pinyinKeys } from '../pinyin/keys.ts'
import { PE_SCORE_TEXT } from './score-text.ts'

const { parse, value, check, looksLikeScore } = PE_SCORE_TEXT
const table = JSON.parse(await readFile(new URL('../pinyin/data/pinyin-data.json', import.meta.url), 'utf8'))
const variants = (name: string) => pinyinKeys(table, name).full

/**
 * 王强 and 汪强 sound alike, which makes a spoken or typed name unclear, while their numbers still
 * tell them apart. The number 007 shows that leading zeros do not matter: 7号 finds 李四.
 */
const roster = [
  { key: 'zhang', name: '张三', number: '1' },
  { key: 'li', name: '李四', number: '007' },
  { key: 'wang1', name: '王强', number: '12' },
  { key: 'wang2', name: '汪强', number: '13' },
  { key: 'mi', name: '米强', number: '14' },
]

describe('reading lines', () => {
  it.each([
    ['张三 8.5，李四 9，12号 8.3', ['zhang 8.5', 'li 9', 'wang1 8.3']],
    ['张三，98，李四，87', ['zhang 98', 'li 87']],
    ['张三 98 次 李四 87 12 号 8.3', ['zhang 98次', 'li 87', 'wang1 8.3']],
    ['12 号，8.3；13 号 9', ['wang1 8.3', 'wang2 9']],
    ['张三 3 分 25 秒 李四 三分二十五秒', ['zhang 3分 25秒', 'li 3分二十五秒']],
    ['张三 182 cm 李四 175 cm', ['zhang 182cm', 'li 175cm']],
    ['张三 98\n米强 87', ['zhang 98', 'mi 87']],
    ['张三 98 米强 87 米', ['zhang 98', 'mi 87米']],
    ['张三126次', ['zhang 126次']],
    ['学号十二号 一百二十六次', ['wang1 126次']],
    ['7号 12', ['li 12']],
    ['张三　９８．５', ['zhang 98.5']],
    // Unclear: a homophone, a longer name than anybody's, an abbreviated number.
    ['王强 9', ['? 9']],
    ['张三丰 12', ['? 12']],
    ['李四 一百二', ['li 一百二']],
    ['', []],
  ])('%j', (text, rows) => {
    // A question mark stands for a row without a decided student.
    expect(parse(text, roster, variants).map(({ key, raw }) => `${key || '?'} ${raw}`)).toEqual(rows)
  })

  it('names whom a line could mean, and decides nothing without the pinyin table', () => {
    expect(parse('王强 9', roster, variants)[0]?.candidates).toEqual(['wang1', 'wang2'])
    expect(parse('张三 9', roster, null)[0]).toMatchObject({ key: '', candidates: ['zhang'] })
    expect(parse('12号 9', roster, null)[0]?.key).toBe('wang1')
  })
})

it.each([
  ['126次', 'count', '126'],
  ['3分25秒', 's', '205'],
  ['3 分 25 秒', 'minsec', '3:25'],
  ['三分二十五秒', '秒', '205'],
  ['3:05.07', 's', '185.07'],
  ['十点五', 's', '10.5'],
  ['一千零五十', 'ml', '1050'],
  ['1.82米', 'm', '1.82'],
  ['-3.5', 'cm', '-3.5'],
  ['', 's', '缺少成绩'],
  ['一百二', 'count', '请核对数字和单位'],
  ['3分25秒', 'count', '请核对数字和单位'],
  ['3:75', 'minsec', '请核对分、秒格式'],
  ['182cm', 'm', '单位不符，请按米填写'],
  ['98 米', 'count', '单位不符，请按次填写'],
  ['98次', undefined, '单位不符，请按本项目单位填写'],
  ['12.0', 'count', '次数须为非负整数'],
  ['-3', 'count', '次数须为非负整数'],
])('the value %j in the unit %s is %s', (text, unit, expected) => {
  // A reading has either a value or an issue, so one expected column serves both.
  const reading = value(text, unit)
  expect(reading.value ?? reading.issue).toBe(expected)
})

it('checks each line: who, whether a result may be entered, and which', () => {
  const people = [
    ...roster.slice(0, 3),
    { key: 'old', name: '赵六', existing: '0' },
    { key: 'ill', name: '孙七', blocked: '见习' },
  ]
  // Rows 0 and 1 name the same student, and so do rows 6 and 7. The last one has no score, yet the
  // duplicate is what gets reported.
  const text = '张三 9，张三 8，李四 七，王五 6，赵六 5，孙七 4，12号 3，12号'
  const rows = parse(text, people, variants)
  // A function, because the rows are changed in place below and then checked a second time.
  const issues = () =>
    check(rows, people, 'count', (score) => ({
      preview: `${score} 个`,
      issue: score === '3' ? '太少' : undefined,
    })).map((result) => result.issue ?? result.preview)

  expect(issues()).toEqual([
    '同一学生重复，请取消多余行',
    '同一学生重复，请取消多余行',
    '7 个',
    '请核对学生',
    '已有 0，请在原记录更正',
    '见习',
    '同一学生重复，请取消多余行',
    '同一学生重复，请取消多余行',
  ])
  // With row 1 skipped and row 7 done, their partners are no longer duplicates. Only now does the
  // verdict on the score 3 come to light in row 6.
  Object.assign(rows[1] ?? {}, { skip: true })
  Object.assign(rows[7] ?? {}, { done: true })
  expect(issues()).toEqual([
    '9 个',
    undefined,
    '7 个',
    '请核对学生',
    '已有 0，请在原记录更正',
    '见习',
    '太少',
    undefined,
  ])
})

it.each([
  ['张三 98', true],
  ['张三一百二十次', true],
  ['12 号 3 分 25 秒，李四 9', true],
  ['王五，8.3秒', true],
  ['导入学生名单 张三 98', false],
  ['姓名，性别，学号', false],
  ['张三 12 男', false],
  ['张三加 2 分', false],
  ['明天 3 点提醒我', false],
  ['今天天气不错', false],
])('%s looks like scores: %s', (text, expected) => {
  expect(looksLikeScore(text)).toBe(expected)
})
