/*
 * Tests the spreadsheet and Word readers, the recognition of scoring tables, the word lookups and
 * the check before AI recognition, all through the published object. Reading cases use small
 * files, a sheet written by hand or a fake HTML parser, so that odd merges and spans can be given
 * directly. Recognition cases skip the readers and hand over a grid made from comma-separated
 * lines. No case changes what another uses, so their order is free.
 */
import * as spreadsheet from '@e965/xlsx'
import { describe, expect, test } from 'vitest'
import type { HtmlParser } from './collaborators.ts'
import { PE_STANDARD_FILE } from './standard-file-core.ts'

const {
  readFile,
  fromWorkbook,
  fromDocxHtml,
  recognizeTables,
  checkAiInput,
  normalizeGender,
  normalizeUnit,
} = PE_STANDARD_FILE

const fileOf = (name: string, text = '') => new File([text], name)
/**
 * There is no quoting: a comma always splits, so the line ',' is a row of two empty cells.
 */
const cellsOf = (lines: string[]) => lines.map((line) => line.split(','))
/**
 * The table's id is fixed as 't', from which recognition makes block ids such as 't-0' and 't-1'.
 */
const recognize = (name: string, ...lines: string[]) =>
  recognizeTables({ tables: [{ id: 't', name, grid: cellsOf(lines) }] })

/** Finds one table in any text; a cell is its text, its row span and its column span. */
function parserOf(rows: [string, string?, string?][][]): HtmlParser {
  const table = {
    rows: rows.map((cells) => ({
      cells: cells.map(([textContent, rowspan, colspan]) => ({
        textContent,
        // Any name but 'rowspan' gets the column span. A span left out is null, as the DOM answers
        // for a missing attribute.
        getAttribute: (name: string) => (name === 'rowspan' ? rowspan : colspan) ?? null,
      })),
    })),
  }
  return {
    parseFromString: () => ({
      body: { textContent: ' 正文 ' },
      // The selector is ignored. Without rows the page has no table at all, rather than an empty
      // one.
      querySelectorAll: () => (rows.length ? [table] : []),
    }),
  }
}

describe('reading', () => {
  // Reading it always fails, so a case that ends in another message shows that the check came
  // before the contents were read.
  const unreadable = (name: string) => ({ name, arrayBuffer: () => Promise.reject(new Error('gone')) })
  // Messages come both as objects and as bare strings, and both forms must reach the warnings.
  const docx = { convertToHtml: async () => ({ value: '', messages: [{ message: '样式未识别' }, '图片'] }) }

  // The ending is judged first, and '成绩.XLSX ' passes in spite of its capitals and trailing space.
  // The last two cases show that Word needs two helpers, each with its own message when absent.
  test.each([
    [unreadable('a.doc'), {}, '请选择 xlsx/xls/csv/docx 文件；旧版 doc 请另存为 docx'],
    [unreadable('成绩.XLSX '), {}, '文件读取失败'],
    [fileOf('a.csv'), {}, '本地表格读取组件未就绪'],
    [fileOf('a.docx'), {}, '本地 Word 读取组件未就绪'],
    [fileOf('a.docx'), { docx }, '本地 Word 表格读取组件未就绪'],
  ])('refuses with a reason: %#', async (file, readers, message) => {
    await expect(readFile(file, readers)).rejects.toThrow(message)
  })

  test('keeps the cells of a csv as they are written', async () => {
    // Read as a number, the long cell would lose its leading zero and its last digits, and 3:40
    // could turn into a time. The byte order mark must not stick to the first header.
    const source = await readFile(fileOf('a.csv', '\uFEFF学号,成绩\n012345678901234567890,3:40'), {
      spreadsheet,
    })
    expect(source.text).toBe('【Sheet1】\n学号\t成绩\n012345678901234567890\t3:40')
  })

  test('counts positions from the edge of the sheet and spreads merged texts inside the used range', () => {
    // The used range starts at B3, so B3 is grid[0][0] while its address stays B3. The second
    // merged area runs to row 900000, but only D4 of it lies inside.
    const sheet = {
      '!ref': 'B3:D4',
      '!merges': ['B3:C3', 'D4:ZZ900000'].map(spreadsheet.utils.decode_range),
      B3: { t: 's', v: ' 男子组 ' },
      B4: { t: 'n', v: 3.4, z: '0.00' },
    }
    const [table, empty] = fromWorkbook(
      { SheetNames: ['甲', '乙'], Sheets: { 甲: sheet, 乙: {} } },
      spreadsheet,
    ).tables
    expect(table?.grid).toEqual([
      ['男子组', '男子组', ''],
      ['3.40', '', ''],
    ])
    // Only the grid repeats a merged text, and trimmed. The cells keep their own text, so C3 stays
    // empty and merely names B3 as its origin.
    expect(table?.cells[0]?.map((cell) => [cell.text, cell.mergedFrom])).toEqual([
      [' 男子组 ', 'B3'],
      ['', 'B3'],
      ['', undefined],
    ])
    expect(table?.cells[1]?.[0]).toEqual({
      value: 3.4,
      text: '3.40',
      format: '0.00',
      address: 'B4',
      row: 4,
      column: 2,
    })
    // A sheet without a used range still gives a table, so ids keep step with the sheets.
    expect(empty).toEqual({ id: 'sheet-1', name: '乙', grid: [], cells: [] })
  })

  test('lays out Word cells around spans, which are whole numbers of at least 1', () => {
    // 2.9 counts as 2, while -1 and x count as 1. 甲 takes the first column of two rows, so 丙
    // starts in the second column, and its own span of 2 adds a third row that the HTML lacks.
    const source = fromDocxHtml(
      '',
      parserOf([
        [
          ['甲', '2.9'],
          ['乙', '-1', '2'],
        ],
        [['丙', '2', 'x']],
      ]),
    )
    expect(source.tables[0]?.grid).toEqual([
      ['甲', '乙', '乙'],
      ['甲', '丙'],
      ['', '丙'],
    ])
    expect(source.tables[0]?.cells[1]?.map((cell) => [cell.address, cell.mergedFrom])).toEqual([
      ['R2C1', 'R1C1'],
      ['R2C2', 'R2C2'],
    ])
    expect(source.text).toBe('正文\n【Word 表格 1】\n甲\t乙\t乙\n甲\t丙\n\t丙')
  })

  test("passes on a converter's messages", async () => {
    // The reader's own warning comes before those of the converter.
    const { warnings } = await readFile(fileOf('a.docx'), { docx, html: parserOf([]) })
    expect(warnings).toEqual(['Word 未找到可识别表格', '样式未识别', '图片'])
  })
})

