import { utils } from '@e965/xlsx'
import { expect, test } from 'vitest'
import { savedText } from '../editor.ts'
import { PE_M_ROSTER_IMPORT } from './roster-import.ts'
import type { RosterImportRow } from './rows.ts'

const { parseManual, parse, alignClasses, merge, readFile } = PE_M_ROSTER_IMPORT

const row = (name: string, number = '', className = '5年级3班'): RosterImportRow => ({
  name,
  className,
  number,
  gender: '',
  grade: '',
})
/**
 * One sheet named 表, the name with which messages about it begin.
 */
const check = (grid: string[][], fallback = '') => parse({ tables: [{ name: '表', grid }] }, fallback)

// An empty first cell marks a student without a number, so a leading tab makes 01 a name in the
// last case. In 小明,01 the first cell is filled and is no number while the second is one, so the
// two change places.
test.each([
  ['03,小明,男,五年级', '03|小明|男|五年级'],
  ['小明，男，大四年级', '|小明|男|大四年级'],
  ['小明,男', '|小明|男|'],
  ['\t小明\t女\t', '|小明|女|'],
  ['03\tLi, Ming\r\n', '03|Li, Ming||'],
  ['\tLi, Ming', '|Li, Ming||'],
  ['1、小明 男', '1|小明|男|'],
  ['2. 张 三', '2|张 三||'],
  ['3、小明，男，五年级', '3|小明|男|五年级'],
  ['张 三', '|张 三||'],
  ['\t3. 小明 男', '|3. 小明 男||'],
  ['01,小明,男', '01|小明|男|'],
  ['学号\t姓名\t性别\n01\t小明\t男', '01|小明|男|'],
  ['姓名\t学号\t性别\n小明\t01\t男', '01|小明|男|'],
  ['小明,01', '01|小明||'],
  ['小明\tG32010520140101001X', 'G32010520140101001X|小明||'],
  ['小明 01 男', '01|小明|男|'],
  ['小明 男 01', '01|小明|男|'],
  ['\t01\t男', '|01|男|'],
])('the typed line %j is read, and reads the same once it was saved', (line, fields) => {
  const { rows } = parseManual(line, '一班')
  expect(rows.map(({ number, name, gender, grade }) => [number, name, gender, grade].join('|'))).toEqual([
    fields,
  ])
  // `merge` with an empty roster serves only to give the rows the `uid` of stored entries; they
  // may all share one here.
  expect(parseManual(savedText(merge([], rows, () => 'u')), '一班').rows).toEqual(rows)
})

test.each([
  ['\n1,2,3,4,5', '第 2 行：每人最多填写'],
  ['小明,男,15', '第 1 行：年级请填'],
  ['小明,男,五', '第 1 行：年级请填'],
  ['\n三（2）班名单\n小明', '第 2 行：这是标题，不是学生姓名'],
  ['1班\n小明', '第 1 行：这是标题，不是学生姓名'],
  ['三（2）班名单\t\t\t\n01\t小明\t男\t五年级', '第 1 行：这是标题，不是学生姓名'],
  ['\n@小明\n小红', '手填名单第 2 行：身份字段过长或含公式样式文本'],
  ['1,小明\n1,小红', '手填名单第 3 行：同班学号或无学号姓名重复'],
  ['1,小明\n小明', '同班同名学生有的有学号'],
  [Array.from({ length: 201 }, (_, at) => `生${at}`).join('\n'), '「一班」超过每班 200 人'],
])('typed list %# is refused', (text, issue) => {
  // The array has a single element, so any second issue would fail the test.
  expect(parseManual(text, '一班')).toMatchObject({ ok: false, issues: [expect.stringContaining(issue)] })
})

test('a table is read from its header on, whatever its columns and classes are called', () => {
  const head = ['constructor', '姓名', '班级', '学号']
  // The row above the header is passed over, the repeated header is not taken for a student, and 乙
  // has an empty class cell and so gets the fallback 一班.
  const review = check(
    [['名单'], head, ['x', '甲', '__proto__', '03'], head, [''], ['', '乙', '', '3']],
    '一班',
  )
  expect(review.rows).toEqual([row('甲', '03', '__proto__'), row('乙', '3', '一班')])
  // `Object.entries` sees own keys only, so this fails if counting a class called `__proto__` sets
  // the prototype instead of adding an entry.
  expect(Object.entries(review.classes)).toEqual([
    ['__proto__', 1],
    ['一班', 1],
  ])
  const withBlankSheets = { tables: [[], [['', ' ']], [['姓名'], ['甲']]].map((grid) => ({ grid })) }
  expect(parse(withBlankSheets, '一班')).toMatchObject({ ok: true, rows: [row('甲', '', '一班')] })
  expect(check([['']], '一班').issues).toEqual(['没有读到可导入的学生'])
  expect(check([['姓名'], ['甲']]).issues[0]).toContain('表：缺少“姓名”列')
  // Both headers mean `name`. The first column is still read, so the duplicate is the only issue.
  expect(check([['姓名', '名字'], ['甲']], '一班').issues).toEqual(['表：重复的身份列 name'])
})

