import { numText } from '../../../../entrance/scoring/numbers.ts'
import { scoreProject } from '../../../../entrance/scoring/project-score.ts'
import { goesBelowZero, isTimed, longRunProject } from '../../../../entrance/scoring/raw-result.ts'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import type { GradeEntry } from '../../../score-entry/live-grade/board.ts'
import { judge } from '../../../score-entry/live-grade/judge.ts'
import { distinctName, type Pupil } from '../work/pupils.ts'
import type { Attempt } from '../work/state.ts'
import { scoreOf } from './results.ts'

/** Deductions and scores that are entered by hand have no ladder to climb. */
export function hasBoard({ max_score, manual_only, thresholds }: EntranceProject): boolean {
  return max_score > 0 && !manual_only && thresholds?.length > 0
}

/** What a result is worth on the board; nothing for one that has no score. */
export function judgeResult(raw: number, project: EntranceProject) {
  return judge({
    rows: project.thresholds,
    maxScore: project.max_score,
    raw,
    score: scoreProject(project, raw),
  })
}

/** A student's best result, whether the phone or the computer has it; of equal scores the first. */
export function boardEntry(
  pupil: Pupil,
  results: { phone: readonly Attempt[]; computer: readonly { raw?: unknown }[] },
  project: EntranceProject,
): GradeEntry | undefined {
  const belowZero = goesBelowZero(project)
  let best: { raw: number; score: number } | undefined
  const offer = (raw: number | null, score: number | null) => {
    if (raw === null || score === null || (raw < 0 && !belowZero) || (raw === 0 && isTimed(project))) return
    if (!best || score > best.score) best = { raw, score }
  }
  for (const { record } of results.phone) offer(record.raw, scoreOf(record, project))
  for (const { raw } of results.computer) offer(numText(raw), scoreProject(project, raw))
  return (
    best && { key: pupil.refKey, name: distinctName(pupil), ...best, judge: judgeResult(best.raw, project) }
  )
}

export function liveGradeUnit(project: EntranceProject): string {
  const { unit = '' } = project
  if (unit.includes('秒')) return longRunProject(project) ? 'minsec' : 's'
  if (unit === '米') return 'm'
  if (unit === '厘米') return 'cm'
  return /[个次]/.test(unit) ? 'count' : unit
}
