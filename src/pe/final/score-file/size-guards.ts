/*
 * Wraps the file readers so that an oversized workbook or Word document ends in a thrown error
 * with a message for the user. Archives are checked before they are unpacked; afterwards the
 * workbook or the converted HTML is measured by the ranges and spans it claims. Rows and merged
 * cells are summed over the whole file, so many moderate tables cannot add up past the limits.
 */
import type {
  CellRange,
  FileReaders,
  HtmlCell,
  HtmlParser,
  HtmlTable,
  SheetUtilities,
  Workbook,
} from '../../standard-file/collaborators.ts'
import { unreadableText } from '../../standard-file/unreadable.ts'
import { NO_HTML_PARSER } from '../../standard-file/word-tables.ts'
import { checkZipSize, isZip, type ZipLimits } from '../../standard-file/zip-size.ts'
import { MOST_COLUMNS, MOST_ROWS, MOST_TABLES } from './limits.ts'

const MOST_MERGES = 5000
const MOST_CELLS = MOST_ROWS * MOST_COLUMNS
const ZIP_LIMITS: ZipLimits = {
  entries: 2000,
  bytes: 64 * 1024 * 1024,
  refusals: {
    noArchive: unreadableText(),
    brokenDirectory: unreadableText(),
    tooManyEntries: '文件内容过多，请拆分后再导入',
    tooLarge: '解压后的成绩表超过 64 MB，请拆分后再导入',
  },
}

const TOO_MANY_MERGES = '合并单元格过多，请整理文件后再导入'

/** The same readers, but they refuse what is too large before it becomes a grid. A small file can claim any size. */
export function withSizeGuards({ spreadsheet, docx, html }: FileReaders): FileReaders {
  // A reader that was not supplied stays undefined, so its absence remains visible to the caller.
  return {
    spreadsheet: spreadsheet && {
      utils: spreadsheet.utils,
      read(content, options) {
        // The archive check reads bytes, so string content skips it and is held to the workbook
        // limits alone.
        if (typeof content !== 'string') guardArchive(content)
        const workbook = spreadsheet.read(content, options)
        guardWorkbook(workbook, spreadsheet.utils)
        return workbook
      },
    },
    docx: docx && {
      async convertToHtml(file) {
        guardArchive(new Uint8Array(file.arrayBuffer))
        const converted = await docx.convertToHtml(file)
        // The HTML is parsed here just to be measured; the converter's result is passed on
        // unchanged.
        guardDocxHtml(converted.value, html)
        return converted
      },
    },
    html,
  }
}

function guardArchive(file: Uint8Array): void {
  if (isZip(file)) checkZipSize(file, ZIP_LIMITS)
}

function guardWorkbook({ SheetNames, Sheets }: Workbook, utils: SheetUtilities): void {
  if (SheetNames.length > MOST_TABLES) throw new Error('工作表超过 30 个，请分文件导入')
  let rows = 0
  let mergedCells = 0
  for (const sheet of SheetNames.map((name) => Sheets[name])) {
    if (!sheet?.['!ref']) continue
    const { height, width } = sizeOf(utils.decode_range(sheet['!ref']))
    // A range that runs backwards must not make room for the next sheet.
    rows += Math.max(height, 0)
    // Rows add up over the sheets, while width is judged sheet by sheet.
    if (rows > MOST_ROWS || width > MOST_COLUMNS)
      throw new Error('工作表超过 5000 行或 80 列，请拆分后再导入')
    const merges = sheet['!merges'] ?? []
    if (!Array.isArray(merges) || merges.length > MOST_MERGES) throw new Error(TOO_MANY_MERGES)
    for (const area of merges) {
      // Overlapping areas are each counted in full.
      mergedCells += cellsOfMerge(area)
      if (mergedCells > MOST_CELLS) throw new Error(TOO_MANY_MERGES)
    }
  }
}

function cellsOfMerge(area: CellRange): number {
  // A malformed area yields undefined corners, which fail the integer test and lead to the message
  // below instead of a TypeError.
  const corners = [area?.s?.r, area?.s?.c, area?.e?.r, area?.e?.c]
  if (corners.every((index) => Number.isInteger(index) && index >= 0)) {
    const { height, width } = sizeOf(area)
    if (isFromOneTo(height, MOST_ROWS) && isFromOneTo(width, MOST_COLUMNS)) return height * width
  }
  throw new Error('合并单元格范围异常，请整理文件后再导入')
}

function sizeOf({ s, e }: CellRange): { height: number; width: number } {
  // Both ends belong to the range, so rows 0 to 1 have height 2.
  return { height: e.r - s.r + 1, width: e.c - s.c + 1 }
}

function guardDocxHtml(html: string, parser: HtmlParser | undefined): void {
  if (!parser) throw new Error(NO_HTML_PARSER)
  const tables = Array.from(parser.parseFromString(html, 'text/html').querySelectorAll('table'))
  if (tables.length > MOST_TABLES) throw new Error('表格超过 30 个，请分文件导入')
  let rows = 0
  let cells = 0
  for (const table of tables) {
    let height = table.rows.length
    for (const block of blocksOf(table)) {
      // The blocks are produced one at a time, so a refusal here stops the walk through the table.
      cells += block.cells
      if (cells > MOST_CELLS) throw new Error('Word 表格合并区域过多，请整理文件后再导入')
      // A rowspan can reach below the last row: a single row with a span of 2600 counts as 2600
      // rows.
      height = Math.max(height, block.bottom)
    }
    rows += height
    if (rows > MOST_ROWS) throw new Error('Word 表格超过 5000 行，请分文件导入')
  }
}

/** Walks a table as the table reader lays it out, but remembers only how far down each column is taken. */
function* blocksOf(table: HtmlTable): Generator<{ cells: number; bottom: number }> {
  // Holds, for each column, the first row that is free again.
  const takenUntil: number[] = []
  for (const [top, row] of Array.from(table.rows).entries()) {
    let left = 0
    for (const cell of Array.from(row.cells)) {
      // A cell in row 0 with rowspan 2 sets 2 for its column: row 1 skips that column because 2 >
      // 1, and row 2 may use it again.
      while ((takenUntil[left] ?? 0) > top) left++
      const height = spanOf(cell, 'rowspan', MOST_ROWS - top)
      // The span is checked before the loop below runs over it. At column 80 the room is 0, so
      // even a width of 1 is refused.
      const width = spanOf(cell, 'colspan', MOST_COLUMNS - left)
      const bottom = top + height
      for (let column = left; column < left + width; column++) {
        // A wide cell may run across a column that an earlier cell holds further down, and that
        // longer claim must survive.
        takenUntil[column] = Math.max(takenUntil[column] ?? 0, bottom)
      }
      left += width
      yield { cells: height * width, bottom }
    }
  }
}

function spanOf(cell: HtmlCell, name: 'rowspan' | 'colspan', room: number): number {
  // A missing or empty attribute means 1. The text 0 is not empty, so it becomes the number 0 and
  // is refused, as are fractions and words.
  const span = Number(cell.getAttribute(name) || 1)
  if (!isFromOneTo(span, room)) throw new Error('Word 表格范围超过 5000 行或 80 列，请整理文件后再导入')
  return span
}

function isFromOneTo(value: number, most: number): boolean {
  return Number.isInteger(value) && value >= 1 && value <= most
}
