/*
 * Checks the import through FitCore, from single cells up to whole sheets. The first tests feed
 * entries to the readers of times, classes and grades; the later ones build small workbooks in
 * memory and compare the records, errors and warnings that come out. The expected warnings matter
 * as much as the values, since they are how a user learns of a skipped column. The last test
 * follows timed runs from CSV text into existing records and on to new scores.
 */
import * as XLSX from '@e965/xlsx'
import { expect, test } from 'vitest'
import { FitCore } from '../fitness-core.ts'

// Runs while the module loads, so the spreadsheet library is in place before any test parses a
// sheet.
FitCore.setXLSX(XLSX)

function workbookOf(name: string, rows: unknown[][]) {
  return { SheetNames: [name], Sheets: { [name]: XLSX.utils.aoa_to_sheet(rows) } }
}

// Both expected values are milliseconds. With DASH_MIN a point parts minutes from seconds, and a
// single digit behind it counts tens: 10.5 is 10 min 50 s, or 650,000. Without it the same entry
// is 10.5 seconds. 1.60 has no reading as minutes, because 60 is no count of seconds, and 218.5 is
// too large for minutes and stays seconds in both.
test.each([
  ['4', 240_000, 4000],
  ['4.', 240_000, null],
  ['１．３', 90_000, 1300],
  ['10.5', 650_000, 10_500],
  ['1.60', null, 1600],
  ['1.234', null, 1234],
  ['218.5', 218_500, 218_500],
  [2.3000000000000003, 150_000, 2300],
  ['3:75', null, 255_000],
  ['３分３０秒', 210_000, 210_000],
  ['3′05″12', 185_120, 185_120],
  ['3分', null, null],
])('the time %s', (entry, middleDistance, seconds) => {
  expect([FitCore.parseTimeToMs(entry, FitCore.DASH_MIN), FitCore.parseTimeToMs(entry)]).toEqual([
    middleDistance,
    seconds,
  ])
})

// The sheet's grade changes what a number means. 3 on a sheet of grade 5 is class 3, while 16
// without a grade is grade 16 - 10 = 6 and no class. 102 on a sheet of grade 10 keeps that grade
// and gives only its last two digits, class 2. A text that fits no form, such as 3班, comes back as
// written.
test.each([
  ['初一(3)班', null, '7年级3班'],
  ['一小五3班', null, '5年级3班'],
  ['十二(3)班', null, '12年级3班'],
  ['十年级4班', null, '10年级4班'],
  [3, 5, '5年级3班'],
  [16, null, '6年级'],
  [510, null, '5年级10班'],
  [102, 10, '10年级2班'],
  ['3班', 5, '3班'],
])('the class %s on a sheet of grade %s', (entry, grade, text) => {
  expect(FitCore.normalizeClass(entry, grade)?.text).toBe(text)
})

// 11年级 must be tried as a two-digit grade before the form for one digit, which would find grade 1
// in it. The plain number 13 gives null, as school grades end at 12.
test('grades are read from words, sheet names and most of the classes', () => {
  expect(['初中一年级', '高中一年级', '11年级', '小五', '大三', 13].map(FitCore.gradeFromText)).toEqual([
    7,
    10,
    11,
    5,
    14,
    null,
  ])
  const infer = (name: string, ...classes: number[]) =>
    FitCore.inferGrade(
      name,
      classes.map((code) => [code]),
      { cls: 0 },
    )
  // The sheet name wins over the classes: 高中二年级 is 9 + 2 = 11, although each class code points to
  // grade 3.
  expect(infer('高中二年级成绩', 31, 31, 31)).toEqual({ grade: 11, source: 'sheet' })
  // Three of five classes are enough to settle grade 3; two of five, in the next line, are not.
  expect(infer('成绩', 31, 32, 33, 41, 42)).toEqual({ grade: 3, source: 'class' })
  expect(infer('成绩', 31, 32, 41, 42, 51).grade).toBeNull()
})

