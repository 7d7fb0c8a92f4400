/*
 * Puts results into the short texts that stand beside an input, a lap or a line of smart entry.
 * Typed text first goes through `smartSeconds`, which gives undefined for what it cannot read;
 * numbers that are already raw go straight to `scoreProject`, where null means there is no score
 * to show. A `max_score` of zero marks a project that only deducts, and its scores are worded as
 * deductions instead of points.
 */
import { isReferenceStandard } from '../../../../entrance/scoring/identity.ts'
import { scoreProject } from '../../../../entrance/scoring/project-score.ts'
import { isTimed, longRunProject } from '../../../../entrance/scoring/raw-result.ts'
import type { EntranceProject, EntranceStandard } from '../../../../entrance/standard.ts'
import { durationSeconds } from '../../../score-entry/input/text.ts'
import { isLowScore } from '../../../score-page/heat/roster.ts'
import { smartSeconds } from './results.ts'

/** How the page reads the typed text; empty when it cannot. */
export function valuePreview(typed: string, project: EntranceProject): string {
  const raw = smartSeconds(typed, project)
  if (raw === undefined) return ''
  // On a long run "3.38" has become 218 seconds by now, so the teacher sees it as a duration and
  // can tell how it was understood.
  return longRunProject(project) ? durationSeconds(raw) : `${raw} ${project.unit ?? ''}`.trim()
}

/**
 * The unit follows the text as it is typed: on a timed project "1:05" is labelled 分:秒, while
 * "8.05" keeps the project's own unit.
 */
export function unitLabel(typed: string, project: EntranceProject): string {
  return isTimed(project) && /[:分′']/.test(typed) ? '分:秒' : project.unit
}

/** What the typed text is worth. */
export function scorePreview(typed: string, project: EntranceProject, standard: EntranceStandard): string {
  if (!typed.trim()) return ''
  const raw = smartSeconds(typed, project)
  if (raw === undefined) return '格式待确认'
  const score = scoreProject(project, raw)
  const { max_score, manual_only, estimated } = project
  // Comes before the general null case: a score entered by hand has no ladder that could lack a
  // step, so the reason given is the full score.
  if (score === null && manual_only) return `= 超出项目满分（最多 ${max_score} 分）`
  const reference = isReferenceStandard(standard) ? `${standard.reference_from} 届参考 ` : ''
  if (score === null) return `${reference}标准未含此档`
  const worth = max_score === 0 ? deduction(score, project) : `${score} 分（满分 ${max_score}）`
  return `${reference}${estimated ? '估算 ' : ''}= ${worth}`
}

/** What a lap is worth; nothing where the table does not say. */
export function lapScore(
  seconds: number,
  project: EntranceProject,
): { text: string; low: boolean } | undefined {
  const score = scoreProject(project, seconds)
  if (score === null) return undefined
  const about = project.estimated ? '约' : ''
  if (project.max_score > 0) return { text: `${about}${score}分`, low: isLowScore(score, project.max_score) }
  // Scores of a deducting project are zero or negative: -1 reads 扣1分, and whatever is below zero
  // counts as low, as there is no full score to measure it against.
  return { text: score < 0 ? `${about}扣${-score}分` : `${about}不扣分`, low: score < 0 }
}

/** For a line of smart entry. */
export function linePreview(raw: number, project: EntranceProject): string {
  const score = scoreProject(project, raw)
  const worth = score === null ? '' : ` · 模拟折算 ${score} 分${project.estimated ? '（估算）' : ''}`
  return `原始成绩 ${raw}${project.unit}${worth}`
}

function deduction(score: number, { floor_score }: EntranceProject): string {
  // A `floor_score` of -2 reads as at most 2 points off; where it is missing or zero, the limit is
  // left out.
  const most = Math.abs(floor_score ?? 0)
  return `${score < 0 ? `扣 ${-score} 分` : '不扣分'}${most ? `（扣分制，最多扣 ${most} 分）` : '（扣分制）'}`
}
