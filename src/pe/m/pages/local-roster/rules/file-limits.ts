/*
 * Reads a chosen file into a `RosterReview` while holding the work within fixed limits. The size
 * of the file is checked first, then the unpacked size a ZIP declares, then the extent of its
 * tables, and only then are rows judged by `parse`. The table limits are slipped in by wrapping
 * the spreadsheet reader and the Word converter, so they apply inside `readTables`, between
 * opening the file and taking its cells. Each breach throws a message for the teacher, whereas
 * faults in single rows come back as issues.
 */
import type {
  CellRange,
  DocxConverter,
  FileReaders,
  HtmlCell,
  HtmlParser,
  HtmlTable,
  SheetUtilities,
  SpreadsheetReader,
  Workbook,
} from '../../../../standard-file/collaborators.ts'
import { type ChosenFile, fileKindOf, readFile as readTables } from '../../../../standard-file/read-file.ts'
import { checkZipSize, isZip, type ZipLimits } from '../../../../standard-file/zip-size.ts'
import { MOST_COLUMNS, MOST_ROWS, MOST_TABLES, type RosterReview } from './rows.ts'
import { parse } from './table-check.ts'

export interface RosterFile extends ChosenFile {
  size: number
}

const LARGEST_BYTES = 2 * 1024 * 1024
const ZIP_LIMITS: ZipLimits = {
  entries: 200,
  bytes: 16 * 1024 * 1024,
  refusals: {
    noArchive: '压缩文件结构异常，请重新导出名单',
    brokenDirectory: '压缩文件目录异常，请重新导出名单',
    tooManyEntries: '文件内容过多，请拆分名单',
    tooLarge: '解压后的名单文件超过 16 MB，请拆分后导入',
  },
}
/** 2000 students, and a header on each of 20 tables. */
const MOST_ROWS_IN_ALL = 2020

/** The students in a chosen file. Each limit is applied before the work that would grow with it. */
export async function readFile(
  file: RosterFile | undefined,
  { spreadsheet, docx, html }: FileReaders,
  fallbackClass = '',
): Promise<RosterReview> {
  if (!file || file.size > LARGEST_BYTES) throw new Error('请选择不超过 2 MB 的名单文件')
  // Read once; `readTables` below is handed this same buffer, so what was checked is what gets
  // parsed.
  const content = await file.arrayBuffer()
  const bytes = new Uint8Array(content)
  const kind = fileKindOf(file.name)
  // The content counts as well as the name: a ZIP called a.xls is checked too, and an .xlsx that
  // is no ZIP is refused here.
  if (kind === 'xlsx' || kind === 'docx' || isZip(bytes)) checkZipSize(bytes, ZIP_LIMITS)
  const readers = {
    spreadsheet: spreadsheet && limitedSpreadsheet(spreadsheet),
    docx: docx && html ? limitedDocx(docx, html) : docx,
    html,
  }
  return parse(
    await readTables({ name: file.name, arrayBuffer: async () => content }, readers),
    fallbackClass,
  )
}

function limitedSpreadsheet(reader: SpreadsheetReader): SpreadsheetReader {
  return {
    utils: reader.utils,
    read(content, options) {
      const workbook = reader.read(content, options)
      checkWorkbook(workbook, reader.utils)
      return workbook
    },
  }
}

function checkWorkbook({ SheetNames, Sheets }: Workbook, utils: SheetUtilities): void {
  if (SheetNames.length > MOST_TABLES) throw new Error('工作表超过 20 张，请分文件导入')
  let rows = 0
  for (const name of SheetNames) {
    const sheet = Sheets[name]
    // A sheet without `!ref` has no used cells and adds nothing to the total.
    if (!sheet?.['!ref']) continue
    const used = utils.decode_range(sheet['!ref'])
    // Both ends belong to the range: A1:A1000 runs from row 0 to row 999 and counts 1000.
    rows += used.e.r - used.s.r + 1
    if (isTooLarge(used) || rows > MOST_ROWS_IN_ALL)
      throw new Error('名单表格超过 2000 行或 40 列，请分批导入')
    // A merged area must also end within the used range, even if it is small.
    if (sheet['!merges']?.some((area) => isTooLarge(area) || area.e.r > used.e.r || area.e.c > used.e.c)) {
      throw new Error('合并单元格范围过大，请整理文件后再导入')
    }
  }
}

/**
 * The difference is one less than the count, hence `>=`: A1:A1000 gives 999 and passes, A1:A1001
 * gives 1000 and does not.
 */
const isTooLarge = ({ s, e }: CellRange) => e.r - s.r >= MOST_ROWS || e.c - s.c >= MOST_COLUMNS

function limitedDocx(converter: DocxConverter, html: HtmlParser): DocxConverter {
  return {
    async convertToHtml(file) {
      const converted = await converter.convertToHtml(file)
      // Parsed here only to be measured; the converter's result is passed on unchanged.
      checkWordTables(
        Array.from(html.parseFromString(converted.value, 'text/html').querySelectorAll('table')),
      )
      return converted
    },
  }
}

function checkWordTables(tables: readonly HtmlTable[]): void {
  if (tables.length > MOST_TABLES) throw new Error('Word 表格超过 20 张，请分文件导入')
  let total = 0
  for (const { rows } of tables) {
    total += rows.length
    if (rows.length > MOST_ROWS || total > MOST_ROWS_IN_ALL)
      throw new Error('Word 名单超过 2000 行，请分批导入')
    for (const { cells } of Array.from(rows)) {
      if (cells.length > MOST_COLUMNS) throw new Error('Word 名单超过 40 列，请整理文件后再导入')
      if (Array.from(cells).some(spansTooFar)) throw new Error('Word 合并单元格范围过大，请整理文件后再导入')
    }
  }
}

/**
 * A cell without the attribute gives null, which `Number` turns into 0, so ordinary cells pass. A
 * `colspan` of 40 passes and 41 does not.
 */
const spansTooFar = (cell: HtmlCell) =>
  Number(cell.getAttribute('rowspan')) > MOST_ROWS || Number(cell.getAttribute('colspan')) > MOST_COLUMNS
