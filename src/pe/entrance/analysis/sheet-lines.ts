/*
 * Turns a student's analysed record into the texts and figures of the parents' sheet. projectLine
 * looks up raw result, score and full mark of one project, and the finished lines are what
 * focusLines and totalText work on. The student may be partial: a missing value becomes a dash, a
 * null or an absent total.
 */
import { entryOf, isBlank, textOf } from '../../../kit/plain-data.ts'
import { twoDigits } from '../../../kit/text/two-digits.ts'
import type { AnalyzedRecord } from '../record.ts'
import { numText, percentOf } from '../scoring/numbers.ts'
import { isTimed, minutesAndSeconds, rawNumber } from '../scoring/raw-result.ts'
import type { EntranceProject } from '../standard.ts'
import { band6OfPct } from './bands.ts'
import { fullMarkOf, isDeduction } from './full-mark.ts'
import { itemGap } from './item-gap.ts'

/** What the parents' sheet says of one project. */
export interface ProjectLine {
  project: EntranceProject
  name: string
  result: string
  score: number | null
  fullMark: number
  /** Null without a score, and for a deduction. */
  percent: number | null
  gap: string
}

const ESTIMATE_MARK = '（估算）'
const FOCUS_PROJECTS = 3

export function projectLine(project: EntranceProject, student: Partial<AnalyzedRecord>): ProjectLine {
  const raw = entryOf(student.raw, project.project_id)
  const score = numText(entryOf(student.scores, project.project_id))
  const fullMark = fullMarkOf(project)
  return {
    project,
    name: textOf(project.name) + (project.estimated ? ESTIMATE_MARK : ''),
    result: resultText(project, raw),
    score,
    fullMark,
    percent: score === null || isDeduction(project) ? null : percentOf(score, fullMark),
    gap: gapText(project, raw, score),
  }
}

/** The lowest scores, where points are easiest to gain. A deduction that cost nothing has none to give. */
export function focusLines(lines: readonly ProjectLine[]): ProjectLine[] {
  // Filtering makes a new array, so the sort leaves the caller's lines in project order. Equal
  // scores keep that order too: 9, 8, 9, 10, 8, 7 yields the 7, then the two 8s as they were
  // listed. Scores are compared as they stand, not as percentages.
  return lines
    .filter(({ project, score }) => score !== null && (!isDeduction(project) || score < 0))
    .sort((a, b) => (a.score ?? 0) - (b.score ?? 0))
    .slice(0, FOCUS_PROJECTS)
}

/** The total with its band; nothing while it is pending. */
export function totalText(
  student: Partial<AnalyzedRecord>,
  lines: readonly ProjectLine[],
): string | undefined {
  const total = numText(student.total)
  const fullMark = numText(student.max_score)
  // A full mark of zero counts as pending too, so no percentage is taken of it.
  if (total === null || !fullMark) return undefined
  // An estimated project without a score had no part in the total, so it does not mark it as
  // estimated.
  const estimated = lines.some(({ project, score }) => project.estimated && score !== null)
  return `${total}/${fullMark} · ${bandText(percentOf(total, fullMark))}${estimated ? ESTIMATE_MARK : ''}`
}

export function bandText(percent: number | null): string {
  const { label, foot } = band6OfPct(percent)
  return foot ? `${label}（${foot}）` : label
}

function resultText(project: EntranceProject, raw: unknown): string {
  if (isBlank(raw)) return '—'
  // A timed result is shown in minutes and seconds, 276 as 4'36. One that rawNumber cannot read is
  // shown as it was entered.
  const time = isTimed(project) ? rawNumber(project, raw) : null
  if (time === null) return textOf(raw)
  const [minutes, seconds] = minutesAndSeconds(time)
  return `${minutes}'${twoDigits(seconds)}`
}

function gapText(project: EntranceProject, raw: unknown, score: number | null): string {
  // A score without a raw result was brought in as a score, so there is no distance to measure.
  if (isBlank(raw)) return score === null ? '未测' : '按分数导入'
  return itemGap(project, raw)?.text ?? '已达该档上限'
}
