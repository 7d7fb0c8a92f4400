import { clamp } from '../../../kit/numbers.ts'
import { entryOf, type Fields } from '../../../kit/plain-data.ts'

export interface Workbook {
  SheetNames: readonly string[]
  Sheets: Fields
}

/** Raw cells, counted from the first used row and column of their sheet. */
export type Row = readonly unknown[]

/** First and last cell, by row and column. */
interface Range {
  s: { r: number; c: number }
  e: { r: number; c: number }
}

interface Sheet {
  '!ref'?: string
  '!merges'?: readonly Range[]
}

/** What is needed of a spreadsheet library. */
export interface SpreadsheetLibrary {
  utils: {
    sheet_to_json(sheet: unknown, options: { header: 1; raw: true; defval: null; range?: Range }): unknown[][]
    decode_range(address: string): Range
  }
}

/** Six rows that may be the header, one of sub-heads and fifty of students. */
const HEAD_ROWS = 57

const RAW_CELLS = { header: 1, raw: true, defval: null } as const

let library = (globalThis as { XLSX?: SpreadsheetLibrary }).XLSX

/** Hands over the spreadsheet library; until then the one that the page loaded before serves. */
export function setXLSX(loaded: SpreadsheetLibrary): void {
  library = loaded
}

/** A sheet's rows of raw cells, empty ones null; no rows when the workbook lacks the sheet. */
export function sheetRows(workbook: Workbook, name: string): unknown[][] {
  const sheet = sheetOf(workbook, name)
  return sheet ? utils().sheet_to_json(sheet, RAW_CELLS) : []
}

/** Only the first rows, 57 at most, however long the sheet is. */
export function sheetHeadRows(workbook: Workbook, name: string, count?: number): unknown[][] {
  const sheet = sheetOf(workbook, name)
  if (!sheet?.['!ref']) return []
  const { s, e } = utils().decode_range(sheet['!ref'])
  const rows = clamp(count || HEAD_ROWS, 1, HEAD_ROWS)
  const range = { s, e: { r: Math.min(e.r, s.r + rows - 1), c: e.c } }
  return utils().sheet_to_json(sheet, { ...RAW_CELLS, range })
}

/** Whether cells of this column of the rows are merged with cells below them. */
export function isMergedDownwards(workbook: Workbook, name: string, column: number): boolean {
  const { '!ref': used, '!merges': merges = [] } = sheetOf(workbook, name) ?? {}
  if (!used) return false
  const inSheet = utils().decode_range(used).s.c + column
  return merges.some(({ s, e }) => s.c <= inSheet && inSheet <= e.c && e.r > s.r)
}

/** The cell of a column that a sheet may lack; null for an empty one. */
export function cellAt(row: Row | undefined, column: number | undefined): unknown {
  return column === undefined ? null : (row?.[column] ?? null)
}

const sheetOf = (workbook: Workbook, name: string) => entryOf(workbook.Sheets, name) as Sheet | undefined

function utils(): SpreadsheetLibrary['utils'] {
  if (!library) throw new Error('spreadsheet library not loaded')
  return library.utils
}
