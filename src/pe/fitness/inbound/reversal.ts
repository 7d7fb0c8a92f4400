import { type Fields, isSet } from '../../../kit/plain-data.ts'
import { sameData } from '../../../kit/text/canonical-text.ts'
import { entriesOf } from '../items.ts'
import type { FitnessRules } from '../rules/rules.ts'
import type { Reading } from '../store/database.ts'
import { demand, failingAs } from '../store/errors.ts'
import { type AuditState, captureState, type SourceBranch } from './audit-state.ts'
import { type CorrectionBinding, generationOf } from './binding.ts'
import { calculate, calculatorItems, type Scoring, stateAfter } from './calculation.ts'
import { type Change, type HistoryEntry, readHistory, readHistoryEntry, undoneBy } from './history.ts'
import { type CorrectionInput, type ItemOperation, inboundKey, type Reversal } from './operation.ts'
import type { Target } from './target.ts'

/** A correction with all that it has been found to concern. */
export interface Correction {
  input: CorrectionInput
  binding: CorrectionBinding
  target: Target
  scoring: Scoring
}

const INVALID = 'SYNC_REVERSAL_TARGET_INVALID'

/**
 * The change that undoes a binding's latest score or deletion. The store answers for what it writes back, so it
 * first proves from its own rows that the earlier state was real and that the record has not changed since.
 */
export async function reversalChange(
  transaction: Reading,
  correction: Correction,
  reversal: Reversal,
): Promise<Change> {
  const { input, binding, target, scoring } = correction
  const { rule } = scoring.snapshot
  const generation = generationOf(binding)
  const undoneId = reversal.payload.compensatesOperationId
  const row = await transaction.objectStore('sync_inbound').get(inboundKey(reversal, undoneId))
  const undone = failingAs(INVALID, () => readHistoryEntry(input, row, binding))
  demand(undone?.generation === generation && undone.receipt.revision === binding.revision, INVALID)
  demand(undone.operation.kind !== 'reversal' && undone.operation.operationId === undoneId, INVALID)
  demand(isPlausible(undone.before, rule), INVALID)

  demandReproduced(correction, undone.operation, undone)
  const present = captureState(
    target.record,
    generation.items,
    Object.keys(undone.after.totals),
    binding.revision,
  )
  demand(sameData(present, undone.after), INVALID)

  const baseline = generation.read(binding.baselineState)
  demand(isPlausible(baseline, rule), INVALID)
  const history = await readHistory(transaction, input, binding)
  demand(
    history.every((entry) => entry.generation === generation),
    INVALID,
  )
  demand(sameData(follow(history, baseline, undone.before.revision), undone.before), INVALID)

  return { before: present, after: { ...undone.before, revision: binding.revision + 1 } }
}

/** The binding's rules must make of the stored before-state exactly the stored after-state. */
function demandReproduced(
  { target, scoring }: Correction,
  operation: ItemOperation,
  { before, after }: Change,
): void {
  const { item } = operation.payload
  const items = calculatorItems(scoring, target.record.items, item)
  const earlier = operation.kind === 'score' && before.items[item]
  if (earlier) Object.assign(items, calculatorItems(scoring, { [item]: earlier }))

  const result = failingAs(INVALID, () => calculate(scoring, target, items, operation))
  demand(sameData(Object.keys(result.totals).sort(), Object.keys(before.totals).sort()), INVALID)
  const expected = failingAs(INVALID, () => stateAfter(before, operation, result))
  demand(sameData(expected, after), INVALID)
}

/** The state that an unbroken chain of operations leads to, from the baseline up to a revision. */
function follow(history: readonly HistoryEntry[], baseline: AuditState, last: number): AuditState {
  let previous: HistoryEntry | undefined
  for (let revision = 1; revision <= last; revision++) {
    const [entry, second] = history.filter(({ receipt }) => receipt.revision === revision)
    demand(entry && !second && sameData(entry.before, previous?.after ?? baseline), INVALID)
    if (entry.operation.kind === 'reversal') {
      demand(previous && previous.operation.kind !== 'reversal', INVALID)
      demand(undoneBy(entry.operation) === previous.operation.operationId, INVALID)
      demand(sameData(entry.after, { ...previous.before, revision }), INVALID)
    }
    previous = entry
  }
  return previous?.after ?? baseline
}

/** Whether a state may be written into a record: possible results only, and a source for every value. */
function isPlausible({ items, totals, sources, tombstones }: AuditState, rule: FitnessRules): boolean {
  const ranges: Partial<Record<string, readonly [number, number]>> = rule.physicalRanges
  const itemsHold = entriesOf(items).every(([item, values]) => {
    if (!values) return true
    const { raw, value, score } = values
    const isPossible = within(raw, ranges[item]) && within(value, ranges[item]) && within(score, [0, 100])
    return isPossible && !tombstones[item] && isSourced(values, sources.items[item])
  })
  return (
    itemsHold &&
    entriesOf(totals).every(([scheme, total]) => !total || isSourced(total, sources.totals[scheme]))
  )
}

function within(value: unknown, range: readonly [number, number] | undefined): boolean {
  return !isSet(value) || (range !== undefined && Number(value) >= range[0] && Number(value) <= range[1])
}

/** The empty total that an import leaves has no values, and so no sources. */
function isSourced(values: Fields, sources: SourceBranch | null | undefined): boolean {
  return Object.keys(values).every((field) => sources?.[field])
}
