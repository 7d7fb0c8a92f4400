/*
 * Applies one incoming operation to a stored record and answers with a receipt. A read-only look
 * ahead either finds the earlier answer or yields the rule package, which is verified before the
 * writing transaction opens. That transaction then repeats the lookups, checks target and
 * expectations, and works out the change. Record, binding and receipt are stored together, and the
 * revision in the binding decides whether an operation is still current.
 */
import type { FitnessRulePackage } from '../rules/rules.ts'
import type { StoreBase } from '../store/base.ts'
import { type Reading, type StoreName, type Transaction, transact } from '../store/database.ts'
import { demand } from '../store/errors.ts'
import { type StoreWorld, timeStamp } from '../store/world.ts'
import { captureState, provenanceOf, restoreState } from './audit-state.ts'
import { addBinding } from './bind-correction.ts'
import { bindingFor, type CorrectionBinding, generationOf, sameBinding } from './binding.ts'
import { calculate, calculatorItems, type Scoring, stateAfter } from './calculation.ts'
import { demandUnchanged, type FirstContact, readFirstContact, readSeen, type Seen } from './expectations.ts'
import { auditFields, type Change, earlierDecision, inboundRow } from './history.ts'
import {
  authorize,
  bindingKey,
  type CorrectionInput,
  type ItemOperation,
  nextRevision,
  type Outcome,
  readInput,
  receiptFor,
  validatedReceipt,
} from './operation.ts'
import { type Correction, reversalChange } from './reversal.ts'
import { boundPackage, isPackageStored, verifyPackage } from './rule-packages.ts'
import { correctableTarget, findTarget, indexedBatch, needsExemptReview } from './target.ts'
import { exactly, isBlankItem } from './values.ts'

/** A checked call. */
interface Delivery {
  input: CorrectionInput
  first: FirstContact | undefined
  seen: Seen | undefined
}

const SYNC_STORES: StoreName[] = ['sync_bindings', 'sync_inbound', 'sync_rules']

/**
 * Decides a score, deletion or reversal once, however often and from however many windows it is delivered. Record,
 * revision and receipt are one transaction, so it needs no lock. A conflict is an answer; a failure leaves nothing.
 */
export async function applyCorrectionOnce(
  base: StoreBase,
  value: unknown,
  initial?: unknown,
  expected?: unknown,
): Promise<Outcome> {
  const { world } = base
  const input = readInput(value)
  const first = initial === undefined ? undefined : readFirstContact(initial, input.operation)
  // A first contact brings its own view of record and batch, so a call may carry `initial` or
  // `expected` but not both.
  demand(!first || expected === undefined, 'INVALID_SCORE_OPERATION')
  const delivery = {
    input,
    first,
    seen: expected === undefined ? undefined : readSeen(expected, input.operation),
  }

  const ahead = await transact(await base.open(), SYNC_STORES, 'readonly', (reading) =>
    lookAhead(reading, delivery),
  )
  if ('receipt' in ahead) return ahead

  const { verifier, calculator } = world
  // Demanded only after the look ahead, so a replay is answered even where verifier or calculator
  // is absent.
  demand(verifier, 'SYNC_RULE_VERIFIER_UNAVAILABLE')
  demand(calculator, 'SYNC_CALCULATOR_UNAVAILABLE')
  // Awaited before the writing transaction opens: an IndexedDB transaction ends once it has no
  // request pending, and would not wait for other work.
  const scoring = { snapshot: await verifyPackage(world, ahead), calculator }
  return transact(await base.open(), ['records', ...SYNC_STORES], 'readwrite', (transaction) =>
    decide(transaction, world, delivery, scoring),
  )
}

/** A first score, together with the binding that it needs. */
export async function applyReceivedScoreOnce(base: StoreBase, value: unknown): Promise<Outcome> {
  const { correction, initial } = exactly(value, ['correction', 'initial'], 'INVALID_SCORE_OPERATION')
  // Without this a missing `initial` would pass as an ordinary correction to an existing binding.
  demand(initial != null, 'INVALID_SYNC_BINDING')
  return applyCorrectionOnce(base, correction, initial)
}

/** A score that counts only while record, batch and binding are as its sender saw them. */
export async function applyConfirmedScoreOnce(base: StoreBase, value: unknown): Promise<Outcome> {
  const { correction, expected } = exactly(value, ['correction', 'expected'], 'INVALID_SCORE_OPERATION')
  // Without this the score would be applied with no comparison to what its sender saw.
  demand(expected != null, 'INVALID_SYNC_BINDING')
  return applyCorrectionOnce(base, correction, undefined, expected)
}

/** The earlier answer, or else the package to verify. It only spares a replay the verification. */
async function lookAhead(reading: Reading, delivery: Delivery): Promise<Outcome | FitnessRulePackage> {
  const { input, first } = delivery
  const row = await reading.objectStore('sync_bindings').get(bindingKey(input.operation))
  if (row === undefined) {
    demand(first, 'SYNC_BINDING_NOT_FOUND')
    authorize(input, first.binding)
    return first.rulePackage
  }
  const binding = trustedBinding(row, delivery)
  const replay = await replayOf(reading, input)
  // Once a binding exists, a first contact is accepted only as a repeat of an operation already
  // decided.
  demand(replay || !first, 'SYNC_BINDING_CONFLICT')
  return replay ?? boundPackage(reading, binding.ruleVersion)
}

