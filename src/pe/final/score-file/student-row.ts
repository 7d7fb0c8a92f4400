/*
 * Turns one row of cells into a student record and a list of issues, using the columns that were
 * found in the header. Texts are cut to their allowed length for the record, while the length
 * checks look at the uncut cells. Problems are returned beside the student instead of being
 * thrown, and nothing here compares one row with another.
 */
import type { IdentityField } from './column-labels.ts'
import { LONGEST, looksLikeFormula } from './limits.ts'
import {
  errorAt,
  type FinalFileStudent,
  type FinalImportIssue,
  type Place,
  type PreviewOptions,
  warningAt,
} from './preview.ts'
import type { Columns } from './table-header.ts'

/** One student of a table, and what is wrong with that row by itself. Doubtful values stay for the teacher to see. */
export function readStudentRow(
  cells: readonly string[],
  { fields, projects }: Columns,
  source: Place,
  options: PreviewOptions,
): { student: FinalFileStudent; issues: FinalImportIssue[] } {
  // A field without a column looks up index -1, which an array does not have, and so reads as
  // empty, like a cell beyond the end of a short row.
  const cellOf = (field: IdentityField) => cells[fields.get(field) ?? -1] ?? ''
  const identity = (field: IdentityField) => cellOf(field).slice(0, longest(field))
  const results = projects.map(({ column, project }) => ({ project, raw: cells[column] ?? '' }))
  // A class in the row wins over the one from the options.
  const student: FinalFileStudent = {
    name: identity('name'),
    className: identity('className') || (options.className ?? '').slice(0, LONGEST.identity),
    studentNumber: identity('studentNumber'),
    studentUid: identity('studentUid'),
    gender: identity('gender'),
    grade: identity('grade'),
    values: results.map(({ project, raw }) => ({
      projectKey: project.key,
      raw: raw.slice(0, LONGEST.value),
    })),
    missingProjects: results.filter(({ raw }) => !raw).map(({ project }) => project.key),
    source,
  }
  // Must read the cells again, because the student's fields are already cut and could not be too
  // long. One issue covers all overlong fields of the row.
  const overlong = [...fields.keys()].some((field) => cellOf(field).length > longest(field))
  const issues = [
    ...(overlong ? [errorAt(source, 'FIELD_TOO_LONG', '身份字段过长，请核对原表')] : []),
    ...results.flatMap(({ project, raw }) => valueIssues(project.name, raw, source)),
    ...gapsOf(student, options),
  ]
  return { student, issues }
}

function longest(field: IdentityField): number {
  return field === 'name' ? LONGEST.name : LONGEST.identity
}

function valueIssues(project: string, raw: string, place: Place): FinalImportIssue[] {
  const issues: FinalImportIssue[] = []
  if (raw.length > LONGEST.value) issues.push(errorAt(place, 'VALUE_TOO_LONG', `项目“${project}”的值过长`))
  // Tested on the full text and independently of its length, so one value can raise both issues.
  if (looksLikeFormula(raw)) {
    issues.push(errorAt(place, 'FORMULA_LIKE', `项目“${project}”含公式样式文本，需人工核对`))
  }
  return issues
}

function gapsOf(student: FinalFileStudent, { localOnly }: PreviewOptions): FinalImportIssue[] {
  const { source, missingProjects } = student
  const issues: FinalImportIssue[] = []
  if (!student.name) issues.push(errorAt(source, 'NAME_MISSING', '有成绩但没有学生姓名'))
  if (!student.className) issues.push(errorAt(source, 'CLASS_MISSING_ROW', '学生班级为空'))
  // Either of the two is enough to identify a student.
  if (!student.studentNumber && !student.studentUid) {
    const issueAt = localOnly ? warningAt : errorAt
    const message = '缺少学号或明确的学生 UID；本机可留存，连接电脑时必须逐人核对'
    issues.push(issueAt(source, 'IDENTITY_MISSING', message))
  }
  // A typed 0 is a non-empty text and so counts as filled in. However many projects are blank, the
  // row gets one warning with their number.
  if (missingProjects.length > 0) {
    const message = `有 ${missingProjects.length} 个项目未填写；缺项保留为空，不按 0 分`
    issues.push(warningAt(source, 'SCORE_MISSING', message))
  }
  return issues
}
