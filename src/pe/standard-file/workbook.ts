/*
 * Turns each sheet of a workbook into a grid of trimmed texts and a matching array of detailed
 * cells. Both are indexed from the corner of the used range, while addresses, rows and columns
 * count from the edge of the sheet. Merged areas are spread last, over the finished grid.
 */
import type { CellPosition, CellRange, Sheet, SheetCell, SheetUtilities, Workbook } from './collaborators.ts'
import { type SourceCell, type SourceTable, type StandardFileSource, textOfTables } from './source.ts'

export const NO_SPREADSHEET_READER = '本地表格读取组件未就绪'

type Contents = Pick<SourceTable, 'grid' | 'cells'>

/** One table for each sheet, covering exactly its used range. */
export function fromWorkbook(workbook: Workbook, reader?: { utils?: SheetUtilities }): StandardFileSource {
  const utils = reader?.utils
  if (!utils) throw new Error(NO_SPREADSHEET_READER)
  const tables = workbook.SheetNames.map((name, index) => ({
    id: `sheet-${index}`,
    name,
    ...contentsOf(workbook.Sheets[name], utils),
  }))
  return { tables, warnings: [], text: textOfTables(tables) }
}

function contentsOf(sheet: Sheet | undefined, utils: SheetUtilities): Contents {
  if (!sheet?.['!ref']) return { grid: [], cells: [] }
  const used = utils.decode_range(sheet['!ref'])
  const columns = fromTo(used.s.c, used.e.c)
  const cells = fromTo(used.s.r, used.e.r).map((r) => columns.map((c) => cellAt(sheet, { r, c }, utils)))
  const contents = { grid: cells.map((row) => row.map((cell) => cell.text.trim())), cells }
  // The grid must be filled by now, since an area's text is read from its first cell there.
  for (const area of sheet['!merges'] ?? []) spread(contents, used, area, utils.encode_cell(area.s))
  return contents
}

function cellAt(sheet: Sheet, position: CellPosition, utils: SheetUtilities): SourceCell {
  const address = utils.encode_cell(position)
  // The sheet holds no entry for a blank cell, which then reads as an empty value and text.
  const cell = (sheet[address] ?? {}) as SheetCell
  return {
    value: cell.v ?? '',
    text: shownText(cell, utils),
    format: String(cell.z ?? ''),
    address,
    row: position.r + 1,
    column: position.c + 1,
  }
}

function shownText(cell: SheetCell, utils: SheetUtilities): string {
  const { v: value, w: text, z: format } = cell
  if (value === undefined || value === null) return ''
  // Without a format of its own a school number is shown as 2.02105E+11, as all of its year group are.
  const isPlain = !format || format === 'General' || format === '@'
  // Whole numbers without a real format bypass the stored text, which may be shortened to an
  // exponent.
  if (isPlain && Number.isInteger(value)) return String(value)
  // The text stored with the cell wins; formatting is the fallback, and gives 3.40 for 3.4 with
  // the format 0.00.
  return text ?? utils.format_cell(cell)
}

/** An area may reach beyond the used range; only what lies inside is walked. */
function spread({ grid, cells }: Contents, used: CellRange, area: CellRange, firstAddress: string): void {
  // An area that starts outside the used range has no text there and counts as empty.
  const text = grid[area.s.r - used.s.r]?.[area.s.c - used.s.c] ?? ''
  // Gives indexes into the grid. With B3:D4 used, the area D4:ZZ900000 shrinks to column index 2
  // and row index 1, instead of a walk over 900000 rows.
  const inside = (axis: 'r' | 'c') =>
    fromTo(Math.max(area.s[axis] - used.s[axis], 0), Math.min(area.e[axis], used.e[axis]) - used.s[axis])
  const columns = inside('c')
  for (const row of inside('r')) {
    for (const column of columns) {
      const texts = grid[row]
      const cell = cells[row]?.[column]
      if (!texts || !cell) continue
      texts[column] = text
      cell.mergedFrom = firstAddress
    }
  }
}

/**
 * Both ends are included. An end before the start gives an empty list, so an area wholly outside
 * changes nothing.
 */
function fromTo(first: number, last: number): number[] {
  return Array.from({ length: Math.max(last - first + 1, 0) }, (_, step) => first + step)
}
