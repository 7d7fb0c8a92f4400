/*
 * Computes the total for a standard that has no formal rules. Either `tallyGroups` or
 * `tallyProjects` supplies the basic sum, and both leave it null while something is missing. The
 * adjustments run only on a complete sum, each working on the result of the one before. Of these,
 * only the cap adds a step to the trace.
 */
import { sumOf } from '../../../kit/numbers.ts'
import { entryOf, isBlank, listOf } from '../../../kit/plain-data.ts'
import { toHundredth } from '../../fitness/rounding.ts'
import type { RawMap, TraceStep } from '../record.ts'
import { plainNumber } from '../scoring/numbers.ts'
import type { BonusRule, EntranceStandard } from '../standard.ts'
import { roundBy } from './rounding.ts'
import { tallyGroups } from './selection.ts'
import type { ScoredProject, Tally } from './tally.ts'

/** The total under a standard without formal rules: selection, bonus, cap, rounding and floor, in this order. */
export function standardTotal(
  standard: EntranceStandard,
  scored: readonly ScoredProject[],
  raw: RawMap,
): Tally {
  const { selection_rules, total_cap, total_rounding, total_floor } = standard
  const tally = selection_rules ? tallyGroups(selection_rules, scored) : tallyProjects(scored)
  // Where no project applies nothing is missing, but the empty sum is no result either.
  if (tally.total === null || scored.length === 0) return { ...tally, total: null }

  // A full total that is still open caps nothing.
  const cap = plainNumber(standard.max_score ?? Number.NaN)
  let { total, trace } = tally
  const bonus = selection_rules ? sumOf(listOf(standard.bonus_rules).map((rule) => bonusOf(rule, raw))) : 0
  // A bonus never lifts the total above a known full score, even without `total_cap`: 29.6 + 1
  // stops at 30. If the full score is open, there is no such bound.
  if (bonus !== 0) total = Math.min(toHundredth(total + bonus), cap > 0 ? cap : Number.POSITIVE_INFINITY)
  if (total_cap && total > cap) {
    // Builds a new array, so the tally's own trace stays unchanged.
    trace = [...trace, capStep(cap, total)]
    total = cap
  }
  if (total_rounding) total = roundBy(total, total_rounding)
  const floor = plainNumber(total_floor ?? Number.NaN)
  // Comes after rounding so that the result cannot end below the floor. Without a floor the
  // comparison is with NaN, which is false.
  if (total < floor) total = floor
  return { ...tally, total: toHundredth(total), trace }
}

function tallyProjects(scored: readonly ScoredProject[]): Tally {
  const missing: string[] = []
  const trace: TraceStep[] = []
  for (const { project, score } of scored) {
    const { project_id, max_score: maxScore } = project
    // A score of 0 is a result; only null counts as missing.
    if (score === null) missing.push(project_id)
    else trace.push({ project_id, score, maxScore, contribution: score, expression: `得分直接计入 ${score}` })
  }
  return {
    total: missing.length === 0 ? sumOf(trace.map((step) => step.score)) : null,
    missing,
    trace,
    fullScore: sumOf(scored.map(({ project }) => plainNumber(project.max_score) || 0)),
  }
}

function bonusOf(rule: BonusRule, raw: RawMap): number {
  const result = entryOf(raw, rule.project_id)
  // A blank result must not be compared with the tiers, as it says nothing about what was
  // achieved.
  if (isBlank(result)) return 0
  const earned = listOf(rule.tiers)
    .filter((tier) => plainNumber(result) <= plainNumber(tier.max_raw))
    .map((tier) => plainNumber(tier.bonus) || 0)
  // The 0 covers the case that no tier was reached and keeps a bonus from being negative.
  return Math.max(0, ...earned)
}

function capStep(cap: number, total: number): TraceStep {
  return {
    slot: 'total_cap',
    project_id: '',
    score: cap,
    maxScore: cap,
    contribution: cap,
    expression: `总分封顶 ${cap}（原始合计 ${toHundredth(total)}）`,
  }
}
