import type { EntranceProject } from '../../standard.ts'
import { normProjName } from '../project-library.ts'
import type { Structure } from './structure.ts'

const TOLERANCE = 1e-9

/** In a table that tells the sexes apart, each project that only one of them has. */
export function sexCoverageWarnings(projects: readonly EntranceProject[]): string[] {
  const byName = new Map<string, { name: string; sexes: Set<string | undefined> }>()
  for (const { name, gender } of projects) {
    const form = normProjName(name)
    const entry = byName.get(form) ?? { name, sexes: new Set() }
    entry.sexes.add(gender)
    byName.set(form, entry)
  }
  const entries = [...byName.values()]
  if (!entries.some(({ sexes }) => sexes.has('男') && sexes.has('女'))) return []
  return entries
    .filter(({ sexes }) => sexes.size === 1 && !sexes.has('不限'))
    .map(
      ({ name, sexes }) =>
        `「${name}」只有${sexes.has('男') ? '男生' : '女生'}档，请核对是否缺另一性别的评分表`,
    )
}

/** Where the total is a plain sum, a sum of full scores that misses it. */
export function totalCoverageWarnings(projects: readonly EntranceProject[], structure: Structure): string[] {
  const total = structure.max_score ?? 0
  const sum = projects.reduce((sofar, project) => sofar + (project.max_score || 0), 0)
  const differs = total > 0 && sum > 0 && Math.abs(sum - total) > TOLERANCE
  if (structure.selection_rules || !differs) return []
  return [`逐项求和各项目满分合计 ${sum}，与考试总分 ${total} 不一致，请核对项目满分或结构页`]
}
