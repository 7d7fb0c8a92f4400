export interface Workbook {
  Sheets: Readonly<Record<string, unknown>>
}

/** What is needed of a spreadsheet library. */
export interface SpreadsheetLibrary {
  utils: {
    sheet_to_json(sheet: unknown, options: { header: 1; raw: true; defval: null }): unknown[][]
  }
}

let library = (globalThis as { XLSX?: SpreadsheetLibrary }).XLSX

/** Hands over the spreadsheet library; until then the one that the page loaded before serves. */
export function setXLSX(loaded: SpreadsheetLibrary): void {
  library = loaded
}

/** A sheet's rows of raw cells, empty ones null; no rows when the workbook lacks the sheet. */
export function sheetRows(workbook: Workbook, name: string): unknown[][] {
  const sheet = workbook.Sheets[name]
  if (!sheet) return []
  if (!library) throw new Error('spreadsheet library not loaded')
  return library.utils.sheet_to_json(sheet, { header: 1, raw: true, defval: null })
}
