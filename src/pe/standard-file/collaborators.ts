import type { CellValue } from './source.ts'

/**
 * Those who know the file formats. They are handed in with each read, so that an importer can wrap them in
 * limits of its own and no core contains a library. `readers.ts` gives the real ones.
 */
export interface FileReaders {
  spreadsheet?: SpreadsheetReader | undefined
  docx?: DocxConverter | undefined
  html?: HtmlParser | undefined
}

export interface SpreadsheetReader {
  read(content: Uint8Array | string, options: WorkbookOptions): Workbook
  utils: SheetUtilities
}

export interface WorkbookOptions {
  type: 'array' | 'string'
  /** Keeps each cell's number-format code. */
  cellNF: true
  /** Gives each cell its display text. */
  cellText: true
  /** Keeps the cells of a text as they are written. */
  raw?: true
}

export interface SheetUtilities {
  decode_range(reference: string): CellRange
  encode_cell(position: CellPosition): string
  format_cell(cell: SheetCell): string
}

export interface Workbook {
  SheetNames: string[]
  Sheets: Record<string, Sheet>
}

export interface Sheet {
  /** The used range, as "B3:F20". */
  '!ref'?: string
  '!merges'?: CellRange[]
  /** A `SheetCell` under its A1 address. */
  [address: string]: unknown
}

export interface SheetCell {
  /** The value. */
  v?: CellValue | null
  /** The display text. */
  w?: string
  /** The number-format code. */
  z?: string | number
}

/** Row and column, counted from 0. */
export interface CellPosition {
  r: number
  c: number
}

/** Start and end, both included. */
export interface CellRange {
  s: CellPosition
  e: CellPosition
}

export interface DocxConverter {
  convertToHtml(file: { arrayBuffer: ArrayBuffer }): Promise<ConvertedDocx>
}

export interface ConvertedDocx {
  value: string
  messages: readonly (string | { message?: string })[]
}

/** The platform's `DOMParser` is one. */
export interface HtmlParser {
  parseFromString(html: string, type: 'text/html'): HtmlDocument
}

export interface HtmlDocument {
  body: { textContent: string | null } | null
  documentElement?: { textContent: string | null } | null
  querySelectorAll(tag: 'table'): ArrayLike<HtmlTable>
}

export interface HtmlTable {
  rows: ArrayLike<{ cells: ArrayLike<HtmlCell> }>
}

export interface HtmlCell {
  textContent: string | null
  getAttribute(name: 'rowspan' | 'colspan'): string | null
}
