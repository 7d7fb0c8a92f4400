/*
 * Totals a standard that counts groups of projects instead of single ones. `groupOf` reduces each
 * group to the sum of its best scores, or to null if it has too few. Required groups all have to
 * be complete, whereas optional ones compete by value for a set number of places. The total stays
 * null while a required group or an optional place is open.
 */
import { sumOf } from '../../../kit/numbers.ts'
import { entryOf, listOf } from '../../../kit/plain-data.ts'
import { toHundredth } from '../../fitness/rounding.ts'
import type { TraceStep } from '../record.ts'
import { plainNumber } from '../scoring/numbers.ts'
import type { SelectionRules } from '../standard.ts'
import type { ScoredProject, Tally } from './tally.ts'

/**
 * Used per counted group for the full score: two required and two optional groups make 40.
 */
const USUAL_GROUP_SCORE = 10

interface Group {
  id: string
  /** The sum of as many best scores as the group counts; null while there are fewer. */
  value: number | null
  /**
   * The highest single score, which the trace shows for required groups; undefined without scores.
   */
  best: number | undefined
}

type CompleteGroup = Group & { value: number }

/** The total of all required groups and the best optional ones. */
export function tallyGroups(rules: SelectionRules, scored: readonly ScoredProject[]): Tally {
  const required = listOf(rules.required_groups).map((id) => groupOf(id, rules, scored))
  const optional = listOf(rules.optional_groups).map((id) => groupOf(id, rules, scored))
  const needed = plainNumber(rules.optional_group_count) || 0
  const taken = bestGroups(optional.filter(isComplete), needed, rules)

  const missing = required.filter((group) => !isComplete(group)).map((group) => group.id)
  // Names how many places are open: with two needed and one complete group, `optional_groups:1`.
  if (taken.length < needed) missing.push(`optional_groups:${needed - taken.length}`)
  const sum = weightedSum(required.filter(isComplete), rules) + weightedSum(taken, rules)
  const steps = [
    ...required.map((group) => stepOf(group.id, group.best, scored)),
    ...taken.map((group) => stepOf(group.id, group.value, scored)),
  ]
  return {
    total: missing.length === 0 ? toHundredth(sum) : null,
    missing,
    trace: steps.filter((step) => step !== undefined),
    fullScore: (required.length + needed) * USUAL_GROUP_SCORE,
  }
}

function groupOf(id: string, rules: SelectionRules, scored: readonly ScoredProject[]): Group {
  const scores: number[] = []
  for (const { project, score } of scored) {
    if (project.group_id === id && score !== null) scores.push(score)
  }
  // Best first, since the picks are cut from the front and `best` is the first entry.
  if (scores.length > 1) scores.sort((a, b) => b - a)
  const stated = plainNumber(entryOf(rules.group_pick, id))
  // Absent, unreadable or smaller counts mean one pick, and 2.7 means two. With two picks, scores
  // of 1, 8 and 9 give 17, while a lone 8 leaves the group incomplete.
  const picks = stated > 1 ? Math.floor(stated) : 1
  return { id, value: scores.length < picks ? null : sumOf(scores.slice(0, picks)), best: scores[0] }
}

function isComplete(group: Group): group is CompleteGroup {
  return group.value !== null
}

function bestGroups(groups: CompleteGroup[], needed: number, rules: SelectionRules): CompleteGroup[] {
  const taken: CompleteGroup[] = []
  // Sorting in place is harmless because the caller passes a freshly filtered array. Groups of
  // equal value keep their listed order.
  for (const group of groups.sort((a, b) => b.value - a.value)) {
    if (taken.length >= needed) break
    const limit = entryOf(rules.max_per_group, group.id)
    // A group listed twice may be taken twice unless limited. With two places and values a 10, a
    // 10, b 5, a limit of 1 for a gives 15 instead of 20.
    if (!limit || taken.filter(({ id }) => id === group.id).length < plainNumber(limit)) taken.push(group)
  }
  return taken
}

function weightedSum(groups: readonly CompleteGroup[], rules: SelectionRules): number {
  return sumOf(
    groups.map(({ id, value }) => {
      const weight = plainNumber(entryOf(rules.group_weight, id) ?? 1)
      // A negative or unreadable weight is ignored: 90 at 0.15 and 8 at -1 give 13.5 + 8 = 21.5.
      return weight >= 0 ? value * weight : value
    }),
  )
}

function stepOf(
  slot: string,
  value: number | undefined,
  scored: readonly ScoredProject[],
): TraceStep | undefined {
  // Of several projects in the group with this score, the first in the list is shown.
  const project = scored.find(({ project, score }) => project.group_id === slot && score === value)?.project
  if (!project || value === undefined) return undefined
  return {
    slot,
    project_id: project.project_id,
    score: value,
    maxScore: project.max_score,
    contribution: value,
    expression: `组内最高有效得分 ${value}`,
  }
}
