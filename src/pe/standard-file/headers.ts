/*
 * Recognizes scoring tables by their header texts. `headerKind` judges a single row,
 * `genderTwoRowAt` a head of two rows, for which it also builds the records; `isTransposed` and
 * `transpose` turn a table whose fields run downwards before either is used. Labels are compared
 * whole and case-sensitively, so the cells must already be trimmed.
 */
import type { Grid } from './source.ts'
import { normalizeGender, scoreLevelOf } from './words.ts'

/** `long`: a row for each rung. `wide`: a column for each rung. `meta`: full marks and weights. */
export type HeaderKind = 'long' | 'wide' | 'meta' | 'unknown'

/** The cells of one row under their header texts. */
export type TableRecord = Record<string, string>

const PROJECT_NAME_LABELS = ['项目名称', '项目', 'name']
const PROJECT_LABELS = [...PROJECT_NAME_LABELS, '项目ID', '项目Id']
const SCORE_LABELS = ['得分', '分数', '分值', 'score']
const RESULT_LABELS = ['原始成绩', '成绩', '等第', '阈值', 'raw']
const FULL_MARK_LABELS = ['满分', '项目满分', 'maxScore']
const WEIGHT_LABELS = ['权重', '权重%', '权重（%）', 'weight']

const GROUP_LABELS = ['男', '女', '男生', '女生', '男子', '女子', '不限', '男女', '男女通用']
/**
 * Maps each accepted spelling to the record key it is stored under, so 原始成绩 and 等第 both end up as
 * 成绩.
 */
const VALUE_FIELDS = new Map([
  ['成绩', '成绩'],
  ['原始成绩', '成绩'],
  ['等级', '成绩'],
  ['等第', '成绩'],
  ['得分', '得分'],
  ['分数', '得分'],
  ['分值', '得分'],
])

const FIELD_LABELS = [
  ...PROJECT_NAME_LABELS,
  ...VALUE_FIELDS.keys(),
  '性别',
  '单位',
  '满分',
  '权重',
  '权重%',
  '类型',
]
const FIELDS_OF_A_TRANSPOSED_TABLE = 3

/**
 * The order of the tests decides mixed rows: 项目, 成绩, 得分 is `long` even if a rung column follows,
 * and a rung column makes a row `wide` even beside 满分 and 权重. Without a project label nothing else
 * counts.
 */
export function headerKind(row: readonly string[]): HeaderKind {
  const holds = (labels: readonly string[]) => row.some((text) => labels.includes(text))
  if (!holds(PROJECT_LABELS)) return 'unknown'
  if (holds(SCORE_LABELS) && holds(RESULT_LABELS)) return 'long'
  if (row.some((text) => scoreLevelOf(text) !== undefined)) return 'wide'
  return holds(FULL_MARK_LABELS) && holds(WEIGHT_LABELS) ? 'meta' : 'unknown'
}

/** Whether the field names run down the first column. */
export function isTransposed(grid: Grid): boolean {
  const firstColumn = new Set(grid.map((row) => row[0]))
  // Counts different labels, not cells. A first column of 项目名称, 单位, 满分 reaches 3, while 项目
  // repeated down the column counts once.
  return FIELD_LABELS.filter((label) => firstColumn.has(label)).length >= FIELDS_OF_A_TRANSPOSED_TABLE
}

export function transpose(grid: Grid): Grid {
  // The widest row sets the number of new rows, and gaps become empty texts: [[项目, 跳绳], [单位]]
  // gives [[项目, 单位], [跳绳, '']].
  const width = grid.reduce((widest, row) => Math.max(widest, row.length), 0)
  return Array.from({ length: width }, (_, column) => grid.map((row) => row[column] ?? ''))
}

/** The records under a head of sexes over 成绩 and 得分, one a row and sex; none when no such head starts here. */
export function genderTwoRowAt(grid: Grid, at: number): TableRecord[] {
  const upper = grid[at] ?? []
  const groups = groupColumns(upper, grid[at + 1] ?? [])
  // One group is not enough to tell the sexes apart, so such a head is left alone.
  if (groups.size < 2) return []
  // Without a name label `findIndex` gives -1, and the first column is taken instead.
  const nameColumn = Math.max(
    upper.findIndex((text) => PROJECT_NAME_LABELS.includes(text)),
    0,
  )
  // Under 男, 男, 女, 女 over 成绩, 得分, 成绩, 得分, a row 跳绳, 150, 100, 145, 90 gives two records: 150 with
  // 100, and 145 with 90.
  return grid
    .slice(at + 2)
    .filter(holdsText)
    .flatMap((row) =>
      Array.from(groups, ([label, columns]) => ({
        项目名称: row[nameColumn] ?? '',
        性别: normalizeGender(label).value ?? '',
        ...Object.fromEntries(columns.map(({ field, column }) => [field, row[column] ?? ''])),
      })),
    )
}

export function holdsText(row: readonly string[]): boolean {
  return row.some((text) => text !== '')
}

function groupColumns(upper: readonly string[], lower: readonly string[]) {
  const groups = new Map<string, { field: string; column: number }[]>()
  for (const [column, label] of upper.entries()) {
    const field = VALUE_FIELDS.get(lower[column] ?? '')
    if (!field || !GROUP_LABELS.includes(label)) continue
    // A merged label is repeated over its columns, so columns with the same label gather in one
    // group.
    groups.set(label, [...(groups.get(label) ?? []), { field, column }])
  }
  return groups
}
