import { textOf } from '../../../kit/plain-data.ts'
import { toHundredth } from '../../fitness/rounding.ts'
import { reaches, rungsOf, scoreProject } from '../scoring/project-score.ts'
import { rawNumber } from '../scoring/raw-result.ts'
import type { Direction, EntranceProject } from '../standard.ts'

export interface ItemGap {
  text: string
  /** Null at the top, where `threshold` and `direction` are missing too. */
  nextScore: number | null
  /** In the project's unit. */
  need: number
  threshold?: number
  direction?: Direction
}

/** The smallest step that would earn a result more points; null when the result cannot be placed on a ladder. */
export function itemGap(project: EntranceProject | null | undefined, raw: unknown): ItemGap | null {
  const value = rawNumber(project, raw)
  const rungs = project ? rungsOf(project) : []
  if (!project || value === null || rungs.length === 0) return null

  const score = scoreProject(project, value)
  const [nearest] = rungs
    .filter(([bound, worth]) => !reaches(project, value, bound) && worth > (score ?? 0))
    .sort(([a], [b]) => Math.abs(a - value) - Math.abs(b - value))
  if (!nearest) return score === null ? null : { text: '已满分', nextScore: null, need: 0 }

  const [threshold, nextScore] = nearest
  const { direction, unit } = project
  const need = toHundredth(Math.abs(threshold - value))
  const text = `${direction === 'lower_is_better' ? '再快' : '再多'} ${need}${textOf(unit)} → ${nextScore}分`
  return { text, nextScore, need, threshold, direction }
}
