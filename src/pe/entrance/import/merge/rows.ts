/*
 * Gathers the rows of all drafts under one key for each project and checks that they agree. Rows
 * are joined first, field by field and ladder by ladder. Two checks follow: one score must not
 * have two results across tables, and one result must not have two scores. Conflicts go to the
 * shared error list, and the joined rows are returned either way.
 */
import { normalizeUnit } from '../../../standard-file/words.ts'
import {
  cellText,
  contradict,
  fillEmpty,
  numberOf,
  projectNameOf,
  RUNG_CONFLICT,
  type StandardSheetRow,
  scoreColumnsOf,
  writtenLadderOf,
} from '../cells.ts'
import { normProjName } from '../project-library.ts'
import { toSeconds } from '../seconds.ts'

const AGREEING_FIELDS = [
  '项目名称',
  '性别',
  '类别ID',
  '单位',
  '计分方向',
  '项目满分',
  '项目ID',
  'manual_only',
  '__capability',
  '例外分',
]

/** One row for each project, with the rungs of all the rows that describe it. */
export function combineRows(rows: readonly StandardSheetRow[], errors: string[]): StandardSheetRow[] {
  const combined = new Map<string, StandardSheetRow>()
  for (const row of rows) {
    const key = keyOf(row)
    const held = combined.get(key)
    if (held) mergeInto(held, row, key, errors)
    else combined.set(key, { ...row, __thresholds: writtenLadderOf(row) })
  }
  for (const [key, whole] of combined) {
    // The comparison needs the rows as they came in, because two files' values for one score can
    // be told apart only while they stand in separate rows. Rows with a ready list of rungs are
    // left out.
    const fromTables = rows.filter((row) => keyOf(row) === key && !Array.isArray(row['__thresholds']))
    checkScoreColumns(whole, fromTables, errors)
    checkRawValues(whole, errors)
  }
  return [...combined.values()]
}

function keyOf(row: StandardSheetRow): string {
  // Without an ID, name and sex together identify a project, and a missing sex counts as 不限.
  return cellText(row['项目ID']) || `${normProjName(projectNameOf(row))}|${cellText(row['性别']) || '不限'}`
}

function mergeInto(held: StandardSheetRow, later: StandardSheetRow, key: string, errors: string[]): void {
  for (const field of AGREEING_FIELDS) {
    if (contradict(held[field], later[field])) errors.push(`项目「${key}」多页字段冲突：${field}`)
    fillEmpty(held, later, field)
  }
  for (const { header } of scoreColumnsOf(later)) fillEmpty(held, later, header)
  // Repeated rungs are kept here, so that the later check still sees both scores of one result.
  held['__thresholds'] = [...writtenLadderOf(held), ...writtenLadderOf(later)]
  held['__source'] = [held['__source'], later['__source']].map(cellText).filter(Boolean).join('；')
}

/**
 * A table has one result for each score. Were two files' results both kept, the milder would quietly count.
 * "3:40" and "220" are one result, and so are "2.4" and "2.40".
 */
function checkScoreColumns(
  whole: StandardSheetRow,
  fromTables: readonly StandardSheetRow[],
  errors: string[],
): void {
  // The unit comes from the joined row, since a single table may have left it out.
  const inMinutes = normalizeUnit(whole['单位']).value === 'minsec'
  const results = new Map<number, number>()
  for (const { raw, score } of fromTables.flatMap(scoreColumnsOf)) {
    const result = toSeconds(raw, inMinutes) ?? numberOf(raw)
    // Object.is treats two NaN results as equal, where a plain comparison would report a conflict.
    if (!results.has(score)) results.set(score, result)
    else if (!Object.is(results.get(score), result)) errors.push(projectNameOf(whole) + RUNG_CONFLICT)
  }
}

function checkRawValues(row: StandardSheetRow, errors: string[]): void {
  const scores = new Map<string, number>()
  for (const [raw, score] of writtenLadderOf(row)) {
    // The key is the text of the result, so the number 2.5 and the text "2.5" meet. With scores of
    // 10 and 9 they are a conflict.
    const held = scores.get(cellText(raw))
    if (held === undefined) scores.set(cellText(raw), numberOf(score))
    else if (held !== numberOf(score)) {
      errors.push(`项目「${cellText(row['项目ID']) || projectNameOf(row)}」同原始成绩对应不同分数`)
    }
  }
}
