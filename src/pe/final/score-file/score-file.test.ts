/*
 * Exercises the path from an uploaded score file to a preview, and from there to the review of
 * that preview against an exam configuration. Tables enter in three ways: as plain grids handed to
 * previewSource, as xlsx archives written in memory, and as Word tables supplied by stubbed
 * readers. Most expectations compare short texts of issue code and row, so the order of the issues
 * is tested along with their presence. The size limits are tested through the message of a
 * rejected promise.
 */
import { utils, type WorkSheet, write } from '@e965/xlsx'
import { expect, test } from 'vitest'
import type { FileReaders, HtmlCell } from '../../standard-file/collaborators.ts'
import { readersFor } from '../../standard-file/readers.ts'
import type { FinalFilePreview, PreviewOptions } from './preview.ts'
import { previewSource } from './preview-source.ts'
import { readFile } from './read-file.ts'
import { reviewAgainstConfig } from './review.ts'

const gridOf = (lines: string[]) => lines.map((line) => line.split(','))
/**
 * Splitting makes each cell a text, so a student number such as 01 keeps its zero, but no cell can
 * contain a comma.
 */
const sheetOf = (...lines: string[]) => utils.aoa_to_sheet(gridOf(lines))
/**
 * The default class spares most tests the issues about a missing class; a test that wants them
 * passes empty options.
 */
const previewOf = (lines: string[], options: PreviewOptions = { className: '五1班' }) =>
  previewSource({ tables: [{ name: '表', grid: gridOf(lines) }] }, options)
/**
 * Row 0 stands for an issue that belongs to no single row.
 */
const codesOf = ({ issues }: FinalFilePreview) => issues.map(({ code, row }) => `${code} ${row}`)

async function readSheets(sheets: WorkSheet[], spoil?: (archive: Buffer) => void) {
  const book = utils.book_new()
  // The first sheet is named after a property that plain objects inherit, so a lookup by sheet
  // name that confuses the two would show up.
  for (const [place, sheet] of sheets.entries())
    utils.book_append_sheet(book, sheet, place ? `表${place}` : 'constructor')
  const archive: Buffer = write(book, { type: 'buffer', bookType: 'xlsx' })
  // Changes the archive in place, so it has to run before the next line copies the bytes into the
  // file.
  spoil?.(archive)
  const file = new File([new Uint8Array(archive)], '成绩.xlsx')
  return readFile(file, await readersFor(file.name), { className: '五1班' })
}

test('a workbook with a header of two merged rows', async () => {
  const sheet = sheetOf('学号,姓名,跳绳,,50米（秒）', ',,成绩,得分,', '01,张三,150,,8.6')
  // C1:D1 puts one project over a result column and a score column, while the other merges run
  // through both header rows. The data therefore starts in row 3.
  sheet['!merges'] = ['A1:A2', 'B1:B2', 'C1:D1', 'E1:E2'].map(utils.decode_range)
  const preview = await readSheets([sheet])
  expect(preview.projects.map(({ name, kind }) => `${name} ${kind}`)).toEqual([
    '跳绳 raw',
    '跳绳 score',
    '50米 raw',
  ])
  expect(preview).toMatchObject({ ok: true, classes: [{ name: '五1班', count: 1 }] })
  // The empty score cell keeps its place among the values as an empty text and is also listed as
  // missing under its key, p2.
  expect(preview.students).toMatchObject([
    {
      name: '张三',
      studentNumber: '01',
      values: [{ raw: '150' }, { raw: '' }, { raw: '8.6' }],
      missingProjects: ['p2'],
      source: { table: 'constructor', row: 3 },
    },
  ])
})

/**
 * The sheet holds one filled cell, but its range claims whatever size is asked for.
 */
const sized = (range: string, more = {}) => ({ ...sheetOf('姓名'), '!ref': range, ...more })

// Two sheets of 2600 rows pass singly and fail together at 5200. CC is column 81. The merge
// A1:CB5000 covers 5000 × 80 = 400,000 cells, exactly the limit, so the two cells of CC1:CC2 go
// over it.
test.each<[message: string, sheets: WorkSheet[]]>([
  ['工作表超过 30 个', Array.from({ length: 31 }, () => sized('A1'))],
  ['工作表超过 5000 行或 80 列', [sized('A1:A2600'), sized('A1:A2600')]],
  ['工作表超过 5000 行或 80 列', [sized('A1:CC1')]],
  ['合并单元格范围异常', [sized('A1:B2', { '!merges': [utils.decode_range('A1:A9000')] })]],
  ['合并单元格过多', [sized('A1:B2', { '!merges': ['A1:CB5000', 'CC1:CC2'].map(utils.decode_range) })]],
])('%s (%#)', (message, sheets) => expect(readSheets(sheets)).rejects.toThrow(message))

test('a small file that unpacks to a large one is not unpacked', async () => {
  const swell = (archive: Buffer) => {
    // Offset 24 of a central directory entry in a zip holds the unpacked size. The packed data
    // stays small, so the refusal has to come from the declared 900 MB.
    archive.writeUInt32LE(900 * 1024 * 1024, archive.indexOf('PK\x01\x02') + 24)
  }
  await expect(readSheets([sheetOf('姓名')], swell)).rejects.toThrow('解压后的成绩表超过 64 MB')
})

