/*
 * Tests the import of a standard through parseCustomStandard, comparing the projects, structure
 * and messages that come out. Name matching and the reading of times also have tables of their
 * own. The sample rows run and jump are shared, and tests that vary run spread it into a new
 * object. Many messages are compared as full text with their row number, so a change of wording,
 * order or numbering shows up here.
 */
import { describe, expect, test } from 'vitest'
import type { StandardSheetRow } from '../cells.ts'
import { matchProjectLib } from '../project-library.ts'
import { toSeconds } from '../seconds.ts'
import { blankStandardSheets } from '../template.ts'
import { parseCustomStandard } from './custom-standard.ts'

/**
 * The rungs mix forms: 3:40 is 3 × 60 + 40 = 220 seconds, 230 is already in seconds, and the blank
 * 8分 is no rung.
 */
const run = { 项目名称: '1000米跑', '10分': '3:40', '9分': 230, '8分': '' }
const jump = { 项目名称: '立定跳远', '10分': 2.4 }

// The last three cases mark the edges: a bare 100米 finds the swim, while 50米游泳 and a name that is
// only a sex word must find nothing.
test.each([
  ['男子1000米', '1000米跑'],
  ['一分钟跳绳（女生）', '1分钟跳绳'],
  ['篮球跑篮', '篮球运球投篮'],
  ['排球对墙垫球', '排球垫球'],
  ['足球绕杆', '足球运球绕杆'],
  ['100米', '100米游泳'],
  ['50米游泳', undefined],
  ['男生', undefined],
])('the library knows %s as %s', (name, known) => {
  expect(matchProjectLib(name)?.name).toBe(known)
})

test.each([
  ['3′40″', 220, 220],
  ['3分40.5秒', 220.5, 220.5],
  ['3:75', null, null],
  ['3.4', 3.4, 220],
  ['3.75', 3.75, null],
  ['220秒', 220, null],
  [' ', null, null],
])('%s is %s seconds, and %s as minutes.seconds', (text, plain, asMinutes) => {
  expect([toSeconds(text), toSeconds(text, true)]).toEqual([plain, asMinutes])
})