test('a class from a file can be edited by hand, with its grades and with names that its columns broke', () => {
  const file = [
    ['姓名', '年级'],
    ['欧阳\n锦程', '五'],
    ['Li\r\nMing', '2023级'],
  ]
  const { rows } = check(file, '一班')
  expect(rows.map(({ name }) => name)).toEqual(['欧阳锦程', 'Li Ming'])
  const text = savedText(merge([], rows, () => 'u'))
  // Neither 五 nor 2023级 is a grade that may be typed; they pass because they are given as known
  // grades of the class.
  expect(parseManual(text, '一班', ['五', '2023级'])).toMatchObject({ ok: true, rows })
})

test('who stays keeps the uid; who gains a number gets a new one; other classes are left alone', () => {
  const stored = [row('甲', '1'), row('丁', '', '别班'), row('乙'), row('丙')].map((each) => ({
    ...each,
    uid: each.name,
  }))
  const merged = merge(stored, [row('丙'), row('乙', '2'), row('甲', '1')], () => 'new')
  // 丁 comes first because untouched classes precede the imported rows, which keep the order of the
  // file. 乙 was stored without a number, so 乙 with number 2 finds no earlier identity.
  expect(merged.map(({ uid }) => uid)).toEqual(['丁', '丙', 'new', '甲'])
  expect(() => merge(stored, [row('戊', '1')], () => '')).toThrow('学号 1 与本机原名单身份冲突')
  expect(() => merge(stored, [row('甲', '1', '五3班')], () => '')).toThrow('写法等价')
  expect(() => alignClasses([], [row('甲', '', '五（3）班'), row('乙', '', '5(3)')])).toThrow(
    '写法等价的两个',
  )
})

// Two sheets of 1000 rows and one of 20 make exactly the 2020 allowed, and a 21st row is one too
// many. AO is the 41st column.
test.each([
  [['A1:A1000', 'A1:A1000', 'A1:A20'], '没有读到可导入的学生'],
  [['A1:A1000', 'A1:A1000', 'A1:A21'], '名单表格超过 2000 行或 40 列'],
  [['A1:AO2'], '名单表格超过 2000 行或 40 列'],
])('sheets of %j end with %s', async (ranges, said) => {
  // The sheets claim a range but hold no cells, so a file that passes the limits ends without
  // students.
  const Sheets = Object.fromEntries(ranges.map((range, at) => [at, { '!ref': range }]))
  const spreadsheet = { utils, read: () => ({ SheetNames: Object.keys(Sheets), Sheets }) }
  // A refusal is turned into text as well, so both outcomes are compared in the same way.
  const outcome = await readFile(new File([''], 'a.xls'), { spreadsheet }).then(
    ({ issues }) => issues.join(),
    String,
  )
  expect(outcome).toContain(said)
})

/** A ZIP of one entry that says how large it is unpacked. */
const archive = (unpacked: number) => {
  // A directory record of 46 bytes, with the unpacked size at 24, followed by the end record of 22
  // bytes. The number of entries stands 10 bytes into the latter, hence 56.
  const view = new DataView(new ArrayBuffer(46 + 22))
  view.setUint32(0, 0x02014b50, true)
  view.setUint32(24, unpacked, true)
  view.setUint32(46, 0x06054b50, true)
  view.setUint16(56, 1, true)
  return view.buffer
}

const wordTable = (rows: number, columns = 1, span = '1') => {
  // Answers the same for `rowspan` and `colspan`; 41 is too much only for the latter.
  const cell = { textContent: '', getAttribute: () => span }
  return {
    rows: Array.from({ length: rows }, () => ({ cells: Array.from({ length: columns }, () => cell) })),
  }
}

test.each([
  ['Word 表格超过 20 张', Array.from({ length: 21 }, () => wordTable(1))],
  ['Word 名单超过 2000 行', [wordTable(1001)]],
  ['Word 名单超过 2000 行', [wordTable(1000), wordTable(1000), wordTable(21)]],
  ['Word 名单超过 40 列', [wordTable(1, 41)]],
  ['Word 合并单元格范围过大', [wordTable(1, 1, '41')]],
])('a Word file is refused with %s (%#)', async (said, tables) => {
  // The converted text doesn't matter, because the parser below returns the prepared tables
  // whatever it is given.
  const docx = { convertToHtml: async () => ({ value: '<table></table>', messages: [] }) }
  const html = { parseFromString: () => ({ body: null, querySelectorAll: () => tables }) }
  await expect(readFile(new File([archive(1)], 'a.docx'), { docx, html })).rejects.toThrow(said)
})

// 2 ** 24 bytes are exactly 16 MB and pass, so the first case gets as far as the workbook and
// fails for having no sheets. One byte more is refused, under the name .xls too.
test.each([
  ['a.xlsx', archive(2 ** 24), '请提供不超过 20 张表的名单文件'],
  ['a.xls', archive(2 ** 24 + 1), '解压后的名单文件超过 16 MB'],
  ['a.xlsx', new ArrayBuffer(3), '压缩文件结构异常，请重新导出名单'],
])('the size of an archive is looked at before it is opened (%#)', async (name, content, said) => {
  const spreadsheet = { utils, read: () => ({ SheetNames: [], Sheets: {} }) }
  await expect(readFile(new File([content], name), { spreadsheet })).rejects.toThrow(said)
})
