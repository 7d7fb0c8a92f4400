import {
  genderTwoRowAt,
  type HeaderKind,
  headerKind,
  holdsText,
  isTransposed,
  type TableRecord,
  transpose,
} from './headers.ts'
import type { Grid, SourceTable } from './source.ts'

/** What recognition reads of a file. */
export interface PlainTables {
  tables: readonly Pick<SourceTable, 'id' | 'name' | 'grid'>[]
  warnings?: readonly string[]
}

export interface RecognizedTables {
  /** One for each header block; a table without any stands here as `unknown`. */
  tables: RecognizedTable[]
  warnings: string[]
  /** The tables that hold text but no supported header. */
  unrecognized: { id: string; name: string; reason: string }[]
}

export interface RecognizedTable {
  /** The id of its table, followed by "-" and the number of the block when the table holds several. */
  id: string
  name: string
  kind: HeaderKind
  rows: TableRecord[]
}

interface Block {
  at: number
  kind: HeaderKind
  /** A head of two rows brings its records along. */
  records?: TableRecord[]
}

const NO_SUPPORTED_HEADER =
  '未找到受支持的表头（双层/跨列合并等复杂布局暂不能自动识别——请改为每行一个项目的长表，或用 AI/人工校正）'

/** Finds the scoring tables in a file and gives their rows as records. It never fails on content. */
export function recognizeTables(source: PlainTables): RecognizedTables {
  const found: RecognizedTables = { tables: [], warnings: [...(source.warnings ?? [])], unrecognized: [] }
  for (const { id, name, grid: cells } of source.tables) {
    const written = cells.map((row) => Array.from(row, (cell) => String(cell ?? '').trim()))
    const transposed = isTransposed(written)
    const grid = transposed ? transpose(written) : written
    const blocks = blocksOf(grid)
    if (blocks.length === 0) {
      if (grid.some(holdsText)) found.unrecognized.push({ id, name, reason: NO_SUPPORTED_HEADER })
      found.tables.push({ id, name, kind: 'unknown', rows: [] })
      continue
    }
    const warning = `「${name}」按转置布局（字段竖排首列）读取，请核对列含义`
    if (transposed && !found.warnings.includes(warning)) found.warnings.push(warning)
    for (const [index, { at, kind, records }] of blocks.entries()) {
      const rows = records ?? recordsOf(grid.slice(at, blocks[index + 1]?.at), name)
      found.tables.push({ id: blocks.length > 1 ? `${id}-${index}` : id, name, kind, rows })
    }
  }
  return found
}

function blocksOf(grid: Grid): Block[] {
  const blocks: Block[] = []
  for (const [at, row] of grid.entries()) {
    // Where 项目名称 is merged down over both rows of a head, the lower row reads as a header by itself
    // and would hand out the last sex's results once more, as those of both sexes.
    const above = blocks.at(-1)
    if (above?.records && above.at === at - 1) continue
    const kind = headerKind(row)
    if (kind !== 'unknown') {
      blocks.push({ at, kind })
      continue
    }
    const records = genderTwoRowAt(grid, at)
    if (records.length > 0) blocks.push({ at, kind: 'long', records })
  }
  return blocks
}

function recordsOf([headers = [], ...rows]: Grid, tableName: string): TableRecord[] {
  const named = [...headers.entries()].filter(([, header]) => header !== '')
  const gender = headers.includes('性别') ? undefined : genderInName(tableName)
  return rows.filter(holdsText).map((row) => ({
    ...Object.fromEntries(named.map(([column, header]) => [header, row[column] ?? ''])),
    ...(gender && { 性别: gender }),
  }))
}

function genderInName(name: string): string | undefined {
  const named = ['男', '女'].filter((gender) => name.includes(gender))
  return named.length === 1 ? named[0] : undefined
}
