/*
 * Reads the tables of a file in order into one shared state of projects, students, issues and a
 * roll of who was seen. For each table it checks the size, finds the header, reads the columns and
 * then the rows. Problems are collected as issues instead of thrown, so a teacher sees them
 * together with whatever could be read. Checks that need the whole file come last, just before the
 * verdict in ok is drawn from the issues.
 */
import { listOf, trimmed } from '../../../kit/plain-data.ts'
import type { Grid } from '../../standard-file/source.ts'
import { lineOf } from '../scoring/values.ts'
import { fieldOf } from './column-labels.ts'
import { createFileRoll, type FileRoll } from './file-roll.ts'
import { LONGEST, MOST_COLUMNS, MOST_ROWS, MOST_TABLES } from './limits.ts'
import {
  errorAt,
  type FinalFilePreview,
  type FinalImportIssue,
  hasNoError,
  type Place,
  type PreviewOptions,
  WHOLE_FILE,
  warningAt,
} from './preview.ts'
import { readStudentRow } from './student-row.ts'
import { type Columns, headerAt, readColumns } from './table-header.ts'

/** As much of the table reader's result as a preview needs. */
export interface ReadTables {
  tables: readonly { name?: string; grid?: readonly unknown[] }[]
  warnings?: readonly string[]
}

/** What has been found so far, while the tables are read one after the other. */
interface Reading extends Pick<FinalFilePreview, 'projects' | 'students' | 'issues'> {
  options: PreviewOptions
  roll: FileRoll
}

const MOST_SOURCE_WARNINGS = 30

/** The projects, students and issues of tables that are already read. */
export function previewSource(source: ReadTables, options: PreviewOptions = {}): FinalFilePreview {
  // A missing reader result is a failure of the program, not of the file, so it throws instead of
  // becoming an issue.
  if (!Array.isArray(source?.tables)) throw new Error('期末表格读取组件未就绪')
  const { tables, warnings = [] }: ReadTables = source
  const className = trimmed(options.className)
  const reading: Reading = {
    options: { ...options, className },
    roll: createFileRoll(),
    projects: [],
    students: [],
    issues: fileIssues(tables.length, className),
  }
  // Past the limit the first 30 tables are still previewed; the TABLE_LIMIT error from fileIssues
  // already keeps ok false.
  for (const [place, table] of tables.slice(0, MOST_TABLES).entries()) {
    // The list passes the limit by one when readTable stops, at 5001 students, and no further
    // table is opened.
    if (reading.students.length > MOST_ROWS) break
    const name = lineOf(table?.name).slice(0, LONGEST.title) || `表格${place + 1}`
    const ending = readTable(reading, name, listOf(table?.grid))
    if (ending) reading.issues.push(ending)
  }

  const { projects, students, issues, roll } = reading
  // Namesakes can be spread over several tables, so the roll is asked after the loop.
  issues.push(...roll.namesakeWarnings(), ...warnings.slice(0, MOST_SOURCE_WARNINGS).map(sourceWarning))
  if (students.length === 0) issues.push(errorAt(WHOLE_FILE, 'NO_STUDENT', '没有读到学生成绩行'))
  if (projects.length === 0) issues.push(errorAt(WHOLE_FILE, 'NO_PROJECT', '没有读到成绩项目'))
  return {
    ok: hasNoError(issues),
    projects,
    students,
    classes: roll.classes(),
    issues,
    tableCount: tables.length,
  }
}

function fileIssues(tableCount: number, className: string): FinalImportIssue[] {
  const issues: FinalImportIssue[] = []
  if (className.length > LONGEST.identity)
    issues.push(errorAt(WHOLE_FILE, 'CLASS_TOO_LONG', '所选班级名称过长'))
  if (tableCount === 0) issues.push(errorAt(WHOLE_FILE, 'NO_TABLE', '文件中没有可识别的表格'))
  if (tableCount > MOST_TABLES) issues.push(errorAt(WHOLE_FILE, 'TABLE_LIMIT', '表格过多，请分文件导入'))
  return issues
}

function sourceWarning(text: string): FinalImportIssue {
  return warningAt(WHOLE_FILE, 'SOURCE_WARNING', trimmed(text).slice(0, LONGEST.warning))
}

/** Gives the issue at which the reading of the table ended early, if it did. */
function readTable(reading: Reading, table: string, rows: readonly unknown[]): FinalImportIssue | undefined {
  const errorIn = (row: number, code: string, message: string) => errorAt({ table, row }, code, message)
  // A blank table, such as an unused sheet, is passed over without an issue.
  if (!rows.some((row) => listOf(row).some(trimmed))) return undefined
  const grid = gridOf(rows)
  if (!grid) return errorIn(0, 'TABLE_SIZE', '表格超出 5000 行或 80 列，请拆分后再导入')
  const header = headerAt(grid)
  if (!header) return errorIn(0, 'HEADER_MISSING', '未找到“姓名”和项目列，请核对表头')

  // The number of projects so far goes along so that keys run on through the file: after a table
  // with p1 to p3, the next begins at p4.
  const columns = readColumns(header.labels, { table, row: header.row }, reading.projects.length)
  reading.issues.push(...columns.issues)
  reading.projects.push(...columns.projects.map(({ project }) => project))
  // Issues and projects are recorded before this exit, so the preview still shows what the header
  // did offer.
  if (!columns.fields.has('name') || columns.projects.length === 0) {
    return errorIn(header.row, 'COLUMNS_MISSING', '缺少姓名或可用项目列')
  }
  // Rows are read all the same, but the error keeps the preview from being ok.
  if (!columns.fields.has('className') && !reading.options.className) {
    reading.issues.push(errorIn(header.row, 'CLASS_MISSING', '缺少班级列；请在导入时明确选择班级'))
  }
  for (const [place, cells] of grid.entries()) {
    // Blank rows are skipped yet still counted in place, so the reported row stays true to the
    // table: place 3 is row 4.
    if (place < header.dataStart || !cells.some(Boolean)) continue
    readRow(reading, cells, columns, { table, row: place + 1 })
    if (reading.students.length > MOST_ROWS) {
      return errorIn(place + 1, 'TOTAL_ROW_LIMIT', '整份文件超过 5000 名学生，请拆分后再导入')
    }
  }
  return undefined
}

/**
 * The rows with each cell on one line, for no transfer takes a line break; nothing when they are too many, too long
 * or no rows at all.
 */
function gridOf(rows: readonly unknown[]): Grid | undefined {
  // Both limits are inclusive, and header rows count: 5000 rows with 80 cells pass, 5001 rows do
  // not.
  const fits =
    rows.length <= MOST_ROWS && rows.every((row) => Array.isArray(row) && row.length <= MOST_COLUMNS)
  // Array.from also visits the holes of a sparse array, which every passes over, so none remain in
  // the grid.
  return fits ? Array.from(rows, (row) => Array.from(listOf(row), lineOf)) : undefined
}

function readRow(reading: Reading, cells: readonly string[], columns: Columns, place: Place): void {
  const { student, issues } = readStudentRow(cells, columns, place, reading.options)
  // A name cell that itself reads 姓名 is a header printed again. This must come before the roll, or
  // several of them would count as namesakes.
  if (fieldOf(student.name) === 'name') {
    reading.issues.push(warningAt(place, 'REPEATED_HEADER', '跳过重复表头'))
    return
  }
  reading.issues.push(...issues, ...reading.roll.enter(student))
  reading.students.push(student)
}
