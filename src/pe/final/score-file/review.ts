/*
 * Compares a preview with one selected class and one exam, and marks each project and student as
 * matched or blocked. The roster and the batch are looked up first, then projects are judged, then
 * students in file order, because a later row is checked against the uids taken by earlier ones.
 * Each finding goes into one list of issues that begins with the preview's own. Wherever a lookup
 * has several answers it counts as having none, so nothing is picked by guess.
 */
import { type Fields, rowsOf, trimmed } from '../../../kit/plain-data.ts'
import { normClass } from '../../class-key.ts'
import {
  errorAt,
  type FinalFilePreview,
  type FinalFileProject,
  type FinalFileStudent,
  type FinalImportIssue,
  hasNoError,
  WHOLE_FILE,
} from './preview.ts'

type Status = 'matched' | 'blocked'

export interface FinalFileReview extends FinalFilePreview {
  projects: (FinalFileProject & { status: Status })[]
  /** A row can be blocked, for its class or as a repeat, and still have found its student. */
  students: (FinalFileStudent & { status: Status; matchedUid: string })[]
}

/** The selected class and exam, and the lists of the computer's configuration. */
export interface ReviewConfig {
  className?: string | undefined
  batchId?: string | number | undefined
  classes?: readonly object[] | undefined
  students?: readonly object[] | undefined
  finalBatches?: readonly object[] | undefined
}

interface RosterStudent {
  uid: string
  number: string
  name: string
}

/** Holds a preview against the computer's roster and exam. A row gets a uid only where the roster confirms it. */
export function reviewAgainstConfig(preview: FinalFilePreview, config: ReviewConfig): FinalFileReview {
  const classKey = normClass(config.className)
  const roster = rosterOf(config, classKey)
  // Both ids are compared as trimmed text, so a numeric 7 in the list can meet "7" from a form.
  const batch = rowsOf(config.finalBatches).find(({ id }) => trimmed(id) === trimmed(config.batchId))
  const issues = [...preview.issues]
  // The review goes on with an empty roster, so the student rows are blocked too and not left
  // without a status.
  if (!roster) {
    issues.push(errorAt(WHOLE_FILE, 'CLASS_NOT_FOUND', '当前班级在电脑名单中不存在或不唯一，请重新选择班级'))
  }
  if (!batch) issues.push(errorAt(WHOLE_FILE, 'BATCH_NOT_FOUND', '当前期末批次已不存在，请刷新后重新选择'))

  // Records the findings and derives the status from the same list, so a blocked entry always has
  // an issue that explains it.
  const statusBy = (found: readonly FinalImportIssue[]): Status => {
    issues.push(...found)
    return found.length > 0 ? 'blocked' : 'matched'
  }
  const items = rowsOf(batch?.['items'])
  const projects = preview.projects.map((project) => ({
    ...project,
    status: statusBy(projectIssues(project, preview.projects, items)),
  }))
  const taken = new Set<string>()
  const students = preview.students.map((student) => {
    const { matchedUid, found } = matchStudent(student, classKey, roster ?? [], taken)
    // A blocked row takes its uid as well. If rows 3 and 5 both lead to u1, row 5 is the repeat
    // even when row 3 was blocked for its class.
    if (matchedUid) taken.add(matchedUid)
    return { ...student, status: statusBy(found), matchedUid }
  })
  // The preview's own verdict counts too: a file with reading errors cannot become ok here.
  return { ...preview, ok: preview.ok && hasNoError(issues), projects, students, issues }
}

