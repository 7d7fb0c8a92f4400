/*
 * Ties a record to another device's student under one rule package, and keeps the record's state
 * at that moment as revision 0. bindCorrectionTarget checks the request and the package first,
 * then finds the target and hands over to addBinding inside one transaction. A request that
 * repeats a binding still at revision 0 changes nothing and reports nothing created. addBinding
 * makes all its checks before its first write and needs a transaction that covers records,
 * bindings and rules.
 */
import { ensureScoreMeta, type ScoreMeta, validateScoreMeta } from '../batch/score-provenance.ts'
import { SCHEMES } from '../items.ts'
import type { FitnessDetailRecord } from '../record.ts'
import type { FitnessRulePackage, FitnessRules } from '../rules/rules.ts'
import type { StoreBase } from '../store/base.ts'
import { type Transaction, transact } from '../store/database.ts'
import { demand } from '../store/errors.ts'
import { type StoreWorld, timeStamp } from '../store/world.ts'
import { captureState } from './audit-state.ts'
import {
  type CorrectionBinding,
  readBinding,
  type SyncBinding,
  sameBinding,
  storedCorrectionBinding,
} from './binding.ts'
import { LATEST } from './generations.ts'
import { isPackageStored, readPackage, verifyPackage } from './rule-packages.ts'
import { correctableTarget, findTarget, refuseBoundRecord, refuseVoided } from './target.ts'
import { exactly, hasOnly } from './values.ts'

/** The wish for a new binding, by itself or with a first score. */
export interface BindingRequest {
  binding: SyncBinding
  rulePackage: FitnessRulePackage
  /** The caller accepts a record whose first values cannot be traced to a file. */
  confirmLegacyUnknown: boolean
}

export const REQUEST_FIELDS = ['binding', 'rulePackage', 'confirmLegacyUnknown'] as const

/** Makes a record correctable: freezes the rules, and the record's present state as the start of its history. */
export async function bindCorrectionTarget(
  base: StoreBase,
  value: unknown,
): Promise<{ created: boolean; ruleCreated: boolean }> {
  const { world } = base
  const request = readRequest(exactly(value, REQUEST_FIELDS, 'INVALID_SYNC_BINDING'))
  const { binding, rulePackage } = request
  // Awaited before the transaction opens, because an IndexedDB transaction ends by itself once no
  // request is pending, and other work in between could close it.
  const { rule } = await verifyPackage(world, rulePackage)

  const bind = async (transaction: Transaction) => {
    const { record } = correctableTarget(await findTarget(transaction, world.local, binding), binding, rule)
    // Asked before addBinding, which stores a missing package; asked afterwards, ruleCreated would
    // come out false even for a new one.
    const hasPackage = await isPackageStored(transaction, rulePackage)
    const row = await transaction.objectStore('sync_bindings').get(binding.key)
    if (row !== undefined) {
      const stored = storedCorrectionBinding(row)
      // Revision 0 is the only one a request may carry, so once a correction has brought the
      // stored binding to revision 1, the same request is a conflict and no longer a repeat.
      const isRepeat = sameBinding(stored, binding) && stored.revision === binding.revision && hasPackage
      demand(isRepeat && baselineStatusOf(record) === stored.baselineStatus, 'SYNC_BINDING_CONFLICT')
      return { created: false, ruleCreated: false }
    }
    await addBinding(transaction, world, request, rule, record)
    return { created: true, ruleCreated: !hasPackage }
  }
  return base.withLock(async () =>
    transact(await base.open(), ['records', 'sync_bindings', 'sync_rules'], 'readwrite', bind),
  )
}

export function readRequest(fields: Record<keyof BindingRequest, unknown>): BindingRequest {
  const binding = readBinding(fields.binding)
  const rulePackage = readPackage(fields.rulePackage)
  const { confirmLegacyUnknown } = fields
  demand(typeof confirmLegacyUnknown === 'boolean', 'INVALID_SYNC_BINDING')
  demand(binding.ruleVersion === rulePackage.key && binding.revision === 0, 'INVALID_SYNC_BINDING')
  return { binding, rulePackage, confirmLegacyUnknown }
}

/** Stores a new binding with its package, and a history for a record that has none. */
export async function addBinding(
  transaction: Transaction,
  world: StoreWorld,
  { binding, rulePackage, confirmLegacyUnknown }: BindingRequest,
  rule: FitnessRules,
  record: FitnessDetailRecord,
): Promise<CorrectionBinding> {
  refuseVoided(record)
  await refuseBoundRecord(transaction, binding)
  const hasPackage = await isPackageStored(transaction, rulePackage)
  // Taken before ensureScoreMeta, since afterwards a history just made looks like a stored one and
  // the record would not be written.
  const hadHistory = baselineStatusOf(record) !== undefined
  const { baselineStatus } = ensureScoreMeta(record)
  const isExact = baselineStatus === 'exact-file'
  demand(isExact || confirmLegacyUnknown, 'SYNC_BASELINE_CONFIRMATION_REQUIRED')

  // storedCorrectionBinding accepts just two pairs: 'exact-file' with a null confirmation time, or
  // 'legacy-unknown' with a time stamp. It also demands revision 0 in the baseline.
  const row: CorrectionBinding = {
    ...binding,
    bindingMode: LATEST.mode,
    baselineStatus,
    baselineConfirmedAt: isExact ? null : timeStamp(world),
    baselineState: LATEST.write(captureState(record, LATEST.items, schemesOf(rule, record), 0)),
  }
  // The package and the binding are added, which fails on a key that exists, while the record is
  // put over its old self.
  if (!hasPackage) await transaction.objectStore('sync_rules').add(rulePackage)
  if (!hadHistory) await transaction.objectStore('records').put(record)
  await transaction.objectStore('sync_bindings').add(row)
  return row
}

function baselineStatusOf({ _scoreMeta }: FitnessDetailRecord): ScoreMeta['baselineStatus'] | undefined {
  return _scoreMeta === undefined ? undefined : validateScoreMeta(_scoreMeta).baselineStatus
}

function schemesOf(rule: FitnessRules, record: FitnessDetailRecord): string[] {
  // The weights of the record's grade decide which totals the baseline names. stateAfter later
  // refuses a scheme that is not among them, so a scheme left out here would block the corrections
  // that compute it.
  const weights = rule.derive.weights[Number(record.grade)]
  demand(hasOnly(weights, SCHEMES) && Object.keys(weights).length > 0, 'SYNC_BINDING_TARGET_INVALID')
  return Object.keys(weights)
}
