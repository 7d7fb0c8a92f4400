/*
 * Turns the tables of one source file into a draft standard. Recognised scoring tables become
 * template rows, "key, value" lines become the structure, and parseCustomStandard judges both
 * together. Tables that were not recognised end as an error when they look like scoring and as a
 * note otherwise. Problems are collected in one errors array that the steps add to in turn, so the
 * result is put together last. A base standard supplies missing columns, and the structure if the
 * file has none.
 */
import { type RecognizedTable, recognizeTables } from '../../standard-file/recognize.ts'
import type { SourceTable, StandardFileSource } from '../../standard-file/source.ts'
import { scoreLevelOf } from '../../standard-file/words.ts'
import type { EntranceStandard } from '../standard.ts'
import { cellText, type StandardSheetRow, type StructurePair } from './cells.ts'
import { parseCustomStandard } from './custom/custom-standard.ts'
import type { StandardDraft } from './draft.ts'
import { rowsOfTables } from './source-rows.ts'
import { STRUCTURE_KEYS } from './vocabulary.ts'

/** The standard whose official template a file fills. */
export type BaseStandard = Pick<EntranceStandard, 'projects' | 'max_score' | 'selection_rules'>

export type FileDraft = StandardDraft &
  Required<Pick<StandardDraft, 'errors' | 'warnings' | 'sources' | 'sheetReport' | 'source'>>

/**
 * Matched against the whole sheet name, and only to choose the wording of a note. A sheet named
 * here that looks like scoring is still an error.
 */
const INSTRUCTION_SHEETS = ['使用说明', '修改说明', '填写说明', '注意事项', '说明']
const HEAD_ROWS = 6

/** One spreadsheet or Word file as a draft. A table that cannot be read is never passed over in silence. */
export function parseStandardSource(source: StandardFileSource, base?: BaseStandard | null): FileDraft {
  const recognized = recognizeTables(source)
  const scoring = recognized.tables.filter(({ kind }) => kind === 'wide' || kind === 'long')
  // A table with structure lines is left out, since it is used even though it holds no scores.
  const unread = source.tables.filter(
    (table) => recognized.unrecognized.some(({ id }) => id === table.id) && structureIn(table).length === 0,
  )
  const unreadable = unread.filter(looksLikeScoring)
  const errors = unreadable.map(
    ({ name }) => `「${name}」疑似评分表但未能本地识别；请整理表头，或改用「AI 识别完整文件」`,
  )
  // Adds its own errors to the array, so it has to run before ok is worked out.
  const rows = rowsOfTables(scoring, base?.projects ?? [], errors)
  const structure = source.tables.flatMap(structureIn)
  // One row with a "项目ID" is enough to treat the file as the filled template of the base. Every
  // project of the base must then be there, or the draft fails.
  if (base && rows.some((row) => cellText(row['项目ID']))) {
    errors.push(...missingFromTemplate(base, rows))
    if (structure.length === 0) structure.push(...structureOfBase(base))
  }
  const parsed = parseCustomStandard(rows, structure)
  return {
    ok: errors.length === 0 && parsed.ok,
    rows,
    structure,
    notes: [...recognized.warnings, ...unread.filter((table) => !unreadable.includes(table)).map(noteOn)],
    errors: [...errors, ...parsed.errors],
    warnings: parsed.warnings,
    sources: source.tables.map(({ name }) => name),
    sheetReport: source.tables.map((table) => ({
      name: table.name,
      status: statusOf(table, scoring, unreadable),
      rows: table.grid.length,
    })),
    source,
  }
}

/**
 * Reads the first two cells of a line and ignores the rest, so the template's column of
 * explanations does no harm. Lines are taken from any table, scoring tables included.
 */
function structureIn({ grid }: SourceTable): StructurePair[] {
  const keys: string[] = Object.values(STRUCTURE_KEYS)
  return grid.map(([key, value]) => [cellText(key), value] as const).filter(([key]) => keys.includes(key))
}

/**
 * The words for score and result may stand in different cells, but both must occur within the
 * first HEAD_ROWS rows.
 */
function looksLikeScoring({ grid }: SourceTable): boolean {
  const cells = grid.slice(0, HEAD_ROWS).flat().map(cellText)
  const mentions = (words: RegExp) => cells.some((cell) => words.test(cell))
  return cells.some((cell) => scoreLevelOf(cell) !== undefined) || (mentions(/得分/) && mentions(/成绩|原始/))
}

function noteOn({ name }: SourceTable): string {
  return INSTRUCTION_SHEETS.includes(name)
    ? `「${name}」按说明页保留，请核对说明文字是否影响评分`
    : `「${name}」未参与评分解析（无关或说明表），请人工确认`
}

function missingFromTemplate(base: BaseStandard, rows: readonly StandardSheetRow[]): string[] {
  const ids = new Set(rows.map((row) => cellText(row['项目ID'])))
  return base.projects
    .filter((project) => !ids.has(project.project_id))
    .map(({ name }) => `官方ID模板缺少项目「${name}」，请完整导入或使用通用模板另建标准`)
}

/**
 * Lists are joined with ";" as in the blank template. Without selection rules only the total is
 * given.
 */
function structureOfBase({ max_score, selection_rules: rules }: BaseStandard): StructurePair[] {
  const total = [STRUCTURE_KEYS.total, max_score]
  if (!rules) return [total]
  return [
    total,
    [STRUCTURE_KEYS.required, (rules.required_groups ?? []).join(';')],
    [STRUCTURE_KEYS.optional, (rules.optional_groups ?? []).join(';')],
    [STRUCTURE_KEYS.optionalCount, rules.optional_group_count ?? 0],
  ]
}

/**
 * Rows taken from a table outrank its structure lines when it has both.
 */
function statusOf(
  table: SourceTable,
  scoring: readonly RecognizedTable[],
  unreadable: readonly SourceTable[],
) {
  // One source table can give several blocks whose ids add "-1", "-2" and so on. Blocks "t-1" with
  // 3 rows and "t-2" with 4 are reported as 7 rows of "t". Records are counted before rowsOfTables
  // merges or rejects them.
  const used = scoring
    .filter(({ id }) => id === table.id || id.replace(/-\d+$/, '') === table.id)
    .reduce((count, block) => count + block.rows.length, 0)
  if (used > 0) return `已采用 ${used} 行`
  if (structureIn(table).length > 0) return '结构页'
  return unreadable.includes(table) ? '未识别' : '无关'
}