/** The students of the one class that has this key; nothing when there is none, or more than one. */
function rosterOf({ classes, students }: ReviewConfig, classKey: string): RosterStudent[] | undefined {
  // The check for an empty key keeps a missing selection from matching classes whose names are
  // empty as well.
  const group = theOnly(rowsOf(classes).filter(({ name }) => classKey && normClass(name) === classKey))
  const groupId = trimmed(group?.['id']) || trimmed(group?.['class_id'])
  if (!groupId) return undefined
  // A student's classId decides alone when there is one; the class name is a fallback for entries
  // without it, so a stale name cannot pull someone into the class.
  return rowsOf(students)
    .filter(({ classId, className }) =>
      trimmed(classId) ? trimmed(classId) === groupId : normClass(className) === classKey,
    )
    .map(({ student_uid, id, student_number, studentId, name }) => ({
      uid: trimmed(student_uid) || trimmed(id),
      number: trimmed(student_number) || trimmed(studentId),
      name: trimmed(name),
    }))
}

function projectIssues(
  { name, header, kind, table }: FinalFileProject,
  columns: readonly FinalFileProject[],
  items: readonly Fields[],
): FinalImportIssue[] {
  const issues: FinalImportIssue[] = []
  const block = (code: string, message: string) => issues.push(errorAt({ table, row: 0 }, code, message))
  const item = theOnly(items.filter((row) => trimmed(row['name']) === name))
  // The column itself is in the list, so one hit is normal. Two tables that both have 跳绳 block
  // both columns.
  if (columns.filter((column) => column.name === name).length > 1) {
    block('PROJECT_MULTI_SOURCE', `项目“${name}”在文件里有多列或多个来源，不能自动选一个`)
  }
  // A column of converted scores passes only for an item without a criterion, as otherwise a score
  // of 90 would be converted again as if it were a result.
  if (!item) {
    block('PROJECT_NOT_MATCHED', `项目“${name}”在当前批次中不存在或不唯一`)
  } else if (kind === 'score' && item['criterion']) {
    block('PROJECT_SCORE_CONFLICT', `“${header}”是得分列，当前项目要求原始成绩，不能当作原始值`)
  }
  return issues
}

function matchStudent(
  row: FinalFileStudent,
  classKey: string,
  roster: readonly RosterStudent[],
  taken: ReadonlySet<string>,
): { matchedUid: string; found: FinalImportIssue[] } {
  const found: FinalImportIssue[] = []
  const block = (code: string, reason: string) =>
    found.push(errorAt(row.source, code, `学生“${row.name}”${reason}`))
  if (!classKey || normClass(row.className) !== classKey)
    block('CLASS_OUTSIDE_SELECTION', '不属于当前选择的班级')
  // Finding and confirming are separate steps: uid or number must lead to exactly one student, and
  // then name and number must agree before the uid is handed out.
  const candidate = theOnly(roster.filter((student) => isNamedBy(student, row)))
  const matchedUid = candidate && agrees(candidate, row) ? candidate.uid : ''
  if (!candidate) block('STUDENT_NOT_MATCHED', '的 UID/学号在当前班级无法唯一匹配')
  else if (!matchedUid) block('STUDENT_IDENTITY_CONFLICT', '的姓名或学号与电脑名册不一致')
  else if (taken.has(matchedUid)) block('STUDENT_DUPLICATE_MATCH', '在文件中重复指向同一电脑 UID')
  return { matchedUid, found }
}

/**
 * A uid in the row is decisive, with no second try by number if it fails. A row with neither finds
 * nobody; the name alone is not enough.
 */
function isNamedBy({ uid, number }: RosterStudent, { studentUid, studentNumber }: FinalFileStudent): boolean {
  return studentUid ? uid === studentUid : studentNumber !== '' && number === studentNumber
}

/**
 * A number missing on either side is no contradiction, but two that differ are, even when the uid
 * fits: "07" against "7" is a conflict.
 */
function agrees({ name, number }: RosterStudent, row: FinalFileStudent): boolean {
  return name === row.name && (!number || !row.studentNumber || number === row.studentNumber)
}

/**
 * Gives nothing for several rows just as for none, so callers treat an ambiguous match as a failed
 * one.
 */
function theOnly<Row>(rows: readonly Row[]): Row | undefined {
  return rows.length === 1 ? rows[0] : undefined
}
