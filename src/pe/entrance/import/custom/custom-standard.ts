/*
 * Reads template rows into projects and structure pairs into a structure, then decides whether the
 * result is ok. The projects must be read first, because the structure and the coverage warnings
 * are checked against them. Errors gather in one shared list, rows before structure, and a single
 * one makes the result fail, while warnings never do.
 */
import { fieldsOf, listOf } from '../../../../kit/plain-data.ts'
import type { EntranceProject } from '../../standard.ts'
import { cellText, projectNameOf, type StandardSheetRow, type StructurePair } from '../cells.ts'
import { normProjName } from '../project-library.ts'
import { sexCoverageWarnings, totalCoverageWarnings } from './coverage.ts'
import { type Messages, reportOn } from './messages.ts'
import { readProjectRow } from './project-row.ts'
import { readStructure, type Structure } from './structure.ts'

/**
 * The AI draft compares errors with this text to find those that a merge can cure.
 */
export const NO_PROJECTS = '没有识别到有效项目（需项目名称和至少1个分档，手工分除外）'

/** The row under the header, as the teacher's spreadsheet numbers it. */
const FIRST_SHEET_ROW = 2

/** Projects come with errors too, for the preview. Only a result that is `ok` may be saved. */
export interface CustomStandardResult extends Structure, Messages {
  ok: boolean
  projects: EntranceProject[]
}

/** The last step of every import. It never throws for bad content; with `strictAi` it also fills in nothing. */
export function parseCustomStandard(
  rows: readonly StandardSheetRow[],
  structureRows: readonly StructurePair[] = [],
  options?: { strictAi?: boolean },
): CustomStandardResult {
  const strict = Boolean(options?.strictAi)
  const messages: Messages = { errors: [], warnings: [] }
  const projects = readProjects(listOf(rows).map(fieldsOf), strict, messages)
  const structure = readStructure(listOf(structureRows), projects, strict, messages.errors)
  // This must follow readStructure, which adds to the same list; the spread copies only what is
  // there by now.
  const errors = projects.length > 0 ? messages.errors : [NO_PROJECTS, ...messages.errors]
  return {
    ok: errors.length === 0,
    projects,
    ...structure,
    errors,
    warnings: [
      ...messages.warnings,
      ...sexCoverageWarnings(projects),
      ...totalCoverageWarnings(projects, structure),
    ],
  }
}

function readProjects(
  rows: readonly StandardSheetRow[],
  strict: boolean,
  messages: Messages,
): EntranceProject[] {
  const projects: EntranceProject[] = []
  const identities = new Set<string>()
  const ids = new Set<string>()
  for (const [index, row] of rows.entries()) {
    const name = projectNameOf(row)
    // Skipped rows count too, so index 0 is row 2 and later numbers still match the sheet.
    const report = reportOn(`第${index + FIRST_SHEET_ROW}行「${name}」`, messages)
    if (!name) {
      // A wholly blank row is passed over silently; one with any value needs a name.
      if (Object.values(row).some(cellText)) report.error('缺少项目名称')
      continue
    }
    const project = readProjectRow(row, strict, report)
    const identity = `${normProjName(name)}|${project.gender}`
    // A row repeats another if it shares either the normalised name and sex or the project ID. It
    // is reported but still added, so the preview can show it.
    if (identities.has(identity) || ids.has(project.project_id))
      report.error('项目与性别重复，请合并分档后再导入')
    identities.add(identity)
    ids.add(project.project_id)
    projects.push(project)
  }
  return projects
}