describe('recognition', () => {
  // Score headers alone do not decide: '得分' and '成绩' make a table long although '10分' is there
  // too, and '姓名,10分' stays unknown.
  test.each([
    ['项目名称,性别,9.5 分', 'wide'],
    ['项目名称,得分,成绩,10分', 'long'],
    ['项目,满分,权重', 'meta'],
    ['姓名,10分', 'unknown'],
  ])('%s is %s', (header, kind) => {
    const found = recognize('表', header)
    expect(found.tables.map((table) => table.kind)).toEqual([kind])
    // An unknown table is listed twice, among the tables and among the unrecognized.
    expect(found.unrecognized).toHaveLength(kind === 'unknown' ? 1 : 0)
  })

  test('each header starts a block, whose rows take a missing sex from the name of the table', () => {
    // The blank line gives no record. The second block has a column for the sex, so its empty cell
    // stays empty instead of taking 女 from the name.
    const lines = ['项目,10分', '跳绳,180', ',', '项目,性别,9分', '跳远,,2.3']
    expect(recognize('女生', ...lines).tables.map(({ id, rows }) => [id, rows])).toEqual([
      ['t-0', [{ 项目: '跳绳', '10分': '180', 性别: '女' }]],
      ['t-1', [{ 项目: '跳远', 性别: '', '9分': '2.3' }]],
    ])
    // 男女 names no single sex, so the rows get no such field at all.
    expect(recognize('男女', ...lines).tables[0]?.rows).toEqual([{ 项目: '跳绳', '10分': '180' }])
  })

  test('reads fields that run down the first column, and says so', () => {
    const found = recognize('表', '项目名称,跳绳', '成绩,180', '得分')
    expect(found.tables[0]?.rows).toEqual([{ 项目名称: '跳绳', 成绩: '180', 得分: '' }])
    expect(found.warnings).toEqual(['「表」按转置布局（字段竖排首列）读取，请核对列含义'])
  })

  test.each(['', '项目名称'])(
    'a head of two rows gives each sex its record once, with "%s" under the name',
    (under) => {
      // The sexes stand over two columns each. 等第 and 分值 must come out under the same field names
      // as 成绩 and 得分, or the two records could not be compared.
      const { tables } = recognize(
        '表',
        '项目名称,男,男,女生,女生',
        `${under},成绩,得分,等第,分值`,
        '跳远,2.4,10,2,9',
      )
      expect(tables.flatMap((table) => table.rows)).toEqual([
        { 项目名称: '跳远', 性别: '男', 成绩: '2.4', 得分: '10' },
        { 项目名称: '跳远', 性别: '女', 成绩: '2', 得分: '9' },
      ])
    },
  )

  test('"__proto__" is a header like any other', () => {
    // On a plain object, assigning a string to this key does nothing, and the column would vanish
    // without an error. Object.entries shows own keys only, so it proves that the cell was kept.
    const [row = {}] = recognize('表', '项目,10分,__proto__', '跳绳,180,x').tables[0]?.rows ?? []
    expect(Object.entries(row)).toContainEqual(['__proto__', 'x'])
  })
})

// Words are trimmed, put in lower case and, for units, stripped of brackets before the lookup, so
// the complaint about 'X' quotes 'x'. 'constructor' would be found by a lookup on a plain object.
test('words stand for their codes, and for nothing else', () => {
  expect([' M ', '男女通用', null].map((word) => normalizeGender(word).value)).toEqual(['男', '', ''])
  expect(['（秒）', '分.秒', '—'].map((word) => normalizeUnit(word).value)).toEqual(['s', 'minsec', ''])
  expect(normalizeGender('X')).toEqual({ ok: false, value: null, error: '未知性别：x' })
  expect(normalizeUnit('constructor').error).toBe('未知单位：constructor')
})

// The trimmed prompt and the blank line take 4 characters, so 3996 more just fit the 4000 and 3997
// do not. Eleven digits count only when they stand apart: a letter right before them or a twelfth
// digit lets them pass.
test.each([
  ['跳绳\t180', []],
  ['A13800138000 138001380001', []],
  [' ', ['标准内容为空']],
  ['学号', ['文件可能含']],
  ['电话13800138000', ['文件可能含']],
  ['33010020100101123x', ['文件可能含']],
  ['跳'.repeat(3996), []],
  ['跳'.repeat(3997), ['完整内容共 4001 字符，超过 4000 字符']],
])('the guard before AI recognition: %#', (text, errors) => {
  // The joined text is returned even when there are errors, so callers must look at `ok`.
  expect(checkAiInput({ text }, ' 提示 ')).toEqual({
    ok: errors.length === 0,
    text: `提示\n\n${text}`,
    errors: errors.map((error) => expect.stringContaining(error)),
  })
})