test('a file that is too large is not even opened', async () => {
  const file = {
    name: 'a.csv',
    size: 9 * 1024 * 1024,
    // Reading the content fails with another message, which proves that the size is checked first.
    arrayBuffer: () => Promise.reject(new Error('opened')),
  }
  await expect(readFile(file)).rejects.toThrow('文件超过 8 MB')
})

const cell = (textContent: string, rowspan?: number, colspan?: number): HtmlCell => ({
  textContent,
  // An absent span gives null as in a browser, while a span of 0 gives the text 0 and so reaches
  // the range check.
  getAttribute: (name) => ({ rowspan, colspan })[name]?.toString() ?? null,
})

function readWord(tables: HtmlCell[][][]) {
  // The stubbed parser returns these tables for any HTML and any selector, so the empty converter
  // output does not matter.
  const found = tables.map((rows) => ({ rows: rows.map((cells) => ({ cells })) }))
  const readers: FileReaders = {
    docx: { convertToHtml: async () => ({ value: '', messages: ['图片未读取'] }) },
    html: { parseFromString: () => ({ body: null, querySelectorAll: () => found }) },
  }
  return readFile(new File([], '成绩.docx'), readers, { localOnly: true })
}

test('a Word table whose class cell spans its rows', async () => {
  const rows = [
    ['班级', '姓名', '跳绳'],
    ['张三', '150'],
    ['李四', '90'],
  ].map((row) => row.map((text) => cell(text)))
  // The class cell covers both student rows, so the last row has one cell fewer and must be read
  // one column further right.
  rows[1]?.unshift(cell('五1班', 2))
  const preview = await readWord([rows])
  expect(preview).toMatchObject({ ok: true, classes: [{ name: '五1班', count: 2 }] })
  // Under localOnly a missing student number is a warning, which is why the preview is still ok.
  // The converter's own message arrives as SOURCE_WARNING.
  expect(codesOf(preview)).toEqual(['IDENTITY_MISSING 2', 'IDENTITY_MISSING 3', 'SOURCE_WARNING 0'])
})

// In the fourth case a cell of 2 × 80 fills the second row, leaving no room for the cell there. In
// the fifth, 5000 × 80 uses up all allowed cells before the next table adds one.
test.each<[message: string, tables: HtmlCell[][][]]>([
  ['表格超过 30 个', Array.from({ length: 31 }, () => [])],
  ['Word 表格范围超过', [[[cell('', 0)]]]],
  ['Word 表格范围超过', [[[cell('', 1, 2.5)]]]],
  ['Word 表格范围超过', [[[cell('', 2, 80)], [cell('')]]]],
  ['Word 表格合并区域过多', [[[cell('', 5000, 80)]], [[cell('')]]]],
  ['Word 表格超过 5000 行', [[[cell('', 2600)]], [[cell('', 2600)]]]],
])('%s (%#)', (message, tables) => expect(readWord(tables)).rejects.toThrow(message))

test('headers name their project and its kind', () => {
  const { projects } = previewOf([
    '姓名,序号,备注,考试日期,立定跳远 原始成绩,一分钟跳绳,实心球成绩(米),运球(得分),投篮得分（满分10）,__proto__',
  ])
  // The first four headers yield no project, and the Chinese numeral in the fifth project column's
  // neighbour is written as a digit.
  expect(projects.map(({ name, kind }) => `${name} ${kind}`).join()).toBe(
    '立定跳远 raw,1分钟跳绳 raw,实心球 raw,运球 score,投篮 score,__proto__ raw',
  )
})

// Seven title rows push the header to row 8, outside the searched rows. Blank rows still count, so
// the second header is in row 3. A value of -1 is no formula, and the two spellings of class 五1班
// count as one class, which makes the repeated number a duplicate.
test.each<[lines: string[], codes: string[]]>([
  [
    [...Array(7).fill('标题'), '姓名,跳绳'],
    ['HEADER_MISSING 0', 'NO_STUDENT 0', 'NO_PROJECT 0'],
  ],
  [
    ['标题', '', '学号,学籍号,姓名,成绩,跳绳,跳绳成绩', '1,1,张三,1,1,1'],
    ['DUPLICATE_FIELD 3', 'PROJECT_UNNAMED 3', 'DUPLICATE_PROJECT 3'],
  ],
  [
    ['学号,姓名,跳绳', '1,张三,=1+1', '2,李四,-1', '学号,姓名,跳绳', '3,,5'],
    ['FORMULA_LIKE 2', 'REPEATED_HEADER 4', 'NAME_MISSING 5'],
  ],
  [
    ['学号,姓名,跳绳', `1,${'张'.repeat(41)},${'1'.repeat(129)}`, ',李四,'],
    ['FIELD_TOO_LONG 2', 'VALUE_TOO_LONG 2', 'IDENTITY_MISSING 3', 'SCORE_MISSING 3'],
  ],
  [
    ['学号,姓名,班级,跳绳', '12,张三,,1', '12,张三,五(1)班,1', '12,张三,五2班,1'],
    ['IDENTITY_DUPLICATE 3', 'NAME_DUPLICATE 0'],
  ],
  [['学生UID,姓名,班级,跳绳', 'u,张三,五1班,1', 'u,张三,constructor,1'], ['UID_CROSS_CLASS 3']],
])('issues of a table (%#)', (lines, codes) => {
  const preview = previewOf(lines)
  expect([preview.ok, codesOf(preview)]).toEqual([false, codes])
})

