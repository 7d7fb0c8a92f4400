import type { TableRecord } from '../../standard-file/headers.ts'
import type { RecognizedTable } from '../../standard-file/recognize.ts'
import { normalizeGender } from '../../standard-file/words.ts'
import type { EntranceProject } from '../standard.ts'
import {
  cellText,
  contradict,
  fillEmpty,
  numberOf,
  projectNameOf,
  RUNG_CONFLICT,
  type StandardSheetRow,
  scoreColumnsOf,
} from './cells.ts'
import { normProjName } from './project-library.ts'

const SCORE_COLUMNS = ['得分', '分数', '分值']
const RAW_COLUMNS = ['原始成绩', '成绩', '阈值']
const AGREEING_COLUMNS = ['单位', '类别ID', '计分方向', '项目满分', '项目ID', '例外分']

/**
 * One row of the template for each project and sex in a file's scoring tables. A record with a "项目ID" is
 * one of the `known` projects, and takes from it the columns that its table lacks.
 */
export function rowsOfTables(
  tables: readonly RecognizedTable[],
  known: readonly EntranceProject[],
  errors: string[],
): StandardSheetRow[] {
  const rows = new Map<string, StandardSheetRow>()
  for (const table of tables) {
    for (const record of table.rows) {
      const row = rowOf(record, table, known, errors)
      if (!row) continue
      const key = keyOf(row)
      const held = rows.get(key)
      if (held) mergeInto(held, row, errors)
      else rows.set(key, { ...row, __key: key })
    }
  }
  return [...rows.values()]
}

function rowOf(
  record: TableRecord,
  table: RecognizedTable,
  known: readonly EntranceProject[],
  errors: string[],
) {
  const id = cellText(record['项目ID'])
  const project = id ? known.find(({ project_id }) => project_id === id) : undefined
  if (id && !project) {
    errors.push(`「${table.name}」未知项目ID：${id}`)
    return undefined
  }
  const cells = table.kind === 'long' ? withScoreColumn(record) : record
  if (!cells) {
    errors.push(`${table.name}有无法识别的分值`)
    return undefined
  }
  const row = { ...(project && columnsOf(project)), ...cells }
  return { ...row, 项目名称: projectNameOf(row), __source: table.name }
}

function columnsOf(project: EntranceProject): StandardSheetRow {
  return {
    项目名称: project.name,
    性别: project.gender,
    单位: project.unit,
    类别ID: project.group_id,
    计分方向: project.direction,
    项目满分: project.max_score,
    manual_only: project.manual_only,
  }
}

/** A record of one rung, with its raw value under a header such as "10分"; nothing when it has no such score. */
function withScoreColumn(record: TableRecord): TableRecord | undefined {
  const firstOf = (headers: string[]) =>
    headers.map((header) => record[header]).find((cell) => cell !== undefined)
  const score = numberOf(firstOf(SCORE_COLUMNS))
  // No header stands for a negative score: its rung would be lost without a word.
  if (!(score >= 0)) return undefined
  const others = Object.entries(record).filter(
    ([header]) => ![...SCORE_COLUMNS, ...RAW_COLUMNS].includes(header),
  )
  return { ...Object.fromEntries(others), [`${score}分`]: firstOf(RAW_COLUMNS) ?? '' }
}

function keyOf(row: StandardSheetRow): string {
  const sex = cellText(row['性别'])
  return `${normProjName(row['项目名称'])}|${normalizeGender(sex).value ?? sex}`
}

function mergeInto(held: StandardSheetRow, later: StandardSheetRow, errors: string[]): void {
  const name = projectNameOf(later)
  for (const column of AGREEING_COLUMNS) {
    if (contradict(held[column], later[column])) errors.push(`${name}多表字段冲突：${column}`)
  }
  fillEmpty(held, later, '例外分')
  // By score, not by header: "10分" and "10.0 分" are one rung.
  for (const { header, raw, score } of scoreColumnsOf(later)) {
    const rung = scoreColumnsOf(held).find((column) => column.score === score)
    if (!rung) held[header] = raw
    else if (contradict(rung.raw, raw)) errors.push(name + RUNG_CONFLICT)
  }
  held['__source'] = `${held['__source']}、${later['__source']}`
}
