import { smartNumToMs } from '../clock-text.ts'
import { type ItemKey, MS_LOOKUP_ITEMS } from '../items.ts'
import type { GradeTable, Ladder } from '../scoring/ladder-score.ts'
import { num, strip } from './cell-text.ts'
import { sheetRows, type Workbook } from './reader.ts'

type Rows = readonly (readonly unknown[])[]

const LOOKUP_SHEETS = [
  ['男查分表', 1],
  ['女查分表', 2],
] as const

const LOOKUP_ITEM_MATCH: readonly (readonly [RegExp, ItemKey])[] = [
  [/^肺活量/, 'vital_capacity_ml'],
  [/^50米跑/, 'run_50m_s'],
  [/^坐位体前屈/, 'sit_and_reach_cm'],
  [/^跳绳(?!.*加分)/, 'rope_skip_1min'],
  [/^仰卧起坐/, 'situps_1min'],
  [/^50米[×xX]8/, 'shuttle_run_50x8_ms'],
]

/** Where items stand in a grade's block when merged cells swallowed their headers. */
const USUAL_COLUMNS: readonly (readonly [offset: number, item: ItemKey])[] = [
  [5, 'vital_capacity_ml'],
  [7, 'run_50m_s'],
  [9, 'sit_and_reach_cm'],
  [11, 'rope_skip_1min'],
]

/** The grade labels of primary-school sheets. */
export const GRADE_SHEET: ReadonlyMap<string, number> = new Map(
  [...'一二三四五六'].flatMap((year, i) => [
    [`小${year}`, i + 1],
    [`${year}年级`, i + 1],
  ]),
)

/** Reads the ladders of grades 1 to 6 from the two score sheets of a district workbook. */
export function parseLookupTables(workbook: Workbook): Record<1 | 2, Record<number, GradeTable>> {
  const tables: Record<1 | 2, Record<number, GradeTable>> = { 1: {}, 2: {} }
  for (const [name, sex] of LOOKUP_SHEETS) {
    const rows = sheetRows(workbook, name)
    if (rows.length >= 3) tables[sex] = readSheet(rows)
  }
  return tables
}

function readSheet(rows: Rows): Record<number, GradeTable> {
  const headers = Array.from(rows[1] ?? [], strip)
  const blocks = gradeBlocks(rows[0] ?? [])
  const football = readLadder(
    rows,
    headers.findIndex((header) => header.includes('绕杆')),
  )
  const grades: Record<number, GradeTable> = {}
  for (const [grade, start] of blocks) {
    const end = Math.min(...[...blocks.values()].filter((column) => column > start))
    const table = readBlock(rows, headers, start, end)
    if (football && grade >= 3) table.football_dribble_20m_s = football
    grades[grade] = table
  }
  return grades
}

/** The first column of each grade; merged cells may repeat a label. */
function gradeBlocks(labels: readonly unknown[]): Map<number, number> {
  const blocks = new Map<number, number>()
  for (const [column, label] of labels.entries()) {
    const grade = GRADE_SHEET.get(strip(label))
    if (grade && !blocks.has(grade)) blocks.set(grade, column)
  }
  return blocks
}

function readBlock(rows: Rows, headers: string[], start: number, end: number) {
  const columns = new Map<ItemKey, number>()
  for (let column = start; column < Math.min(end, headers.length); column++) {
    const item = LOOKUP_ITEM_MATCH.find(([pattern]) => pattern.test(headers[column] ?? ''))?.[1]
    if (item) columns.set(item, column)
  }
  const table: Partial<Record<ItemKey, Ladder>> = {}
  for (const [item, column] of columns) {
    const ladder = readLadder(rows, column, MS_LOOKUP_ITEMS.has(item) ? smartNumToMs : undefined)
    if (ladder) table[item] = ladder
  }
  if (Object.keys(table).length < 3) {
    for (const [offset, item] of USUAL_COLUMNS) {
      // A narrow block must not borrow from the next grade.
      if (table[item] || start + offset >= end) continue
      const ladder = readLadder(rows, start + offset)
      if (ladder) table[item] = ladder
    }
  }
  return table
}

/** The results of a column with the scores to its left; fewer than three usable rows are no ladder. */
function readLadder(
  rows: Rows,
  column: number,
  convert: (value: number) => number | null = (value) => value,
): Ladder | undefined {
  const ladder: [number, number][] = []
  for (const row of rows.slice(2)) {
    const cell = num(row[column])
    const raw = cell === null ? null : convert(cell)
    const score = num(row[column - 1])
    if (raw !== null && score !== null && score > 0 && score <= 100) ladder.push([raw, score])
  }
  return ladder.length >= 3 ? ladder : undefined
}
