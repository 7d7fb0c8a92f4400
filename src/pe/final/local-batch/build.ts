/*
 * Turns a file's preview, or a roster without values, into a batch that lives on the phone. The
 * checks run first and throw at the first fault, so a caller gets either a complete batch or none.
 * Columns are merged into projects by name, the teacher's settings are applied to those, and then
 * the scheme is checked against the result. Each row finally becomes a student whose values are
 * filed under project names instead of column keys.
 */
import { trimmed } from '../../../kit/plain-data.ts'
import { normClass } from '../../class-key.ts'
import type { FinalFileProject, FinalFileStudent } from '../score-file/preview.ts'
import { lineOf } from '../scoring/values.ts'
import {
  BATCH_DATE,
  BATCH_ID,
  type LocalFinalBatch,
  type LocalProject,
  type LocalScheme,
  type LocalStudent,
} from './batch.ts'
import { checkScheme, type ProjectSettings, validateLocalSettings } from './settings.ts'

type Column = Pick<FinalFileProject, 'key' | 'name' | 'kind'>
type Row = Pick<FinalFileStudent, 'name' | 'className'> & Partial<FinalFileStudent>

/** The preview of a file, or the same made up of a roster's students without values. */
export interface BatchContent {
  ok: boolean
  projects: readonly Column[]
  students: readonly Row[]
}

export interface BatchOptions {
  id: string
  name: string
  date: string
  fileName?: string | undefined
  createdAt?: string | undefined
  settings?: ProjectSettings | undefined
  scheme?: LocalScheme | null | undefined
}

/** A new phone-only batch; throws, in the teacher's words, when the content cannot be one. */
export function buildLocalBatch(
  preview: BatchContent | null | undefined,
  options: BatchOptions,
): LocalFinalBatch {
  if (!preview?.ok) throw new Error('文件还有格式错误，请先核对')
  const id = trimmed(options.id)
  const name = lineOf(options.name)
  const date = trimmed(options.date)
  if (!name || name.length > 80 || !BATCH_DATE.test(date) || !BATCH_ID.test(id)) {
    throw new Error('请填写有效的批次名与日期')
  }
  // Without a chosen scheme the scores are simply summed, so weights are not required.
  const scheme = options.scheme ?? { mode: 'sum', maxTotal: null, bands: null }
  // The settings must be applied before `checkScheme`, which looks at the resulting modes: level
  // lines are refused while a project is still pending.
  const projects = validateLocalSettings(localProjects(preview.projects), options.settings, scheme)
  checkScheme(projects, scheme)
  checkIdentities(preview.students)
  // Columns of several tables may have different keys but one name. This map leads each key to the
  // shared project, so the names must be trimmed here just as in `localProjects`.
  const projectNames = new Map(preview.projects.map((column) => [column.key, trimmed(column.name)]))
  return {
    id,
    name,
    date,
    source: lineOf(options.fileName).slice(0, 120) || '手机逐人录入',
    createdAt: trimmed(options.createdAt),
    projects,
    students: preview.students.map((row, place) => studentOf(row, `${id}-r${place + 1}`, projectNames)),
    scheme,
    computerStatus: 'local-only',
  }
}

/** One project for each name, in however many tables it has a column; all still wait for the computer. */
function localProjects(columns: readonly Column[]): LocalProject[] {
  const projects = new Map<string, LocalProject>()
  for (const column of columns) {
    const name = trimmed(column.name)
    // The first column of a name is compared with its own kind and passes. A later one must agree:
    // 跳绳 as scores in one table and as raw results in another is refused.
    if ((projects.get(name)?.sourceKind ?? column.kind) !== column.kind) {
      throw new Error(`项目“${name}”同时有原始成绩和得分列，请整理后再建批`)
    }
    // Setting a name again keeps its first place in the Map, so projects stay in the order in
    // which they first appear.
    projects.set(name, {
      key: name,
      name,
      sourceKind: column.kind,
      mode: 'pending',
      maxScore: null,
      weight: null,
    })
  }
  return [...projects.values()]
}

/** On the computer a teacher will have to tell every two students of a class apart. */
function checkIdentities(rows: readonly Row[]): void {
  const uids = new Set<string>()
  const numbers = new Set<string>()
  const isNumbered = new Map<string, boolean>()
  for (const row of rows) {
    const classKey = normClass(row.className)
    // Gives the empty text when there is nothing to compare; otherwise the class key is put in
    // front, so number 1 may occur once in each class.
    const inClass = (text: string | undefined) => trimmed(text) && `${classKey}|${trimmed(text)}`
    const uid = inClass(row.studentUid)
    const number = inClass(row.studentNumber)
    const name = inClass(row.name)
    const numbered = Boolean(uid || number)
    if (uid && uids.has(uid)) throw new Error('同班学生 UID 重复，请核对原文件后建批')
    if (number && numbers.has(number)) throw new Error('同班学号重复，请核对原文件后建批')
    // Namesakes pass only if each has a uid or a number. A numbered 张三 followed by one without is
    // refused, and so is the reverse order. Remembering the latest row is enough, because any
    // earlier pair that passed was numbered throughout.
    if (isNumbered.has(name) && !(numbered && isNumbered.get(name))) {
      throw new Error('同班同名且有学生缺身份编号，请在原文件补学号后建批')
    }
    uids.add(uid)
    numbers.add(number)
    isNumbered.set(name, numbered)
  }
}

function studentOf(row: Row, localRowId: string, projectNames: ReadonlyMap<string, string>): LocalStudent {
  const raws = new Map<string, string>()
  for (const { projectKey, raw } of row.values ?? []) {
    const project = projectNames.get(projectKey)
    // Blank values are dropped before the duplicate check, so 8.6 in one column and nothing in
    // another of the same project is fine, while two filled columns throw.
    if (!project || !trimmed(raw)) continue
    if (raws.has(project)) throw new Error(`同一学生的项目“${project}”在文件中重复`)
    raws.set(project, trimmed(raw))
  }
  return {
    localRowId,
    name: trimmed(row.name),
    className: trimmed(row.className),
    fileNumber: trimmed(row.studentNumber),
    fileUid: trimmed(row.studentUid),
    gender: trimmed(row.gender),
    raws: Object.fromEntries(raws),
    source: { ...row.source },
  }
}
