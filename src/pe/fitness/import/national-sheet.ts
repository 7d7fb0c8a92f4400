/*
 * Turns a sheet in the national upload layout into fitness records, one for each row with a name.
 * The header is first reduced to a map from column words to positions, and every later read goes
 * through that map by word, so the order of the columns doesn't matter. The grade code is decoded
 * before the class, because reading the class depends on it. A sheet without 姓名 is refused as a
 * whole; a doubtful row is kept and gets warnings instead.
 */
import { withoutBracketed } from '../../../kit/text/brackets.ts'
import { captureExactFileScoreMeta } from '../batch/score-provenance.ts'
import type { FitnessDetailRecord } from '../record.ts'
import { num, strip } from '../sheets/cell-text.ts'
import { COLUMN_ITEMS, ethnicCode, IDENTITY_COLUMNS } from '../sheets/national-columns.ts'
import { cellAt, type Row, sheetRows, type Workbook } from '../sheets/reader.ts'
import { dayOfText, serialOfDay } from '../sheets/serial-days.ts'
import { type ClassReading, classOf, normalizeClass, normGender } from './classes.ts'
import { numericIdWarnings, type Remark } from './remarks.ts'
import type { RowValues } from './row-values.ts'
import { readResult } from './times.ts'

export interface NationalSheetResult {
  records: (FitnessDetailRecord & { _row: number })[]
  warnings: Remark[]
  /** Only when the whole sheet is refused. */
  errors?: string[]
}

/** A row's cell under a column word. */
type Cells = (word: string) => unknown

/** Schools number the grades in more than one way. */
const GRADE_CODES: readonly (readonly [first: number, grades: readonly number[]])[] = [
  [11, [1, 2, 3, 4, 5, 6, 7, 8, 9]],
  [21, [7, 8, 9, 10, 11, 12]],
  [31, [10, 11, 12]],
  [41, [13, 13, 14, 14]],
]

/** The students of a sheet in the layout of the national upload. */
export function parseNationalSheet(workbook: Workbook, sheetName: string): NationalSheetResult {
  const [header = [], ...rows] = sheetRows(workbook, sheetName)
  const columns = columnsOf(header)
  const result: NationalSheetResult = { records: [], warnings: [] }
  if (!columns.has('姓名'))
    return { ...result, errors: ['国家上报表未找到「姓名」列（表头须与国家平台一致）'] }

  for (const [i, cells] of rows.entries()) {
    // The header counts as row 1, so the first row below it (i = 0) is row 2. Rows without a name
    // are skipped but still counted, which keeps later numbers right.
    const row = i + 2
    const cell: Cells = (word) => cellAt(cells, columns.get(word))
    if (strip(cell('姓名')) === '') continue
    const grade = gradeOfCode(num(cell('年级编号')))
    const record = { ...readStudent(cell, grade), _row: row }
    captureExactFileScoreMeta(record)
    result.records.push(record)
    result.warnings.push(
      ...numericIdWarnings(cell('学籍号'), row),
      ...doubtsAbout(record, grade).map((msg) => ({ row, msg })),
    )
  }
  return result
}

function columnsOf(header: Row): Map<string, number> {
  // Bracketed additions go in both ASCII and full-width form, and the prefix match below also
  // tolerates words after the column's name. The leftmost match wins; words found nowhere get no
  // entry.
  const texts = header.map((cell) => withoutBracketed(withoutBracketed(strip(cell), '(', ')'), '（', '）'))
  const found = [...IDENTITY_COLUMNS, ...COLUMN_ITEMS.keys()].map(
    (word) => [word, texts.findIndex((text) => text.startsWith(word))] as const,
  )
  return new Map(found.filter(([, column]) => column >= 0))
}

function gradeOfCode(code: number | null): number | null {
  if (code === null) return null
  // The offset from a row's first code is the index into its grades. Code 23 gives index 12 in the
  // first row, which has none, then index 2 in the second, which is grade 9. A code outside all
  // rows gives null.
  return GRADE_CODES.map(([first, grades]) => grades[code - first]).find(Boolean) ?? null
}

function readStudent(cell: Cells, grade: number | null): FitnessDetailRecord {
  const cls = readClass(cell, grade)
  return {
    student_uid: strip(cell('学籍号')) || null,
    match: { name: strip(cell('姓名')), class_text: cls.text },
    grade: cls.grade,
    class_no: cls.classNo,
    class_text: cls.text,
    gender: normGender(cell('性别')),
    birth_serial: readBirthday(cell('出生日期')),
    ethnic: ethnicCode(num(cell('民族代码'))),
    items: readItems(cell),
    total: { national: {}, city: {}, single: {} },
    flags: ['来源:国家xls'],
  }
}

/** Class names begin with the school's name, so only the grade code says the grade. */
function readClass(cell: Cells, grade: number | null): ClassReading {
  const name = strip(cell('班级名称'))
  const digits = /[一二三四五六七八九](\d+)班?$/.exec(name)?.[1]
  // Digits count only after a Chinese numeral at the end of the name, as in 七12班, which gives 12.
  // Without a grade the number is kept and the name serves as the text.
  if (digits) return grade ? classOf(grade, digits) : { grade, classNo: Number(digits), text: name }
  const entry = strip(cell('班级编号') || '') || name
  return normalizeClass(entry, grade, { nationalGradeCode: true }) ?? { grade, classNo: null, text: name }
}

function readBirthday(cell: unknown): number | null {
  const day = dayOfText(String(cell ?? ''))
  // A numeric cell is taken as a day serial as it stands; only otherwise is the parsed date text
  // used.
  return num(cell) ?? (day === null ? null : serialOfDay(day))
}

function readItems(cell: Cells): RowValues['items'] {
  const items: RowValues['items'] = { height_cm: { raw: null }, weight_kg: { raw: null } }
  for (const [word, item] of COLUMN_ITEMS) {
    const raw = readResult(item, cell(word))
    // Unread items stay absent, except height and weight, which keep the null set above.
    if (raw !== null) items[item] = { raw }
  }
  return items
}

function doubtsAbout({ class_no, items = {} }: FitnessDetailRecord, grade: number | null): string[] {
  const doubts: string[] = []
  if (!grade) doubts.push('年级编号缺失或无法识别，学段与应测项目需核对；请确认年级编号后再判分或上报')
  if (!class_no) doubts.push('班级信息缺失或无法识别，请核对本行所属班级，避免关联到其他班学生')
  if (Object.values(items).every(({ raw }) => raw == null)) {
    doubts.push('未录入体测原始成绩，本行保留待补录；未测不等于0分')
  }
  return doubts
}
