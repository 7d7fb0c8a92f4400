/*
 * Converts the projects of an AI reply into template rows. Each project gets a label, its
 * descriptive words are normalised, unknown fields are refused, and its floor score and ladder are
 * read. The helpers report through a callback that puts the label before each message, and the row
 * is returned with whatever could be read. Blank descriptions pass in a partial reply, but a
 * written word must be known in either mode.
 */
import { type Fields, fieldsOf, isSet } from '../../../../kit/plain-data.ts'
import { normalizeGender, normalizeUnit } from '../../../standard-file/words.ts'
import { asList, cellText, numberOf, type StandardSheetRow } from '../cells.ts'
import { AI_DIR_OK, groupIdOf, UNIT_LABEL } from '../vocabulary.ts'

type Complain = (text: string) => void

/** Any other field that holds something is a rule that this system cannot carry out. */
const AI_PROJECT_ALLOWED = new Set([
  'name',
  'gender',
  'group',
  'group_id',
  'unit',
  'direction',
  'max_score',
  'thresholds',
  'floor_score',
  'manual_only',
  'project_id',
  'capability',
  'active',
  'source',
])

/**
 * The sex has gone through cellText before this lookup, so the number 1 and the text '1' both
 * match.
 */
const NUMBERED_SEXES = new Map([
  ['1', '男'],
  ['2', '女'],
])

/** The projects of a reply as rows of the template. A partial reply may leave out what another one gives. */
export function rowsOfProjects(projects: unknown, partial: boolean, errors: string[]): StandardSheetRow[] {
  return asList(projects).flatMap((entry, index) => {
    const project = fieldsOf(entry)
    const name = typeof project['name'] === 'string' ? project['name'].trim() : ''
    // In a partial reply the project ID can stand in for the name in messages. A full reply
    // without a name leaves the label empty, and the entry is dropped with its position, counted
    // from 1.
    const label = name || (partial ? cellText(project['project_id']) : '')
    if (label) return [{ 项目名称: name, ...cellsOf(project, partial, (text) => errors.push(label + text)) }]
    errors.push(`第${index + 1}项缺名称或项目ID`)
    return []
  })
}

function cellsOf(project: Fields, partial: boolean, complain: Complain): StandardSheetRow {
  const description = descriptionOf(project, partial, complain)
  for (const [field, value] of Object.entries(project)) {
    // An unknown field that holds nothing is let through. validateStandard relies on this when it
    // sets estimated to null.
    if (AI_PROJECT_ALLOWED.has(field) || asList(value).length === 0) continue
    complain(`存在本工具无法实现的规则字段「${field}」，请人工处理后用本地模板录入`)
  }
  const optional = {
    项目ID: project['project_id'],
    __source: project['source'],
    __capability: project['capability'],
    例外分: floorOf(project['floor_score'], complain),
  }
  // For [[220, 10], [230, 9]] the row gets 10分 = 220 and 9分 = 230 besides the whole ladder. If one
  // score comes twice, its column keeps the first value, while __thresholds keeps both.
  const ladder = ladderOf(project, partial, complain)
  const row: StandardSheetRow = {
    ...description,
    项目满分: project['max_score'] ?? '',
    manual_only: project['manual_only'],
    ...Object.fromEntries(Object.entries(optional).filter(([, value]) => isSet(value))),
    __thresholds: ladder,
  }
  // The score columns are for the preview, which shows the row like one of the template.
  for (const [raw, score] of ladder) row[`${score}分`] ??= raw
  return row
}

function descriptionOf(project: Fields, partial: boolean, complain: Complain): StandardSheetRow {
  const written = {
    unit: cellText(project['unit']),
    gender: cellText(project['gender']),
    direction: cellText(project['direction']),
    group: cellText(project['group']) || cellText(project['group_id']),
  }
  const unit = normalizeUnit(written.unit).value
  const gender = normalizeGender(NUMBERED_SEXES.get(written.gender) ?? written.gender)
  const group = groupIdOf(written.group)
  const isRefused = (text: string, isKnown: boolean) => (text === '' ? !partial : !isKnown)
  if (isRefused(written.unit, UNIT_LABEL.has(unit))) complain('单位无法确认')
  if (isRefused(written.gender, gender.ok)) complain('性别无法确认')
  if (isRefused(written.direction, AI_DIR_OK.has(written.direction))) complain('计分方向无法确认')
  if (isRefused(written.group, group !== undefined)) complain('类别无法确认')
  // A sex that was not given stays empty instead of becoming 不限, so that the strict parse can
  // still report it as missing.
  return {
    性别: written.gender && (gender.value || '不限'),
    类别ID: group ?? '',
    单位: unit === 'minsec' ? '分.秒' : (UNIT_LABEL.get(unit) ?? ''),
    计分方向: written.direction,
  }
}

function floorOf(given: unknown, complain: Complain): number | undefined {
  const floor = numberOf(given)
  // Testing for NaN, not truthiness, keeps a floor of 0.
  if (!Number.isNaN(floor)) return floor
  if (isSet(given)) complain('例外分（floor_score）不是有效数字')
  return undefined
}

function ladderOf(project: Fields, partial: boolean, complain: Complain): [raw: unknown, score: number][] {
  const pairs = project['thresholds'] ?? null
  if (!Array.isArray(pairs)) {
    // An absent ladder is accepted for a manual project or a partial reply. Any other value that
    // is not an array is always refused.
    if (pairs !== null) complain('分档字段必须是数组')
    else if (!project['manual_only'] && !partial) complain('缺分档数组')
    return []
  }
  return pairs.flatMap((pair: unknown): [unknown, number][] => {
    // A pair without exactly two members leaves both undefined and fails the next test. So do
    // [220, 'x'], whose score is NaN, and [220, -1], while a score of 0 is kept. The raw value
    // stays as written, because readLadder converts it later by unit.
    const [raw, score] = Array.isArray(pair) && pair.length === 2 ? pair : []
    if (isSet(raw) && numberOf(score) >= 0) return [[raw, numberOf(score)]]
    complain('存在非法分档')
    return []
  })
}
