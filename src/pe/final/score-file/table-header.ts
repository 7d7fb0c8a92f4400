import type { Grid } from '../../standard-file/source.ts'
import { mergeGroupHeaders } from '../sheets/group-headers.ts'
import { fieldOf, type IdentityField, projectKindOf, projectNameOf } from './column-labels.ts'
import { LONGEST } from './limits.ts'
import { errorAt, type FinalFileProject, type FinalImportIssue, type Place } from './preview.ts'

export interface Header {
  labels: string[]
  /** Counted from 1; the upper one of two. */
  row: number
  /** The first row under the header, counted from 0. */
  dataStart: number
}

/** Which column of a table holds what. */
export interface Columns {
  fields: Map<IdentityField, number>
  projects: { column: number; project: FinalFileProject }[]
}

/** Title rows may stand above a header, but not more than fit on a screen. */
const SEARCHED_ROWS = 7

/** A table's header of two rows or, failing that, of one. */
export function headerAt(grid: Grid): Header | undefined {
  const merged = mergeGroupHeaders(grid)
  if (merged) return { labels: merged.headers, row: merged.dataStart - 1, dataStart: merged.dataStart }
  const place = grid.slice(0, SEARCHED_ROWS).findIndex(namesStudentAndProject)
  const labels = grid[place]
  return labels && { labels, row: place + 1, dataStart: place + 1 }
}

/** The columns under a header. Their keys count on from the projects of earlier tables. */
export function readColumns(
  labels: readonly string[],
  place: Place,
  earlierProjects: number,
): Columns & { issues: FinalImportIssue[] } {
  const fields: Columns['fields'] = new Map()
  const projects: Columns['projects'] = []
  const issues: FinalImportIssue[] = []
  const refuse = (code: string, message: string) => issues.push(errorAt(place, code, message))

  const addField = (field: IdentityField, label: string, column: number) => {
    if (fields.has(field)) refuse('DUPLICATE_FIELD', `身份列“${title(label)}”重复，不能自动选一列`)
    else fields.set(field, column)
  }

  const addProject = (fullName: string, label: string, column: number) => {
    const name = title(fullName)
    const kind = projectKindOf(label)
    if (name !== fullName) refuse('PROJECT_TOO_LONG', '项目名称过长，请核对表头')
    if (projects.some(({ project }) => project.name === name && project.kind === kind)) {
      refuse('DUPLICATE_PROJECT', `项目“${name}”的同类列重复，不能静默覆盖`)
    }
    const key = `p${earlierProjects + projects.length + 1}`
    const header = label.slice(0, LONGEST.header)
    projects.push({ column, project: { key, name, header, kind, table: place.table } })
  }

  for (const [column, label] of labels.entries()) {
    const field = fieldOf(label)
    if (!label || field === 'ignored') continue
    const name = projectNameOf(label)
    if (field) addField(field, label, column)
    else if (name) addProject(name, label, column)
    else refuse('PROJECT_UNNAMED', `项目列缺少项目名称：${title(label)}`)
  }
  return { fields, projects, issues }
}

function namesStudentAndProject(row: readonly string[]): boolean {
  return (
    row.some((cell) => fieldOf(cell) === 'name') && row.some((cell) => !fieldOf(cell) && projectNameOf(cell))
  )
}

function title(text: string): string {
  return text.slice(0, LONGEST.title)
}