/** Reads everything anew: another window may have been quicker. */
async function decide(
  transaction: Transaction,
  world: StoreWorld,
  delivery: Delivery,
  scoring: Scoring,
): Promise<Outcome> {
  const { input, first, seen } = delivery
  const { operation } = input
  const stored = await transaction.objectStore('sync_bindings').get(bindingKey(operation))
  const binding = trustedBinding(
    stored ?? (await bindAtFirstContact(transaction, world, delivery, scoring)),
    delivery,
  )
  const generation = generationOf(binding)
  demand(generation.allows(operation), 'INVALID_SCORE_OPERATION')
  // Comes before the checks of target and revision, because the operation's own success has moved
  // the revision on. A repeat must get its old receipt, not a conflict.
  const replay = await replayOf(transaction, input)
  if (replay) return replay

  // The package was verified outside this transaction, so it must still be found stored inside it.
  demand(await isPackageStored(transaction, scoring.snapshot), 'SYNC_RULE_PACKAGE_NOT_FOUND')
  const target = correctableTarget(
    await findTarget(transaction, world.local, binding),
    binding,
    scoring.snapshot.rule,
  )
  // Compared before anything is changed, since `restoreState` later alters this same record
  // object.
  if (seen) {
    demandUnchanged(target.record, seen.record)
    demandUnchanged(target.batch, seen.batch)
    demandUnchanged(binding, seen.binding)
  }
  provenanceOf(target.record)
  demand(
    operation.kind === 'delete' || !needsExemptReview(world.local, target),
    'SYNC_EXEMPT_REVIEW_REQUIRED',
  )

  // Both outcomes are stored, so a repeated conflict is also answered from its receipt. With no
  // change the receipt carries the binding's current revision. `add` fails on an existing key,
  // where `put` would overwrite.
  const answer = async (change: Change | null): Promise<Outcome> => {
    const revision = change?.after.revision ?? binding.revision
    const receipt = validatedReceipt(
      input,
      receiptFor(operation, change ? 'committed' : 'conflict', revision),
    )
    const row = {
      ...inboundRow(input, receipt, timeStamp(world)),
      ...auditFields(generation, operation, change),
    }
    await transaction.objectStore('sync_inbound').add(row)
    return { receipt, replayed: false }
  }
  const deletesNothing =
    operation.kind === 'delete' && isBlankItem(target.record.items?.[operation.payload.item])
  // With the binding at revision 4, an operation based on 3 gets a conflict receipt that says 4,
  // and record and binding stay untouched. Deleting an item that is already blank is answered the
  // same way.
  if (operation.baseRevision !== binding.revision || deletesNothing) return answer(null)

  const revision = nextRevision(binding.revision)
  const correction = { input, binding, target, scoring }
  const change =
    operation.kind === 'reversal'
      ? await reversalChange(transaction, correction, operation)
      : itemChange(correction, operation)
  restoreState(target.record, change.after)

  // The index lies outside the transaction, so it gets a last look.
  const seenBatch = (seen ?? first?.seen)?.batch
  if (seenBatch) {
    authorize(input, binding)
    demandUnchanged(indexedBatch(world.local, binding.batchId), seenBatch)
  }
  await transaction.objectStore('records').put(target.record)
  // Moving the revision on makes any other operation based on the old one a conflict.
  await transaction.objectStore('sync_bindings').put({ ...binding, revision })
  return answer(change)
}

function itemChange({ binding, target, scoring }: Correction, operation: ItemOperation): Change {
  const removed = operation.kind === 'delete' ? operation.payload.item : undefined
  const result = calculate(scoring, target, calculatorItems(scoring, target.record.items, removed), operation)
  // Needs the result first, because its totals name the schemes to capture, and must run before
  // `decide` restores the new state into the record.
  const before = captureState(
    target.record,
    generationOf(binding).items,
    Object.keys(result.totals),
    binding.revision,
  )
  return { before, after: stateAfter(before, operation, result) }
}

async function bindAtFirstContact(
  transaction: Transaction,
  world: StoreWorld,
  { input, first }: Delivery,
  { snapshot: { rule } }: Scoring,
): Promise<CorrectionBinding> {
  // An operation without a binding can go on only if it brought one. Record and batch must match
  // what the sender saw before the binding is added.
  demand(first, 'SYNC_BINDING_NOT_FOUND')
  const found = await findTarget(transaction, world.local, first.binding)
  demandUnchanged(found.record, first.seen.record)
  demandUnchanged(found.batch, first.seen.batch)
  const { record } = correctableTarget(found, first.binding, rule)
  const binding = await addBinding(transaction, world, first, rule, record)
  authorize(input, binding)
  // The index is read again because it may have changed while the binding was being added.
  demandUnchanged(indexedBatch(world.local, binding.batchId), first.seen.batch)
  return binding
}

/**
 * Each binding passes through here, whether read in the look ahead, read again in `decide` or just
 * created. It must fit the operation, authorize the input and equal the one a first contact
 * brought.
 */
function trustedBinding(row: unknown, { input, first }: Delivery): CorrectionBinding {
  const binding = bindingFor(row, input.operation)
  authorize(input, binding)
  demand(!first || sameBinding(binding, first.binding), 'SYNC_BINDING_CONFLICT')
  return binding
}

async function replayOf(reading: Reading, input: CorrectionInput): Promise<Outcome | undefined> {
  const row = await earlierDecision(reading, input)
  // A stored receipt is validated against the present input before it is given out again; no row
  // means no replay.
  return row && { receipt: validatedReceipt(input, row['receipt']), replayed: true }
}
