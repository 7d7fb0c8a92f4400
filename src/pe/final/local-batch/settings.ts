import { entryOf, isBlank } from '../../../kit/plain-data.ts'
import { normalizeScheme } from '../scoring/scheme.ts'
import { numberOf } from '../scoring/values.ts'
import { type LocalProject, type LocalScheme, refuseReservedName } from './batch.ts'

/** The teacher's choice for one project, with the numbers as they stand in their fields. */
export interface ProjectSetting {
  mode?: string | undefined
  maxScore?: string | number | null | undefined
  weight?: string | number | null | undefined
}

/** By project name. A project that is left out waits for the computer. */
export type ProjectSettings = Readonly<Record<string, ProjectSetting>>

type Column = Pick<LocalProject, 'key' | 'name' | 'sourceKind'>

/** The projects under the teacher's choices; throws, in the teacher's words, at the first that cannot hold. */
export function validateLocalSettings(
  projects: readonly Column[],
  settings: ProjectSettings | undefined,
  scheme: LocalScheme | null | undefined,
): LocalProject[] {
  if (projects.length === 0) throw new Error('没有可用项目')
  return projects.map((project, place) => {
    const { name } = project
    if (!name || projects.findIndex((other) => other.name === name) < place)
      throw new Error('项目名称缺失或重复')
    refuseReservedName(name)
    return applySetting(project, entryOf(settings ?? {}, name) ?? {}, scheme?.mode === 'percent')
  })
}

/** Level lines need a total, and a total needs scores throughout. A scheme that the engine refuses throws its `StandardError`. */
export function checkScheme(projects: readonly LocalProject[], scheme: LocalScheme): void {
  if (projects.every(({ mode }) => mode === 'direct')) normalizeScheme(projects, scheme)
  else if (scheme.bands) throw new Error('尚有原始成绩待电脑判分，不能设置总评等级线')
}

function applySetting(
  { key, name, sourceKind }: Column,
  setting: ProjectSetting,
  needsWeight: boolean,
): LocalProject {
  const direct = setting.mode === 'direct'
  if (direct && sourceKind !== 'score') throw new Error(`项目“${name}”是原始成绩，不能直接当成分数`)
  const maxScore = numberOf(setting.maxScore)
  const weight = numberOf(setting.weight)
  if (weight === null ? !isBlank(setting.weight) : weight < 0 || weight > 100) {
    throw new Error(`项目“${name}”权重须在 0～100 之间`)
  }
  if (!direct) return { key, name, sourceKind, mode: 'pending', maxScore: null, weight: null }
  if (maxScore === null || maxScore <= 0 || (needsWeight && !weight)) {
    throw new Error(`项目“${name}”须填写大于 0 的满分${needsWeight ? '和 0～100 的权重' : ''}`)
  }
  return { key, name, sourceKind, mode: 'direct', maxScore, weight }
}
