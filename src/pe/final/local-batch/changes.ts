import { LONGEST, looksLikeFormula } from '../score-file/limits.ts'
import { lineOf } from '../scoring/values.ts'
import type { LocalFinalBatch, LocalScheme } from './batch.ts'
import { checkScheme, type ProjectSettings, validateLocalSettings } from './settings.ts'

/** The batch with one value changed; an empty value takes the old one away. */
export function updateLocalCell(
  batch: LocalFinalBatch,
  localRowId: string,
  projectName: string,
  value: unknown,
): LocalFinalBatch {
  const student = batch.students.find((row) => row.localRowId === localRowId)
  if (!student || !batch.projects.some(({ name }) => name === projectName)) {
    throw new Error('学生或项目已变化，请重新打开批次')
  }
  const raw = lineOf(value)
  if (raw.length > LONGEST.value || looksLikeFormula(raw)) throw new Error('成绩格式异常，请核对')
  const raws = { ...student.raws, [projectName]: raw }
  if (!raw) delete raws[projectName]
  return { ...batch, students: batch.students.map((row) => (row === student ? { ...row, raws } : row)) }
}

/** The batch with other choices for its projects, under the scheme that it has. */
export function updateLocalSettings(batch: LocalFinalBatch, settings: ProjectSettings): LocalFinalBatch {
  return { ...batch, projects: validateLocalSettings(batch.projects, settings, batch.scheme) }
}

/** The batch with another scheme and the choices that go with it. */
export function updateLocalScheme(
  batch: LocalFinalBatch,
  scheme: LocalScheme,
  settings: ProjectSettings,
): LocalFinalBatch {
  const changed = updateLocalSettings({ ...batch, scheme }, settings)
  checkScheme(changed.projects, scheme)
  return changed
}
