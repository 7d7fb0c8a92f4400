import { entryOf, isSet } from '../../../kit/plain-data.ts'
import { BMI_MAP, GRADE_MAP } from '../items.ts'
import { strip } from '../sheets/cell-text.ts'
import { type Row, sheetHeadRows, type Workbook } from '../sheets/reader.ts'
import { aliasOf, NAME_RE } from './header-words.ts'

const ROWS = 8
const COLUMNS = 30
const LONGEST_CELL = 24
const SHARE_OF_NAMES = 0.8

const IDENTIFYING_NUMBER = /^G?\d{6,}|[A-Za-z]\d{10,}/

/** The headers and the shape of a workbook, without names and numbers: what may be sent out for a header map. */
export function aiSheetText(workbook: Workbook): string {
  return workbook.SheetNames.flatMap((name) => {
    const rows = sheetHeadRows(workbook, name, ROWS).map((row) => row.slice(0, COLUMNS))
    return rows.length > 0 ? [[`【工作表】${name}`, ...maskedLines(rows)].join('\n')] : []
  }).join('\n\n')
}

function maskedLines(rows: readonly Row[]): string[] {
  const namesFrom = Array.from({ length: COLUMNS }, (_, column) =>
    firstNameRow(rows.map((row) => row[column])),
  )
  return rows.map((row, i) => {
    const texts = row.map((cell, column) => {
      if (!isSet(cell)) return ''
      return i >= (namesFrom[column] ?? ROWS) ? `学生${i}` : shortened(String(cell))
    })
    return texts.join(' | ')
  })
}

/** The row from which on a column holds names: by their look, or because a cell above says so. */
function firstNameRow(column: readonly unknown[]): number | undefined {
  const filled = column.slice(1).filter(isSet)
  const names = filled.filter(looksLikeName).length
  if (names >= 2 && names / filled.length >= SHARE_OF_NAMES) return 1
  const header = column.findIndex((cell) => strip(cell).includes('姓名'))
  return header >= 0 ? header + 1 : undefined
}

function looksLikeName(cell: unknown): boolean {
  const text = strip(cell)
  return NAME_RE.test(text) && !aliasOf(text) && !entryOf(GRADE_MAP, text) && !entryOf(BMI_MAP, text)
}

function shortened(text: string): string {
  if (IDENTIFYING_NUMBER.test(text.trim())) return 'ID'
  return text.length > LONGEST_CELL ? `${text.slice(0, LONGEST_CELL)}…` : text
}