test('groups with and without sub-heads share a sheet', () => {
  const rows = [
    ['姓名', '一分钟跳绳(个)', '得分', '体重指数BMI', null, '总评（国家）', null],
    [null, null, null, 'BMI', '等级', '总分', '等级'],
  ]
  // An `__unmappedCols` entry would make this fail, so the test also shows that no header was
  // lost. anyTwo is true although the rope skipping has no sub-heads, because other groups have
  // them.
  expect(FitCore.buildHeaderMapGeneric(rows, 0)).toEqual({
    anyTwo: true,
    colOf: {
      name: 0,
      'rope_skip_1min.raw': 1,
      'rope_skip_1min.score': 2,
      'bmi.value': 3,
      'bmi.grade': 4,
      'total.national.score': 5,
      'total.national.grade': 6,
    },
  })
})

test("a column of a school's own layout that nobody knows is named, and no other", () => {
  const header = ['序号', '姓名', '身高', '1000米/800米', '50米跑', '成绩', '得分', '跳绳', '跳绳', '总评']
  // The column 50米跑 is empty but not reported, because its result stands to the right under 成绩.
  // The second 跳绳 is reported, since the first already holds that item's result.
  const workbook = workbookOf('五年级1班', [header, [1, '王浩', 140, '3:50', null, 8.8, 90, 120, 121, '优']])
  const { warnings } = FitCore.parseGradeSheet(workbook, '五年级1班', { headerRow: 0, grade: 5 })
  const named = '有 3 个列头认不出项目，已跳过这些列：第4列「1000米/800米」、第9列「跳绳」、第10列「总评」'
  expect(warnings).toEqual([{ row: 1, msg: expect.stringContaining(named) }])
})

/**
 * No header here names 国家 or 市区, so the total falls under single. Grade words are expected in
 * short form, 及 for 及格.
 */
const OWN_TOTAL = { single: { score: 68.5, grade: '及' } }
const SIT_AND_REACH = { sit_and_reach_cm: { raw: 10, score: 80, grade: '良' } }
const SPRINT = { run_50m_s: { raw: 9, score: 80, grade: '良' } }

// What a lone 得分 behind an unknown item means depends on the rest of the row. Where known items
// have a 得分 beside them, it belongs to the unknown item and is skipped with it. Where none has, it
// is a candidate for the total, but 总分 is mapped first and the lone column is then reported.
test.each([
  {
    layout: 'scores of unknown items beside them',
    rows: [
      '姓名 坐位体前屈 得分 等级 引体向上/仰卧起坐 得分 等级 1000米/800米 得分 等级 总分 总等级',
      '王浩 10 80 良好 5 0 不及格 4:00 60 及格 68.5 及格',
    ],
    items: SIT_AND_REACH,
    total: OWN_TOTAL,
    skipped: '2 个列头认不出项目，已跳过这些列：第5列「引体向上/仰卧起坐」、第8列「1000米/800米」——',
  },
  {
    layout: 'an unknown item behind a known one, with sub-heads',
    rows: [
      '姓名 50米跑 - - 实心球 - - 总分 总等级',
      '- 成绩 得分 等级 成绩 得分 等级',
      '王浩 9 80 良好 5 40 不及格 68.5 及格',
    ],
    items: SPRINT,
    total: OWN_TOTAL,
    skipped: '第5列「实心球」——',
  },
  {
    layout: 'sub-heads below an unknown item alone',
    rows: ['姓名 实心球 - 身高 体重 肺活量', '- 成绩 得分', '王浩 5 40 140 40 2000'],
    items: { height_cm: { raw: 140 }, weight_kg: { raw: 40 }, vital_capacity_ml: { raw: 2000 } },
    total: {},
    skipped: '第2列「实心球」——',
  },
  {
    layout: 'a total behind a remark',
    rows: ['姓名 50米跑 等级 视力 得分', '王浩 9 良好 5.0 68.5'],
    items: { run_50m_s: { raw: 9, grade: '良' } },
    total: { single: { score: 68.5 } },
    skipped: '第4列「视力」——',
  },
  {
    layout: 'a lone score before the total',
    rows: ['姓名 身高 体重 肺活量 实心球 得分 总分 总等级', '王浩 140 40 2000 5 40 68.5 及格'],
    items: { height_cm: { raw: 140 }, weight_kg: { raw: 40 }, vital_capacity_ml: { raw: 2000 } },
    total: OWN_TOTAL,
    skipped: '第5列「实心球」、第6列「得分」——',
  },
  {
    layout: 'a unit behind each item',
    rows: ['姓名 50米跑 单位 得分 坐位体前屈 单位 得分', '王浩 9 秒 80 10 厘米 80'],
    items: { run_50m_s: { raw: 9, score: 80 }, sit_and_reach_cm: { raw: 10, score: 80 } },
    total: {},
    skipped: '第3列「单位」、第6列「单位」——',
  },
  {
    layout: 'a rank between the total and its grade',
    rows: ['姓名 50米跑 得分 等级 总分 名次 等级', '王浩 9 80 良好 68.5 3 及格'],
    items: SPRINT,
    total: OWN_TOTAL,
    skipped: '第6列「名次」——',
  },
  {
    layout: 'a lone grade before that of the total',
    rows: ['姓名 肺活量 肺活量得分 等级 总分 等级', '王浩 2000 90 优秀 68.5 及格'],
    items: { vital_capacity_ml: { raw: 2000 } },
    total: OWN_TOTAL,
    skipped: '第3列「肺活量得分」、第4列「等级」——',
  },
  {
    layout: 'a lone score before that of the total',
    rows: ['姓名 肺活量 肺活量评价 得分 总评 名次 得分', '王浩 2000 优秀 90 及格 3 68.5'],
    items: { vital_capacity_ml: { raw: 2000 } },
    total: { single: { score: 68.5 } },
    skipped: '第3列「肺活量评价」、第4列「得分」、第5列「总评」、第6列「名次」——',
  },
])("in a school's own layout every score stays with its item: $layout", (one) => {
  const cells = one.rows.map((row) => row.split(' ').map((cell) => (cell === '-' ? null : cell)))
  const { records, warnings } = FitCore.parseGradeSheet(workbookOf('五年级1班', cells), '五年级1班', {
    headerRow: 0,
    grade: 5,
  })
  expect(records).toMatchObject([{ match: { name: '王浩' }, total: one.total }])
  // An exact comparison, so a score that slipped to a neighbouring item would fail here.
  expect(records[0]?.items).toEqual(one.items)
  // The dashes that end each expected text close the list of columns, so a further column reported
  // behind it would fail.
  expect(warnings).toEqual([{ row: 1, msg: expect.stringContaining(one.skipped) }])
})

