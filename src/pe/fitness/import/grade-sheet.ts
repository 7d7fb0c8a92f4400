/*
 * Turns one sheet into student records, errors and warnings. The layout comes first: a map of
 * columns and the row where students begin, taken from the caller, the district's template or the
 * generic reader. The rows are then read in order, because a class in a merged cell is carried
 * down to the rows below it. A sheet with fewer than two rows or without a name column is refused
 * as a whole, while a row that cannot be placed adds an error and the rest go on.
 */
import { isBlank } from '../../../kit/plain-data.ts'
import { captureExactFileScoreMeta } from '../batch/score-provenance.ts'
import { entriesOf } from '../items.ts'
import type { FitnessDetailRecord } from '../record.ts'
import { strip } from '../sheets/cell-text.ts'
import { cellAt, isMergedDownwards, type Row, sheetRows, type Workbook } from '../sheets/reader.ts'
import { GRADE_SHEET } from '../sheets/score-sheets.ts'
import { gradeFromText, normGender } from './classes.ts'
import { buildHeaderMapGeneric } from './generic-header-map.ts'
import { buildHeaderMap, type HeaderMap } from './header-map.ts'
import { numericIdWarnings, type Remark } from './remarks.ts'
import { type GradeOptions, type Placement, placeRow, sheetGradeOf } from './row-placement.ts'
import { type RowValues, valueReader } from './row-values.ts'

export interface GradeSheetOptions extends GradeOptions {
  /** A whole map from elsewhere; only the columns that it names are read. */
  colOf?: HeaderMap | undefined
  /**
   * Counted from 0. With this, headerMode and colOf all left out, the sheet is read as the
   * district's template.
   */
  headerRow?: number | null | undefined
  /**
   * Decides where students begin only together with colOf; otherwise the sub-heads that are found
   * decide.
   */
  headerMode?: 'two' | 'single' | undefined
}

/** A student, with notes on how the row was read. */
export type GradeSheetRecord = FitnessDetailRecord &
  Placement & { _row: number; _classRaw: string; _filledItems: number }

export interface GradeSheetResult {
  records: GradeSheetRecord[]
  /** A text refuses the whole sheet; a remark names a row that made no record. */
  errors: (string | Remark)[]
  warnings: Remark[]
  grade: number | null
  colOf: HeaderMap
}

const UNKNOWN_HEADERS_NAMED = 6

/** The students of a district sheet or, with the options that the probe found, of another school's layout. */
export function parseGradeSheet(
  workbook: Workbook,
  sheetName: string,
  options: GradeSheetOptions = {},
): GradeSheetResult {
  const rows = sheetRows(workbook, sheetName)
  if (rows.length < 2) return refusal(`sheet ${sheetName} 行数不足`, {})
  const { colOf, start } = layoutOf(rows, options)
  if (colOf.name == null) return refusal(`sheet ${sheetName} 未找到姓名列（可用 🤖 AI 认表头）`, colOf)

  const sheet = sheetGradeOf(sheetName, options)
  const result: GradeSheetResult = {
    records: [],
    errors: [],
    warnings: unknownHeaderWarnings(colOf),
    grade: sheet.confirmed ?? sheet.base,
    colOf,
  }
  const merged = colOf.cls != null && isMergedDownwards(workbook, sheetName, colOf.cls)
  // Settled before the loop, since it takes the whole class column to tell how a number in it is
  // meant.
  const gradeFirst = writesGradeFirst(sheetName, rows, colOf, start)
  const valuesOf = valueReader(colOf)
  let classAbove = ''
  let inherited = 0

  for (const [i, cells] of rows.slice(start).entries()) {
    // The row number as a spreadsheet shows it, from 1: with start 2, the second row of students
    // is 2 + 1 + 1 = 4.
    const row = start + i + 1
    const name = strip(cellAt(cells, colOf.name))
    if (name === '' && !cells.every(isBlank)) {
      result.warnings.push({ row, msg: '这一行有内容但读不到姓名，未建人——请补上姓名后重新导入' })
    }
    if (name === '' || name === '姓名') continue

    const written = String(cellAt(cells, colOf.cls) ?? '')
    // In a merged column a blank cell keeps the class above and is counted. In any other column it
    // clears classAbove, so that a student without a class does not get the neighbour's.
    if (!isBlank(written) || !merged) classAbove = written
    else if (classAbove !== '') inherited += 1
    const cls = colOf.cls == null ? undefined : classAbove
    const placement = placeRow(sheet, {
      cls,
      ownGrade: gradeFromText(cellAt(cells, colOf.grade)),
      gradeFirst,
    })
    if (!placement) {
      result.errors.push({ row, msg: '班级为空' })
      continue
    }

    // The uid gets one leading G whether or not the file wrote it: 2016 and G2016 both give G2016,
    // and a blank id gives null.
    const id = cellAt(cells, colOf.sid)
    const values = valuesOf(cells)
    const record: GradeSheetRecord = {
      student_uid: id && strip(id) ? `G${strip(id).replace(/^G/, '')}` : null,
      match: { name, class_text: placement.class_text },
      ...placement,
      gender: normGender(cellAt(cells, colOf.gender)),
      ...values,
      flags: [],
      _row: row,
      _classRaw: isBlank(written) ? '' : written,
      _filledItems: filledItems(values),
    }
    captureExactFileScoreMeta(record)
    result.records.push(record)
    result.warnings.push(...numericIdWarnings(id, row))
  }

  if (inherited > 0) {
    const msg = `班级列是合并单元格，已把上一行班级向下补全 ${inherited} 行——请抽查核对`
    result.warnings.push({ row: null, msg })
  }
  return result
}

