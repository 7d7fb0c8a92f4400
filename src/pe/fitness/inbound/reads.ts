/*
 * Answers queries about stored bindings, rule packages and receipts, writing nothing. Arguments
 * are checked before the database is opened, and each query then reads its rows within one
 * readonly transaction. Null stands for a well-formed question that has no answer, whereas rows
 * that contradict each other end in an error. Both lookups by record share one search; the receipt
 * lookup instead goes from binding to authorization to decision.
 */
import type { Fields } from '../../../kit/plain-data.ts'
import type { FitnessRulePackage } from '../rules/rules.ts'
import type { StoreBase } from '../store/base.ts'
import { findBindings, type Reading, transact } from '../store/database.ts'
import { demand } from '../store/errors.ts'
import { bindingFor, type CorrectionBinding, storedCorrectionBinding, storedScoreBinding } from './binding.ts'
import { earlierDecision, readHistoryEntry } from './history.ts'
import { authorize, bindingKey, type FitnessSyncReceipt, inboundKey, readInput } from './operation.ts'
import { boundPackage, readPackage } from './rule-packages.ts'
import { isPackageKey, isRecordKey } from './values.ts'

/** A stored package, not verified; null when there is none. */
export async function readRulePackage(base: StoreBase, key: unknown): Promise<FitnessRulePackage | null> {
  demand(isPackageKey(key), 'INVALID_SYNC_RULE_PACKAGE')
  return transact(await base.open(), ['sync_rules'], 'readonly', async (reading) => {
    const row = await reading.objectStore('sync_rules').get(key)
    if (row === undefined) return null
    const stored = readPackage(row)
    // The row must also name itself by the key it was found under, since readPackage checks only
    // its form.
    demand(stored.key === key, 'INVALID_SYNC_RULE_PACKAGE')
    return stored
  })
}

/** The correction binding that holds a record; null when none does. */
export async function readBindingForRecord(
  base: StoreBase,
  recordPk: unknown,
): Promise<CorrectionBinding | null> {
  demand(isRecordKey(recordPk), 'SYNC_BINDING_TARGET_INVALID')
  const row = await transact(await base.open(), ['sync_bindings'], 'readonly', (reading) =>
    onlyBinding(reading, recordPk),
  )
  return row ? storedCorrectionBinding(row) : null
}

/** The package that a record is corrected by, not verified; null when it is bound to none. */
export async function readRulePackageForRecord(
  base: StoreBase,
  recordPk: unknown,
  expectedBatchId?: string | null,
): Promise<FitnessRulePackage | null> {
  demand(isRecordKey(recordPk), 'SYNC_BINDING_TARGET_INVALID')
  return transact(await base.open(), ['sync_bindings', 'sync_rules'], 'readonly', async (reading) => {
    const row = await onlyBinding(reading, recordPk, expectedBatchId)
    if (!row) return null
    // A row with bindingMode is a correction binding. Its package is read in the same transaction,
    // and if that is not stored the result is an error, not null.
    if ('bindingMode' in row) return boundPackage(reading, storedCorrectionBinding(row).ruleVersion)
    storedScoreBinding(row)
    return null
  })
}

/** The receipt of a score that was committed; null for one that was not, or not yet. It writes nothing. */
export async function readCommittedReceipt(
  base: StoreBase,
  value: unknown,
): Promise<FitnessSyncReceipt | null> {
  const input = readInput(value)
  const { operation } = input
  // readInput also accepts deletions and reversals, so the kind is narrowed here.
  demand(operation.kind === 'score', 'INVALID_SCORE_OPERATION')

  const found = await transact(
    await base.open(),
    ['sync_bindings', 'sync_inbound'],
    'readonly',
    async (reading) => {
      const row = await reading.objectStore('sync_bindings').get(bindingKey(operation))
      if (row === undefined) {
        // Without a binding there is nothing to authorize against. Null is given only if no
        // decision is stored under the operation's key; a decision without its binding is an
        // error.
        const decided = await reading
          .objectStore('sync_inbound')
          .count(inboundKey(operation, operation.operationId))
        demand(decided === 0, 'SYNC_BINDING_NOT_FOUND')
        return null
      }
      const binding = bindingFor(row, operation)
      authorize(input, binding)
      const decision = await earlierDecision(reading, input)
      const receipt = decision && readHistoryEntry(input, decision, binding)?.receipt
      // A receipt cannot be ahead of its binding: with the binding at revision 4, receipts of 3 or
      // 4 pass and one of 5 fails.
      demand(!receipt || receipt.revision <= binding.revision, 'FITNESS_SYNC_STORAGE_FAILED')
      return receipt ? { binding, receipt } : null
    },
  )
  if (!found) return null
  // The right may have ended while the database was read.
  authorize(input, found.binding)
  return found.receipt
}

/**
 * An absent, null or empty batchId leaves the batch out of the search. Otherwise a binding in
 * another batch counts as none.
 */
async function onlyBinding(
  reading: Reading,
  recordPk: unknown,
  batchId?: string | null,
): Promise<Fields | undefined> {
  const rows = await findBindings(
    reading,
    (row) => row['recordPk'] === recordPk && (!batchId || row['batchId'] === batchId),
  )
  demand(rows.length <= 1, 'SYNC_BINDING_CONFLICT')
  return rows[0]
}