test('a sprint timed by hand is read in every writing, and no other item in this way', () => {
  // The mark for seconds stands in place of the decimal point: 7"9 is 7.9 and 8″05 is 8.05. Three
  // digits behind it, a mark for minutes or a word give no result.
  const cells = ['7"9', '8″05', '8.5秒', '８秒５', "7''9", '7“9', '8"', '7"123', "1'02", '犯规']
  const rows = cells.map((cell) => ['五年级3班', '王浩', cell, cell])
  // The empty second row is needed: without a headerRow the sheet is read as the template, whose
  // students begin in the third row.
  const workbook = workbookOf('小五', [['班级', '姓名', '50米跑', '坐位体前屈'], [], ...rows])
  const { records } = FitCore.parseGradeSheet(workbook, '小五')
  const raw = [7.9, 8.05, 8.5, 8.5, 7.9, 7.9, 8, undefined, undefined, undefined]
  expect(records.map(({ items }) => items?.run_50m_s?.raw)).toEqual(raw)
  expect(records.every(({ items }) => items?.sit_and_reach_cm === undefined)).toBe(true)
})

test('a long run is read as typed, also where the spreadsheet took it for a time of day', () => {
  // Spreadsheets keep a time of day as a fraction of 24 hours. A run typed as 3:58 is stored as 3
  // hours 58 minutes, yet must be read as 3 × 60 + 58 = 238 seconds.
  const ofDay = (hours: number, minutes: number, seconds = 0) =>
    (hours * 3600 + minutes * 60 + seconds) / 86_400
  const cells = [
    ofDay(3, 58),
    ofDay(3, 36),
    ofDay(0, 3, 58.5),
    ofDay(0, 58),
    '3’58”',
    "4'05''",
    '3‘58“2',
    3.58,
    '3 58',
  ]
  const rows = cells.map((cell) => ['五年级3班', '王浩', cell, cell])
  const workbook = workbookOf('小五', [['班级', '姓名', '50米×8往返跑', '坐位体前屈'], [], ...rows])
  const items = FitCore.parseGradeSheet(workbook, '小五').records.map((record) => record.items)
  const seconds = [238, 216, 238.5, 58, 238, 245, 238.2, 238, undefined]
  expect(items.map((item) => item?.shuttle_run_50x8_ms?.raw)).toEqual(
    seconds.map((time) => time && time * 1000),
  )
  // 3:36 as a time of day is 12,960 / 86,400 = 0.15. Only the run turns it back into a time; for
  // another item it stays the plain number.
  expect(items[1]?.sit_and_reach_cm?.raw).toBe(0.15)
})

