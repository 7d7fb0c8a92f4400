/** What the writer of a spreadsheet is handed; null is an empty cell. */
export type Cell = number | string | null
