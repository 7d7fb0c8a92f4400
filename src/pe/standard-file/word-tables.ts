/*
 * Turns the HTML of a converted Word file into tables whose cells know their row, column and
 * origin. Each table is laid out first, with a spanning cell written to every position that it
 * covers; the holes are then filled and the grid is taken from the cells. The page's prose goes
 * before the text of the tables.
 */
import type { HtmlCell, HtmlParser, HtmlTable } from './collaborators.ts'
import { type SourceCell, type SourceTable, type StandardFileSource, textOfTables } from './source.ts'

export const NO_HTML_PARSER = '本地 Word 表格读取组件未就绪'

/** Every table of a converted Word file; a table inside another counts as one of its own. */
export function fromDocxHtml(html: string, parser?: HtmlParser): StandardFileSource {
  if (!parser) throw new Error(NO_HTML_PARSER)
  const page = parser.parseFromString(html, 'text/html')
  const tables = Array.from(page.querySelectorAll('table'), tableOf)
  const prose = (page.body ?? page.documentElement)?.textContent?.trim() ?? ''
  return {
    tables,
    warnings: tables.length > 0 ? [] : ['Word 未找到可识别表格'],
    text: `${prose}\n${textOfTables(tables)}`,
  }
}

function tableOf(table: HtmlTable, index: number): SourceTable {
  // Array.from visits holes, which map would skip, so every hole becomes an empty cell. Rows are
  // not padded to one length.
  const cells = Array.from(layOut(table), (row = [], r) =>
    Array.from(row, (cell, c) => cell ?? cellAt(r, c, '', null)),
  )
  return {
    id: `docx-${index}`,
    name: `Word 表格 ${index + 1}`,
    grid: cells.map((row) => row.map((cell) => cell.text)),
    cells,
  }
}

/** Rows with holes where no cell reaches. */
function layOut(table: HtmlTable): (SourceCell | undefined)[][] {
  const rows = Array.from(table.rows, (): (SourceCell | undefined)[] => [])
  for (const [top, row] of Array.from(table.rows).entries()) {
    let left = 0
    for (const cell of Array.from(row.cells)) {
      // Passes positions that a row span from above has taken: below a first cell two rows high,
      // the next row starts in column 2.
      while (rows[top]?.[left]) left++
      const text = cell.textContent?.trim() ?? ''
      const height = spanOf(cell, 'rowspan')
      const width = spanOf(cell, 'colspan')
      const mergedFrom = height > 1 || width > 1 ? addressOf(top, left) : null
      // A span that reaches below the last row adds rows.
      for (let r = top; r < top + height; r++) {
        const covered = rows[r] ?? []
        for (let c = left; c < left + width; c++) covered[c] = cellAt(r, c, text, mergedFrom)
        rows[r] = covered
      }
      left += width
    }
  }
  return rows
}

function spanOf(cell: HtmlCell, name: 'rowspan' | 'colspan'): number {
  // A missing attribute gives Number(null), which is 0 and so counts as 1.
  const span = Math.trunc(Number(cell.getAttribute(name)))
  return Number.isFinite(span) && span > 1 ? span : 1
}

function cellAt(r: number, c: number, text: string, mergedFrom: string | null): SourceCell {
  return { value: text, text, format: '', address: addressOf(r, c), row: r + 1, column: c + 1, mergedFrom }
}

function addressOf(r: number, c: number): string {
  return `R${r + 1}C${c + 1}`
}