describe('rows', () => {
  test('the library fills in what a row leaves out', () => {
    // The empty object and the null are passed over without a project. The floor '0' must come out
    // as the number 0, not be taken for blank.
    expect(parseCustomStandard([{}, JSON.parse('null'), { ...run, 例外分: '0' }]).projects).toEqual([
      {
        project_id: 'cst_1000米跑_男',
        name: '1000米跑',
        gender: '男',
        group_id: 'endurance',
        unit: '秒',
        direction: 'lower_is_better',
        capability: 'endurance',
        max_score: 10,
        thresholds: [
          [220, 10],
          [230, 9],
        ],
        manual_only: false,
        source: '',
        floor_score: 0,
      },
    ])
  })

  test('the blank template lacks nothing but its rungs', () => {
    const {
      standard: [header = [], ...lines],
      structure,
    } = blankStandardSheets()
    // Pairs each cell with the header at the same position, which gives the row objects that the
    // parser takes.
    const rows = lines.map((cells) => Object.fromEntries(header.map((name, at) => [name, cells[at]])))
    const { errors, projects } = parseCustomStandard(rows, structure)
    expect(errors).toEqual(Array(13).fill(expect.stringMatching(/」没有评分档位，请补全或明确删除该项目$/)))
    // This project is graded by hand and needs no rungs, so it adds none of the errors above.
    expect(projects[13]).toMatchObject({ name: '日常考核', manual_only: true, max_score: 5 })
  })

  // Most cases change one cell of run, whose rungs are 220 for 10 and 230 for 9. With 225 for 8,
  // the scores by rising time are 10, 8, 9; the step from 8 to 9 rewards a slower run and is
  // refused.
  test.each<[StandardSheetRow, string]>([
    [{ 单位: '毫升', '10分': 220 }, '单位无法确认：毫升'],
    [{ 性别: 'X' }, '未知性别：x'],
    [{ 计分方向: '快' }, '计分方向无法确认'],
    [{ 类别ID: 'constructor' }, '类别无法确认：constructor'],
    [{ '8分': '3:75' }, '8分不是有效成绩：3:75'],
    [
      {
        __thresholds: [
          [220, 10],
          ['', 9],
          [240, 'x'],
        ],
      },
      '存在非法分档',
    ],
    [{ 项目满分: 9.5 }, '档位分值超出项目满分'],
    [{ '8分': 230 }, '同一成绩对应冲突分数'],
    [{ '8分': 225 }, '分档与计分方向矛盾，请核对'],
    [{ 例外分: '无' }, '例外分不是有效数字：无'],
    [{ 例外分: -1 }, '例外分不能为负数'],
    [{ 例外分: 11 }, '例外分超出项目满分 10'],
    [{ 例外分: 9 }, '例外分必须低于最低档分值（当前最低 9 分）'],
  ])('%j is refused with its row', (cells, error) => {
    // As jump comes first, the changed run is the second row and is numbered 3, below the header.
    // A refused row still appears among the projects, hence the length of 2.
    const result = parseCustomStandard([jump, { ...run, ...cells }])
    expect(result).toMatchObject({
      ok: false,
      errors: [`第3行「1000米跑」${error}`],
      projects: { length: 2 },
    })
  })

  test('a row needs a name, and one project and sex has one row', () => {
    // The only row has no name, so the general error about missing projects comes first and the
    // row's own error follows.
    expect(parseCustomStandard([{ '10分': 1 }]).errors).toEqual([
      expect.stringContaining('没有识别到有效项目'),
      '第2行「」缺少项目名称',
    ])
    // The names differ as text, but both come down to the same project and sex, as the library
    // gives run the sex 男.
    expect(parseCustomStandard([run, { ...run, 项目名称: '男生1000米跑' }]).errors).toEqual([
      '第3行「男生1000米跑」项目与性别重复，请合并分档后再导入',
    ])
  })

  test('strictly, nothing is filled in', () => {
    const { errors } = parseCustomStandard([{ 项目名称: '日常考核', manual_only: true }], [], {
      strictAi: true,
    })
    // The last message concerns the structure and has no row prefix, so the replacement leaves it
    // unchanged.
    expect(errors.map((error) => error.replace('第2行「日常考核」', ''))).toEqual([
      '性别缺失，请明确填写男、女或不限',
      '单位无法确认：空',
      '计分方向无法确认',
      '类别无法确认：',
      '手工分项目缺少原文依据',
      '项目满分必须是正数',
      '项目ID缺失，不能按名称推断',
      '考试总分必须是正数',
    ])
  })

  test('warns of a long run in doubtful seconds, of a missing sex and of a sum that misses the total', () => {
    // The swim has the same 3.40 but is in 分.秒, so it raises no doubt. The two 50米跑 rows make this
    // a table that tells the sexes apart, which exposes the male-only 1000米跑. Four projects of 10
    // points add up to 40.
    const rows = [
      { 项目名称: '1000米跑', '10分': '3.40' },
      { 项目名称: '100米游泳', 单位: '分.秒', '10分': '3.40' },
      { 项目名称: '50米跑', 性别: '男', '10分': '7.30' },
      { 项目名称: '50米跑', 性别: '女', '10分': '8.30' },
    ]
    expect(parseCustomStandard(rows)).toMatchObject({
      ok: true,
      warnings: [
        '第2行「1000米跑」10分「3.40」按 3.4 秒读取；如为 3分40秒 请写 3:40，或把单位改为 分.秒，请核对',
        '「1000米跑」只有男生档，请核对是否缺另一性别的评分表',
        '逐项求和各项目满分合计 40，与考试总分 100 不一致，请核对项目满分或结构页',
      ],
    })
  })
})

describe('structure', () => {
  test('group words become ids, in the order that fingerprints cover', () => {
    // The key with spaces around it and the list ending in ； must still be read, and a total given
    // as 20 and as '20' is no conflict.
    const pairs = [
      ['选考组数', '1'],
      ['选考组类别ID', '跳跃类；'],
      [' 必考组类别ID ', '耐力'],
      ['考试总分', 20],
      ['考试总分', '20'],
    ]
    const result = parseCustomStandard([run, jump], pairs)
    expect(result).toMatchObject({ ok: true, max_score: 20 })
    // Comparing the serialised text also fixes the order of the keys, which toMatchObject would
    // ignore.
    expect(JSON.stringify(result.selection_rules)).toBe(
      '{"required_groups":["endurance"],"optional_groups":["jump"],"optional_group_count":1}',
    )
  })

  // In the last case jump and 跳跃 name the same group, so words must become ids before the two
  // lists are checked for overlap.
  test.each([
    [
      [
        ['考试总分', 30],
        ['考试总分', 40],
      ],
      ['结构项「考试总分」在多个来源中冲突，请先统一'],
    ],
    [[['考试总分', '三十']], ['考试总分必须是正数']],
    [[['必考组类别ID', 'swim']], ['未知类别：swim', '必考/选考组「swim」没有对应项目']],
    [
      [
        ['选考组类别ID', 'jump'],
        ['选考组数', 2],
      ],
      ['选考组数与选考类别不一致'],
    ],
    [
      [
        ['必考组类别ID', 'jump'],
        ['选考组类别ID', '跳跃'],
      ],
      ['必考/选考组不可重复'],
    ],
  ])('%j is refused', (pairs, errors) => {
    expect(parseCustomStandard([run, jump], pairs).errors).toEqual(errors)
  })
})
