export type CsvCell = string | number | null | undefined

/** What a spreadsheet would take for the beginning of a formula. */
const FORMULA_START = /^[=+\-@\t\r]/

/** No text in it runs as a formula; numbers stay bare. */
export function csvText(rows: readonly (readonly CsvCell[])[]): string {
  return rows.map((cells) => cells.map(csvCell).join(',')).join('\r\n')
}

function csvCell(value: CsvCell): string {
  if (typeof value !== 'string') return String(value ?? '')
  const text = FORMULA_START.test(value) ? `'${value}` : value
  return /[",\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
