import { type Fields, isPlainObject } from '../../../kit/plain-data.ts'
import { derivedScoreSource, syncScoreSource } from '../batch/score-provenance.ts'
import { entriesOf, SCHEMES } from '../items.ts'
import type { BoundFitnessResult, calculateBoundFitness } from '../rules/bound-calculator.ts'
import type { BoundFitnessInput } from '../rules/bound-input.ts'
import type { FitnessRuleSnapshot } from '../rules/rules.ts'
import { demand, failingAs } from '../store/errors.ts'
import { type AuditState, readItem } from './audit-state.ts'
import type { ItemOperation } from './operation.ts'
import type { Target } from './target.ts'
import { hasOnly } from './values.ts'

/** The verified rules of a binding, and what scores by them. */
export interface Scoring {
  snapshot: FitnessRuleSnapshot
  calculator: typeof calculateBoundFitness
}

/** A student's items as the calculator takes them. */
export type CalculatorItems = Record<string, Fields>

const INVALID = 'SYNC_CORRECTION_STATE_INVALID'

/** The results and scores of those items that the rules know, but for one. */
export function calculatorItems({ snapshot }: Scoring, items: unknown, omitted?: string): CalculatorItems {
  demand(isPlainObject(items), INVALID)
  const known = Object.keys(items).filter(
    (item) => item !== omitted && Object.hasOwn(snapshot.rule.units, item),
  )
  return Object.fromEntries(
    known.map((item) => {
      const fields = Object.entries(readItem(items[item] ?? {}))
      return [item, Object.fromEntries(fields.filter(([field]) => field === 'raw' || field === 'score'))]
    }),
  )
}

/** Item and totals after an operation; there is at least one scheme. */
export function calculate(
  { snapshot, calculator }: Scoring,
  { record, batch }: Target,
  items: CalculatorItems,
  { kind, payload }: ItemOperation,
): BoundFitnessResult {
  const input = {
    gender: record.gender,
    grade: record.grade,
    state: batch.mid_state ? 'intermediate' : 'active',
    items,
    ...(kind === 'score' && { change: { item: payload.item, value: payload.value, unit: payload.unit } }),
  }
  // The calculator checks its input itself.
  const result = failingAs(INVALID, () => calculator(snapshot, input as BoundFitnessInput))
  demand(hasOnly(result?.totals, SCHEMES) && Object.keys(result.totals).length > 0, INVALID)
  return result
}

/**
 * The state that an operation leaves. It is both what a correction writes and what a reversal expects to find.
 * The sources of removed values stay: a record's history needs one for everything that it began with.
 */
export function stateAfter(
  before: AuditState,
  operation: ItemOperation,
  result: BoundFitnessResult,
): AuditState {
  const { operationId, ruleVersion, kind, payload } = operation
  const context = { operationId, ruleVersion }
  const derived = () => ({ score: derivedScoreSource(context), grade: derivedScoreSource(context) })
  const after = { ...structuredClone(before), revision: before.revision + 1 }
  const { item } = payload

  if (kind === 'score') {
    const scored = result.item
    demand(scored?.item === item && scored.raw === payload.value && isGraded(scored), INVALID)
    after.items[item] = { raw: scored.raw, score: scored.score, grade: scored.grade }
    after.sources.items[item] = { ...after.sources.items[item], raw: syncScoreSource(context), ...derived() }
    after.tombstones[item] = null
  } else {
    demand(result.item === null, INVALID)
    after.items[item] = null
    after.tombstones[item] = { operationId, revision: after.revision, ruleVersion }
  }

  for (const [scheme, total] of entriesOf(result.totals)) {
    demand(scheme in before.totals, INVALID)
    if (total.status === 'computed' && isGraded(total)) {
      after.totals[scheme] = { score: total.score, grade: total.grade }
      after.sources.totals[scheme] = derived()
    } else {
      demand(total.status === 'incomplete' || total.status === 'blocked', INVALID)
      after.totals[scheme] = null
    }
  }
  return after
}

function isGraded({ score, grade }: { score: unknown; grade: unknown }): boolean {
  return Number.isFinite(score) && typeof grade === 'string'
}
