/*
 * Works out per-project statistics for a group of students. analyzeItems picks the projects,
 * resultsIn gathers the scores that count in each, and statsOf turns them into figures, with
 * averageOf supplying those by gender. A project without results is dropped before statsOf, which
 * relies on having at least one. Deductions, whose full mark is 0, take their own path wherever a
 * share of the full mark would be needed.
 */
import { sumOf } from '../../../kit/numbers.ts'
import { entryOf, listOf } from '../../../kit/plain-data.ts'
import { toTenth } from '../../fitness/rounding.ts'
import type { AnalyzedRecord } from '../record.ts'
import { mean, numText, percentOf, roundedMean } from '../scoring/numbers.ts'
import { rawNumber } from '../scoring/raw-result.ts'
import { appliesTo, type EntranceProject, type EntranceStandard } from '../standard.ts'
import { fullMarkOf, isDeduction } from './full-mark.ts'

export interface ItemStats {
  project_id: string
  name: string
  unit: string
  max: number
  group: string
  /** How many students have a score; every other figure is about these. */
  n: number
  avgScore: number
  /** Null for a deduction. */
  scoreRate: number | null
  fullRate: number
  /** Students at or below 60 % of the full mark; for a deduction, those who lost points. */
  lowN: number
  avgRaw: number | null
  maleAvg: number | null
  femaleAvg: number | null
}

type Student = Pick<AnalyzedRecord, 'gender' | 'raw' | 'scores'>

/**
 * One student's part in one project. `raw` may be null although the score counts.
 */
interface Result {
  gender: string | undefined
  score: number
  raw: number | null
}

/** Figures for each measured, examined project in which somebody has a score. */
export function analyzeItems(
  standard: Pick<EntranceStandard, 'projects'> | null | undefined,
  students: readonly Student[] | null | undefined,
): ItemStats[] {
  // A project counts as active unless `active` is exactly false, so leaving the field out keeps it
  // in.
  return listOf(standard?.projects)
    .filter((project) => !project.manual_only && project.active !== false)
    .flatMap((project) => {
      const results = resultsIn(project, listOf(students))
      return results.length > 0 ? statsOf(project, results) : []
    })
}

function resultsIn(project: EntranceProject, students: readonly Student[]): Result[] {
  const results: Result[] = []
  for (const { gender, scores, raw } of students) {
    const score = numText(entryOf(scores, project.project_id))
    // A score of 0 stays in, since null alone means missing. A score in a project that does not
    // apply to the student's gender is skipped, even if one was stored.
    if (score === null || !appliesTo(project, gender)) continue
    results.push({ gender, score, raw: rawNumber(project, entryOf(raw, project.project_id)) })
  }
  return results
}

function statsOf(project: EntranceProject, results: readonly Result[]): ItemStats {
  const max = fullMarkOf(project)
  const deduction = isDeduction(project)
  const scores = results.map((result) => result.score)
  // Kept unrounded so that `scoreRate` is not built on a rounded figure. The list is never empty
  // here, which rules out a division by zero.
  const average = sumOf(scores) / scores.length
  // With a full mark of 10, a score of 6 still counts in `lowN`. For a deduction that formula
  // would give a bound of 0 and count the students who lost nothing, hence the separate test below
  // 0. `fullRate` needs no such case: scores 0, -1 and 0 against 0 give 66.7.
  return {
    project_id: project.project_id,
    name: project.name,
    unit: project.unit,
    max,
    group: project.group_id,
    n: scores.length,
    avgScore: toTenth(average),
    scoreRate: deduction ? null : percentOf(average, max),
    fullRate: percentOf(scores.filter((score) => score >= max).length, scores.length),
    lowN: scores.filter((score) => (deduction ? score < 0 : score <= 0.6 * max)).length,
    avgRaw: mean(results.map((result) => result.raw)),
    maleAvg: averageOf('男', results),
    femaleAvg: averageOf('女', results),
  }
}

function averageOf(gender: string, results: readonly Result[]): number | null {
  // Students whose gender is neither of the two words asked for are in the overall average but in
  // neither of these.
  const scores = results.filter((result) => result.gender === gender).map((result) => result.score)
  return roundedMean(scores, toTenth)
}
