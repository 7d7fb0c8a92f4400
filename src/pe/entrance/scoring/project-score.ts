import { listOf } from '../../../kit/plain-data.ts'
import { toHundredth } from '../../fitness/rounding.ts'
import type { EntranceProject, Rung } from '../standard.ts'
import { numText, plainNumber } from './numbers.ts'
import { rawNumber, validRaw } from './raw-result.ts'

/** What a raw result is worth; null when it cannot be scored, which is not the same as 0. */
export function scoreProject(project: EntranceProject, raw: unknown): number | null {
  const value = rawNumber(project, raw)
  if (value === null) return null
  if (project.manual_only) return validRaw(project, value) ? value : null
  const rungs = rungsOf(project)
  if (rungs.length === 0) return null

  const reached = hardestReached(project, rungs, value)
  if (!reached) return numText(plainNumber(project.floor_score ?? 0))
  return numText(project.interpolate === true ? interpolated(project, rungs, value) : reached[1])
}

/** The ladder in numbers, in its stored order. */
export function rungsOf(project: EntranceProject): Rung[] {
  return listOf(project.thresholds).map((rung) => [plainNumber(rung?.[0]), plainNumber(rung?.[1])])
}

/** Whether a result is at least as good as a bound. */
export function reaches(project: EntranceProject, value: number, bound: number): boolean {
  return project.direction === 'lower_is_better' ? value <= bound : value >= bound
}

/** Of two rungs with the same bound the first one counts. */
function hardestReached(project: EntranceProject, rungs: readonly Rung[], value: number): Rung | undefined {
  let hardest: Rung | undefined
  for (const rung of rungs) {
    if (!reaches(project, value, rung[0])) continue
    if (!hardest || !reaches(project, hardest[0], rung[0])) hardest = rung
  }
  return hardest
}

/** For a result that reaches the ladder: the point between its two rungs, or the top score beyond the best one. */
function interpolated(project: EntranceProject, rungs: Rung[], value: number): number | undefined {
  const lowerIsBetter = project.direction === 'lower_is_better'
  const ascending = rungs.sort((a, b) => a[0] - b[0])
  const next = ascending.findIndex(([bound]) => (lowerIsBetter ? value <= bound : value < bound))
  const below = ascending[next - 1]
  const above = ascending[next]
  if (!below || !above) return ascending.at(lowerIsBetter ? 0 : -1)?.[1]
  return toHundredth(below[1] + ((above[1] - below[1]) * (value - below[0])) / (above[0] - below[0]))
}
