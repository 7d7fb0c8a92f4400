/*
 * Lets one result from another device fill a record's empty 50 m run, in two steps. A binding has
 * to be stored first; applying an operation then reads it, asks the caller for permission and
 * decides. A commit writes the scored record, the raised binding revision and the decision in one
 * transaction, while a conflict stores only the decision. Both steps find their target by the same
 * checks and depend on the rule version of the built-in tables.
 */
import type { KeyStore } from '../../../kit/env/env.ts'
import { fieldsOf, isMap } from '../../../kit/plain-data.ts'
import {
  derivedScoreSource,
  ensureScoreMeta,
  isUuid,
  recordItemSource,
  syncScoreSource,
} from '../batch/score-provenance.ts'
import { EXPECTED, SYNC_SCORE_ITEMS } from '../items.ts'
import { flag, sexOf } from '../record.ts'
import { scoreByTable } from '../scoring/ladder-score.ts'
import { inPhysicalRange } from '../scoring/plausibility.ts'
import { deriveTotals, gradeOfScore } from '../scoring/totals.ts'
import type { StoreBase } from '../store/base.ts'
import { readIndex } from '../store/batch-index.ts'
import { type Reading, type Transaction, transact } from '../store/database.ts'
import { demand } from '../store/errors.ts'
import { timeStamp } from '../store/world.ts'
import { getLookup, syncScoreRuleVersion } from '../tables/lookup-tables.ts'
import { readBinding, type SyncBinding, sameBinding, sameLesson } from './binding.ts'
import { earlierDecision, inboundRow } from './history.ts'
import {
  authorize,
  bindingKey,
  type CorrectionInput,
  type FitnessSyncReceipt,
  nextRevision,
  type Outcome,
  receiptFor,
  type ScoreOperation,
} from './operation.ts'
import { findTarget, listedTarget, refuseBoundRecord, refuseVoided, type Target } from './target.ts'
import { isBlankItem, isRevision } from './values.ts'

const RUN = 'run_50m_s'

/** Opens a record's empty 50 m run to one result from another device, scored by the built-in tables. */
export async function bindScoreTarget(base: StoreBase, fields: unknown): Promise<{ created: boolean }> {
  // Only the current version of the built-in tables is accepted, because scoreRun takes the score
  // from them.
  const binding = readBinding(fields, (version) => version === syncScoreRuleVersion())
  const bind = async (transaction: Transaction) => {
    const { record } = await runTarget(transaction, base.world.local, binding)
    // This comes before the stored row is looked up, so even an identical repeat fails once the
    // run is filled.
    demand(isBlankItem(record.items?.[RUN]), 'SYNC_BINDING_TARGET_INVALID')
    const stored = await storedRow(transaction, binding.key)
    if (stored) {
      // An identical repeat writes nothing, but its revision must match too: a request at 0
      // conflicts with a stored row at 1.
      demand(sameBinding(stored, binding) && stored.revision === binding.revision, 'SYNC_BINDING_CONFLICT')
      return { created: false }
    }
    refuseVoided(record)
    // It must follow the look at the stored row, or a repeat would find its own binding and be
    // refused.
    await refuseBoundRecord(transaction, binding)
    await transaction.objectStore('sync_bindings').add(binding)
    return { created: true }
  }
  return base.withLock(async () =>
    transact(await base.open(), ['records', 'sync_bindings'], 'readwrite', bind),
  )
}

