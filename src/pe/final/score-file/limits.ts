export const MAX_FILE_BYTES = 8 * 1024 * 1024

/** Sheets of a workbook, or tables of a Word file. */
export const MOST_TABLES = 30

/** Of one table and of all tables together; also the most students. */
export const MOST_ROWS = 5000

export const MOST_COLUMNS = 80

/** The longest text of each kind that is kept. */
export const LONGEST = {
  name: 40,
  /** Class, student number, uid, sex and grade. */
  identity: 64,
  value: 128,
  /** Of a project or a table. */
  title: 80,
  header: 100,
  warning: 160,
} as const

/** Whether a spreadsheet would run this text when it is exported again. A minus is a result below zero. */
export function looksLikeFormula(value: string): boolean {
  return /^[=+@]/.test(value)
}
