/*
 * Computes a student's total slot by slot from formal rules. `calculate` first has the rules
 * validated and gives up with the errors if there are any. It then settles one project per slot,
 * sorting obstacles into `missing`, which further input can settle, and `blocked`, which holds
 * conflicts. Slots that work out become trace steps, and their contributions are summed only when
 * both lists are empty.
 */
import { sumOf } from '../../../kit/numbers.ts'
import { entryOf, type Fields, listOf, textOf } from '../../../kit/plain-data.ts'
import type { EntranceRecord, TraceStep } from '../record.ts'
import {
  appliesTo,
  type EntranceProject,
  type EntranceRuleRounding,
  type EntranceScoringSlot,
  type EntranceStandard,
} from '../standard.ts'
import { roundBy } from './rounding.ts'
import { ruleNumber, validate } from './rule-check.ts'

export interface ScoringTraceStep extends TraceStep {
  slot: string
  contributionMax: number
  rounding: EntranceRuleRounding
}

export interface EntranceRuleResult {
  /** Null while anything is missing or blocked. */
  total: number | null
  /** Projects without a score, and slots whose choice is still open. */
  missing: string[]
  blocked: string[]
  /** Absent when the rules themselves were refused. */
  trace?: ScoringTraceStep[]
}

/** What the scoring engine needs of the interpreter; it also works without one. */
export interface RuleInterpreter {
  calculate: typeof calculate
}

/** A student's formal total: each slot takes the project that the student chose and scales its score. */
export function calculate(
  standard: Partial<EntranceStandard>,
  record: Pick<EntranceRecord, 'gender' | 'selected_project_ids'>,
  scores?: Fields | null,
): EntranceRuleResult {
  const { ok, errors } = validate(standard)
  const rules = standard.calculation_rules
  if (!ok || !rules) return { total: null, missing: [], blocked: errors }

  const selected = listOf(record.selected_project_ids)
  // Projects that are inactive or do not apply to the student's gender drop out here, so a slot
  // listing several may be left with one candidate.
  const relevant = listOf(standard.projects).filter(
    (project) => project.active !== false && appliesTo(project, record.gender),
  )
  const blocked = selectionProblems(record.selected_project_ids)
  const missing: string[] = []
  const trace: ScoringTraceStep[] = []
  // Guards against one project filling two slots and later shows which selected projects were
  // used.
  const counted = new Set<string>()

  for (const slot of rules.components) {
    const candidates = relevant.filter((project) => slot.project_ids.includes(project.project_id))
    const chosen = candidates.filter((project) => selected.includes(project.project_id))
    // A sole candidate needs no choice by the student. With several, the chosen one is taken, and
    // the branches below refuse none or more than one.
    const project = candidates.length === 1 ? candidates[0] : chosen[0]
    if (candidates.length === 0) blocked.push(`计分槽「${slot.id}」没有适用项目`)
    else if (chosen.length > 1) blocked.push(`计分槽「${slot.id}」选择了多个项目`)
    else if (!project) missing.push(`需确认选项：${slot.id}`)
    else if (counted.has(project.project_id)) blocked.push(`项目「${project.project_id}」重复计入总分`)
    else {
      const id = project.project_id
      // Marked before its score is looked at, so that a selected project without a score is
      // reported as missing and not also as belonging to no slot.
      counted.add(id)
      const score = ruleNumber(entryOf(scores, id))
      if (score === null) missing.push(id)
      else if (score < 0 || score > Number(project.max_score)) blocked.push(`项目「${id}」得分超出满分`)
      else trace.push(stepOf(slot, project, score, rules.rounding))
    }
  }
  // Reports selected projects that filled no slot, for instance one that does not apply to the
  // student. Two choices for one slot also end up here, since neither was counted.
  for (const id of selected) {
    if (!counted.has(id)) blocked.push(`实际选择项目「${textOf(id)}」未归入计分槽`)
  }

  // The steps worked out so far are returned even without a total.
  if (blocked.length > 0 || missing.length > 0) return { total: null, missing, blocked, trace }
  const sum = sumOf(trace.map((step) => step.contribution))
  // After rounding by component the sum is rounded once more. The shares already lie on the step,
  // so this only clears binary residue: 0.1 + 0.2 becomes 0.3.
  const total = rules.rounding.stage === 'none' ? sum : roundBy(sum, rules.rounding)
  return { total, missing, blocked, trace }
}

function selectionProblems(selected: unknown): string[] {
  // No selection at all is acceptable; slots that need one report it themselves.
  if (selected == null) return []
  if (!Array.isArray(selected)) return ['实际选项不是项目 ID 数组']
  return new Set(selected).size < selected.length ? ['实际选项项目 ID 重复'] : []
}

function stepOf(
  slot: EntranceScoringSlot,
  project: EntranceProject,
  score: number,
  rounding: EntranceRuleRounding,
): ScoringTraceStep {
  const maxScore = Number(project.max_score)
  const contributionMax = Number(slot.contribution_max)
  // A score of 8 out of 10 in a slot worth 15 gives 0.8 × 15 = 12. Validation has made sure that
  // the divisor is above 0.
  const share = (score / maxScore) * contributionMax
  return {
    slot: slot.id,
    project_id: project.project_id,
    score,
    maxScore,
    contributionMax,
    contribution: rounding.stage === 'component' ? roundBy(share, rounding) : share,
    expression: `${score} ÷ ${project.max_score} × ${slot.contribution_max}`,
    rounding,
  }
}
