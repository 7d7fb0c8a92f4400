/** A teacher's spreadsheet or Word file as plain tables of cell texts. */
export interface StandardFileSource {
  /** Sheets in the order of the workbook, Word tables in the order of the document. */
  tables: SourceTable[]
  warnings: string[]
  /** The whole content as one text. */
  text: string
}

/** Rows of trimmed cell texts. Every position of a merged area carries the text of its first cell. */
export type Grid = string[][]

export interface SourceTable {
  /** "sheet-0" or "docx-0". */
  id: string
  name: string
  grid: Grid
  /** One cell for each position of `grid`. */
  cells: SourceCell[][]
}

export type CellValue = string | number | boolean | Date

export interface SourceCell {
  value: CellValue
  /** What the sheet shows, not trimmed. */
  text: string
  /** The number-format code. */
  format: string
  /** "B3" in a sheet, "R2C3" in a Word table. */
  address: string
  /** Counted from 1, and from the sheet's edge rather than from its used range. */
  row: number
  column: number
  /** The address of the first cell of the merged area that covers this one. */
  mergedFrom?: string | null
}

/** Each table under a line with its name, cells apart by tabs. */
export function textOfTables(tables: readonly SourceTable[]): string {
  return tables
    .map(({ name, grid }) => `【${name}】\n${grid.map((row) => row.join('\t')).join('\n')}`)
    .join('\n\n')
}