function layoutOf(rows: readonly Row[], options: GradeSheetOptions): { colOf: HeaderMap; start: number } {
  const headerRow = options.headerRow ?? 0
  if (options.colOf)
    return { colOf: options.colOf, start: headerRow + (options.headerMode === 'two' ? 2 : 1) }
  if (options.headerRow == null && !options.headerMode)
    return { colOf: buildHeaderMap(rows[0], rows[1]), start: 2 }
  const { colOf, anyTwo } = buildHeaderMapGeneric(rows, headerRow)
  // With the header in row 0, students begin at index 2 if any group has sub-heads, else at 1.
  return { colOf, start: headerRow + (anyTwo ? 2 : 1) }
}

/** The district's report writes class 1 of grade 1 as "11", which in any other sheet is class 11. */
function writesGradeFirst(sheetName: string, rows: readonly Row[], colOf: HeaderMap, start: number): boolean {
  const grade = GRADE_SHEET.get(sheetName)
  const isReport = rows.slice(0, start).some((row) => strip(cellAt(row, colOf.sid)) === '学籍辅号')
  if (!isReport || (grade !== 1 && grade !== 2)) return false
  // For grade 1 this fits 11 to 19 and 110 to 199. A single 10 or 21 in the column fails, and then
  // no row is read grade first.
  const form = new RegExp(`^${grade}[1-9]\\d?$`)
  const classes = rows.slice(start).map((row) => strip(cellAt(row, colOf.cls)))
  // Blank cells and texts that are not all digits do not count against the form.
  return classes.every((text) => form.test(text) || !/^\d+$/.test(text))
}

function unknownHeaderWarnings({ __unmappedCols: unknown = [] }: HeaderMap): Remark[] {
  if (unknown.length === 0) return []
  const named = unknown
    .slice(0, UNKNOWN_HEADERS_NAMED)
    .map(({ col, header }) => `第${col + 1}列「${header}」`)
  // With seven unknown headers the message counts 7, names six and ends the list with 等.
  const list = named.join('、') + (unknown.length > named.length ? ' 等' : '')
  const msg = `有 ${unknown.length} 个列头认不出项目，已跳过这些列：${list}——请核对这些列的数据是否齐全`
  return [{ row: 1, msg }]
}

function filledItems({ items }: RowValues): number {
  // A raw value of 0 counts as filled; an item that has only a score does not.
  return entriesOf(items).filter(([item, value]) => item !== 'rope_skip_bonus' && value.raw != null).length
}

function refusal(error: string, colOf: HeaderMap): GradeSheetResult {
  return { records: [], errors: [error], warnings: [], grade: null, colOf }
}