test('rows need a class, and reading stops after 5000 students', () => {
  expect(codesOf(previewOf(['学号,姓名,跳绳', '1,张三,1'], {}))).toEqual([
    'CLASS_MISSING 1',
    'CLASS_MISSING_ROW 2',
  ])
  const table = (mark: string) => ({
    grid: gridOf(['学号,姓名,跳绳', ...Array.from({ length: 3000 }, (_, i) => `${mark}${i},${mark}${i},1`)]),
  })
  // The first table gives 3000 students and the second 2000 more in its rows 2 to 2001. Row 2002
  // holds student 5001, who is kept and reported; the third table adds nothing.
  const preview = previewSource({ tables: ['甲', '乙', '丙'].map(table) }, { className: '五1班' })
  expect(preview.issues).toMatchObject([{ code: 'TOTAL_ROW_LIMIT', table: '表格2', row: 2002 }])
  expect(preview.students).toHaveLength(5001)
})

/**
 * The class is spelled in several ways and the batch id is a text here but a number in the list,
 * so matching has to bridge both. The last student's classId contradicts the className.
 */
const config = {
  className: '五年级1班',
  batchId: '7',
  classes: [{ id: 'c1', name: '五(1)班' }],
  students: [
    { classId: 'c1', student_uid: 'u1', student_number: '1', name: '张三' },
    { className: '501班', id: 'u2', studentId: '2', name: '李四' },
    { classId: 'c2', className: '五1班', student_uid: 'u3', student_number: '3', name: '王五' },
  ],
  finalBatches: [
    { id: 7, items: [{ name: '跳绳', criterion: 'measure' }, { name: '笔记' }, { name: '50米' }] },
  ],
}

test('only the roster gives a row a uid', () => {
  const rows = [',1,张三,', ',2,李肆,', ',3,王五,', 'u1,,张三,', ',2,李四,五2班', 'u2,9,李四,']
  const preview = previewOf(['学生UID,学号,姓名,班级,笔记得分', ...rows.map((row) => `${row},18`)])
  const review = reviewAgainstConfig(preview, config)
  expect(review.students.map(({ status, matchedUid }) => `${status} ${matchedUid}`).join()).toBe(
    'matched u1,blocked ,blocked ,blocked u1,blocked u2,blocked ',
  )
  // The review's issues follow those of the preview, so the slice leaves the added ones. A second
  // match or a foreign class blocks a row but keeps its uid; a conflict of number, name or uid
  // leaves it empty.
  expect(codesOf(review).slice(preview.issues.length)).toEqual([
    'STUDENT_IDENTITY_CONFLICT 3',
    'STUDENT_NOT_MATCHED 4',
    'STUDENT_DUPLICATE_MATCH 5',
    'CLASS_OUTSIDE_SELECTION 6',
    'STUDENT_IDENTITY_CONFLICT 7',
  ])
})

test('columns are held against the exam, and a doubtful class matches nobody', () => {
  const preview = previewOf(['学号,姓名,笔记得分,跳绳得分,铅球,50米,50米得分', '1,张三,1,1,1,1,1'])
  const review = reviewAgainstConfig(preview, config)
  expect([preview.ok, review.ok]).toEqual([true, false])
  // The exam expects a measured result where the second column gives a score, does not list the
  // third project, and gets two columns for 50米, both of which are blocked.
  expect(review.projects.map(({ status }) => status)).toEqual(['matched', ...Array(4).fill('blocked')])
  expect(codesOf(review).join()).toBe(
    'PROJECT_SCORE_CONFLICT 0,PROJECT_NOT_MATCHED 0,PROJECT_MULTI_SOURCE 0,PROJECT_MULTI_SOURCE 0',
  )
  const simple = previewOf(['学号,姓名,跳绳', '1,张三,1'])
  expect(reviewAgainstConfig(simple, config).ok).toBe(true)
  // Two listed classes now amount to the same name, so neither is chosen and the student stays
  // unmatched. Batch 8 does not exist, which leaves the project without a counterpart too.
  const twice = { ...config, batchId: '8', classes: [...config.classes, { id: 'c9', name: '五1班' }] }
  expect(codesOf(reviewAgainstConfig(simple, twice)).join()).toBe(
    'CLASS_NOT_FOUND 0,BATCH_NOT_FOUND 0,PROJECT_NOT_MATCHED 0,STUDENT_NOT_MATCHED 2',
  )
})