test('a row of endless cells is read at once', () => {
  // The limit of 2000 ms on this test is the real check: a pattern that backtracks over 32,000
  // equal characters would exceed it.
  const row = Array.from({ length: 40 }, () => '('.repeat(32_000))
  expect(FitCore.parseNationalSheet(workbookOf('表', [row, []]), '表').errors).toHaveLength(1)
  expect(row.map(() => FitCore.parseTimeToMs('1'.padEnd(32_000).concat('1')))).toEqual(row.map(() => null))
}, 2000)

test('a district sheet reports what it cannot read, and follows a confirmed grade', () => {
  const workbook = workbookOf('小五', [
    ['序号', '班级', '姓名', '50米跑', '引体向上(男)', null],
    [null, null, null, '成绩', '成绩', '得分'],
    [1, 3, '王浩', 8.8, 5, 60],
    [2, null, '李欣', 9],
  ])
  // The confirmed grade 6 outranks the 5 that the sheet name gives.
  const { records, errors, warnings } = FitCore.parseGradeSheet(workbook, '小五', { confirmedGrade: 6 })
  expect(records).toMatchObject([{ grade: 6, class_text: '6年级3班', _classSource: 'user-confirmed' }])
  // The 60 stands under the unknown header's group and must not become the score of the sprint
  // before it.
  expect(records[0]?.items).toEqual({ run_50m_s: { raw: 8.8 } })
  expect(errors).toEqual([{ row: 4, msg: '班级为空' }])
  expect(warnings).toEqual([{ row: 1, msg: expect.stringContaining('第5列「引体向上(男)」') }])
})

test('the text for the AI names nobody, not even a single student', () => {
  // The name is longer than the four characters that NAME_RE admits, so a check by that form alone
  // would miss it.
  const workbook = workbookOf('表', [
    ['成绩册'],
    ['姓名', '学籍号', '等级'],
    ['阿依古丽·买买提', 'G20161234', '优秀'],
  ])
  expect(FitCore.aiSheetText(workbook)).toBe(
    '【工作表】表\n成绩册 |  | \n姓名 | 学籍号 | 等级\n学生2 | ID | 优秀',
  )
})

test('a timed run is scored anew, and is never given to a namesake', () => {
  const runner = (class_text: string) => ({
    match: { name: '张敏' },
    class_text,
    gender: 2,
    grade: 5,
    items: { run_50m_s: { raw: 11, score: 62, grade: '及' } },
    total: { national: { score: 70 } },
  })
  const records = [runner('5年级3班'), runner('5年级4班')]
  // Only the first row can be matched, by its class, which is 5年级4班. The second gives no class to
  // tell the namesakes apart, and the third has no time and is not listed as unmatched.
  const rows = FitCore.parseLightningTickCSV('姓名,成绩,班级\r\n张敏,8.1,五(4)班\r\n张敏,9,\r\n李明,犯规,53')
  expect(FitCore.applyLightningTick(records, rows)).toMatchObject({ matched: 1, unmatched: ['张敏'] })
  // Compared before scoring, as autoScoreBatch is handed both records.
  expect(records[0]).toEqual(runner('5年级3班'))
  FitCore.autoScoreBatch(records)
  // The old score of 62 gives way to one for 8.1, and the total of 70 that came with it is gone.
  expect([records[1]?.items.run_50m_s, records[1]?.total]).toEqual([
    { raw: 8.1, score: 100, grade: '优' },
    { national: {} },
  ])
})