/** Decides such a result once. It fills the run and never overwrites it. */
export async function applyScoreOnce(base: StoreBase, value: unknown): Promise<Outcome> {
  const input = readScoreInput(value)
  const { operation } = input
  // The validator's answer, not the receipt passed to it, is what gets stored and returned.
  const keep = (receipt: unknown) => input.validateReceipt(receipt) as FitnessSyncReceipt

  return transact(
    await base.open(),
    ['records', 'sync_bindings', 'sync_inbound'],
    'readwrite',
    async (transaction) => {
      const binding = await storedRow(transaction, bindingKey(operation))
      demand(binding, 'SYNC_BINDING_NOT_FOUND')
      demand(isRevision(binding.revision), 'INVALID_SYNC_REVISION')
      demand(sameLesson(binding, operation), 'SYNC_BINDING_MISMATCH')
      authorize(input, binding)
      // Replays are answered after authorization but before the operation is judged against
      // present state. Otherwise a resent commit would find the run filled and become a conflict,
      // or fail after a change of table version.
      const earlier = await earlierDecision(transaction, input)
      if (earlier) return { receipt: keep(earlier['receipt']), replayed: true }

      demand(
        isRunScore(operation) && operation.ruleVersion === binding.ruleVersion,
        'INVALID_SCORE_OPERATION',
      )
      const target = await runTarget(transaction, base.world.local, binding)
      // Taken now because scoreRun changes the record in place; the inbound row keeps it as the
      // grounds for the decision.
      const before = { revision: binding.revision, itemWasBlank: isBlankItem(target.record.items?.[RUN]) }
      // With the binding at 3 and a blank run, a baseRevision of 3 commits and leaves 4. A
      // baseRevision of 2, or a filled run, gives a conflict at 3.
      const commits = before.itemWasBlank && operation.baseRevision === binding.revision
      const revision = commits ? nextRevision(binding.revision) : binding.revision
      if (commits) {
        scoreRun(target, operation)
        await transaction.objectStore('records').put(target.record)
        await transaction.objectStore('sync_bindings').put({ ...binding, revision })
      }
      const receipt = keep(receiptFor(operation, commits ? 'committed' : 'conflict', revision))
      // Conflicts are stored as well, so a resent operation gets the same answer even if the run
      // has become blank since.
      await transaction
        .objectStore('sync_inbound')
        .add({ ...inboundRow(input, receipt, timeStamp(base.world)), before })
      return { receipt, replayed: false }
    },
  )
}

/** On this path the caller vouches for the operation's form and text. */
function readScoreInput(value: unknown): CorrectionInput<ScoreOperation> {
  const { operation, canonical, authorizeBinding, validateReceipt } = fieldsOf(value)
  const canAnswer = typeof authorizeBinding === 'function' && typeof validateReceipt === 'function'
  demand(isMap(operation) && typeof canonical === 'string' && canAnswer, 'INVALID_SCORE_OPERATION')
  // This is the caller's own object, not a copy, so it must stay unchanged until the transaction
  // is done.
  return value as CorrectionInput<ScoreOperation>
}

function isRunScore({ operationId, kind, baseRevision, ruleVersion, payload }: ScoreOperation): boolean {
  return (
    kind === 'score' &&
    isUuid(operationId) &&
    isRevision(baseRevision) &&
    ruleVersion === syncScoreRuleVersion() &&
    payload.item === RUN &&
    payload.unit === SYNC_SCORE_ITEMS[RUN].unit &&
    Number.isFinite(payload.value) &&
    inPhysicalRange(RUN, payload.value)
  )
}

/**
 * The row is cast, not checked, which is why applyScoreOnce tests the revision before it counts
 * with it.
 */
async function storedRow(transaction: Reading, key: string): Promise<SyncBinding | undefined> {
  return (await transaction.objectStore('sync_bindings').get(key)) as SyncBinding | undefined
}

async function runTarget(transaction: Reading, local: KeyStore, binding: SyncBinding): Promise<Target> {
  // Scores here come from the built-in tables, so an index that carries its own lookup is refused.
  demand(!readIndex(local).lookup, 'CUSTOM_LOOKUP_UNSUPPORTED')
  const target = listedTarget(await findTarget(transaction, local, binding), binding)
  // A missing grade is looked up as 0, and a grade whose list lacks the run is refused.
  demand(EXPECTED[target.record.grade ?? 0]?.includes(RUN), 'SYNC_BINDING_TARGET_INVALID')
  return target
}

/**
 * Changes the record in memory only; the caller has to put it. An unknown sex or a missing table
 * is refused before the first change.
 */
function scoreRun({ record, batch }: Target, { operationId, ruleVersion, payload }: ScoreOperation): void {
  const context = { operationId, ruleVersion }
  const tables = getLookup()
  const sex = sexOf(Number(record.gender))
  const scored = sex && scoreByTable(tables[sex][record.grade ?? 0]?.[RUN], payload.value)
  demand(scored, 'SYNC_BINDING_TARGET_INVALID')

  ensureScoreMeta(record)
  // The raw value is attributed to the sync, score and grade to derivation, all under the same
  // operation and rule version.
  recordItemSource(record, RUN, 'raw', syncScoreSource(context))
  recordItemSource(record, RUN, 'score', derivedScoreSource(context))
  recordItemSource(record, RUN, 'grade', derivedScoreSource(context))
  record.items ??= {}
  record.items[RUN] = { raw: payload.value, score: scored.score, grade: gradeOfScore(scored.score) }
  flag(record, 'score:builtin')
  // While the batch has mid_state set, the totals are left as they are.
  if (!batch.mid_state) deriveTotals([record], tables, context)
}
