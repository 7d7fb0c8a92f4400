/*
 * Turns one sheet row into an entrance project and reports what is wrong with it. The description
 * is read first, because its unit and group decide how the ladder may be read. The ladder then
 * supplies a missing full score, and the floor and ladder checks need both. A problem is reported
 * without ending the reading, so callers must look at the messages before using the project.
 */
import { normalizeGender, normalizeUnit } from '../../../standard-file/words.ts'
import type { Direction, EntranceProject } from '../../standard.ts'
import { cellText, numberOf, projectNameOf, type StandardSheetRow } from '../cells.ts'
import { matchProjectLib, normProjName, type ProjectPreset } from '../project-library.ts'
import { AI_DIR_OK, groupIdOf, UNIT_LABEL } from '../vocabulary.ts'
import { checkLadder, highestScore, readFloor, readLadder } from './ladder.ts'
import type { RowReport } from './messages.ts'

/**
 * The project of a named row, also when the row has errors, so that a preview can show it. What a teacher's
 * row leaves out comes from the library; what a strict one leaves out is an error.
 */
export function readProjectRow(row: StandardSheetRow, strict: boolean, report: RowReport): EntranceProject {
  const name = projectNameOf(row)
  const preset = strict ? null : matchProjectLib(name)
  const { unit, gender, direction, group } = readDescription(row, preset, strict, report)

  // A lenient row that matches nothing in the library may still be a long run, while a strict row
  // has to say so by its group.
  const mayBeLongRun = strict ? group === 'endurance' : !preset || preset.group === 'endurance'
  const rungs = readLadder(row, { unit, mayBeLongRun }, report)
  // A strict row never borrows its full score from the best rung; an empty cell there goes to
  // numberOf.
  const full = strict || cellText(row['项目满分']) ? numberOf(row['项目满分']) : highestScore(rungs)
  const source = cellText(row['__source'])
  // In a strict row only a real true counts, so a text in this field does not excuse missing
  // rungs.
  const byHand = strict ? row['manual_only'] === true : Boolean(row['manual_only'] || preset?.manual_only)
  if (strict && byHand && !source) report.error('手工分项目缺少原文依据')
  if (rungs.length === 0 && !byHand) report.error('没有评分档位，请补全或明确删除该项目')
  // The negated comparison also catches NaN, which a test for zero or less would let through.
  if (!(full > 0)) report.error('项目满分必须是正数')
  const floor = readFloor(row['例外分'], rungs, full, report)
  checkLadder(rungs, full, direction, report)

  const id = cellText(row['项目ID'])
  if (strict && !id) report.error('项目ID缺失，不能按名称推断')
  // A row without an ID gets one from its normalized name and sex, which keeps the men's and
  // women's rows of one project apart.
  return {
    project_id: id || `cst_${normProjName(name)}${gender ? `_${gender}` : ''}`,
    name,
    gender: gender || '不限',
    group_id: group,
    unit: UNIT_LABEL.get(unit) ?? '',
    // Any other text has been reported, and a standard with errors is only shown.
    direction: direction as Direction,
    capability: strict ? cellText(row['__capability']) : (preset?.capability ?? ''),
    max_score: full,
    thresholds: rungs,
    manual_only: byHand,
    source,
    ...(floor !== undefined && { floor_score: floor }),
  }
}

function readDescription(
  row: StandardSheetRow,
  preset: ProjectPreset | null,
  strict: boolean,
  report: RowReport,
) {
  const unit = normalizeUnit(cellText(row['单位']) || preset?.unit).value
  const gender = normalizeGender(cellText(row['性别']) || preset?.gender)
  const direction = cellText(row['计分方向']) || (preset?.direction ?? '')
  const category = cellText(row['类别ID']) || (preset?.group ?? (strict ? '' : 'custom'))
  const group = groupIdOf(category)
  if (strict && !cellText(row['性别'])) report.error('性别缺失，请明确填写男、女或不限')
  if (!UNIT_LABEL.has(unit)) report.error(`单位无法确认：${cellText(row['单位']) || '空'}`)
  if (!gender.ok) report.error(gender.error)
  if (!AI_DIR_OK.has(direction)) report.error('计分方向无法确认')
  if (!group) report.error(`类别无法确认：${category}`)
  // An unknown category is returned as it was written, so the preview shows the text that the
  // error speaks of.
  return { unit, gender: gender.value, direction, group: group ?? category }
}
