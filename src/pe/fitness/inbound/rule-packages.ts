import { deepFreeze } from '../../../kit/plain-data.ts'
import type { FitnessRulePackage, FitnessRuleSnapshot } from '../rules/rules.ts'
import type { Reading } from '../store/database.ts'
import { demand, syncError } from '../store/errors.ts'
import type { StoreWorld } from '../store/world.ts'
import { exactly, isPackageKey } from './values.ts'

const INVALID = 'INVALID_SYNC_RULE_PACKAGE'
const MAX_BYTES = 1024 * 1024

/** A copy of something that has the form of a package. Only `verifyPackage` says that it is one. */
export function readPackage(value: unknown): FitnessRulePackage {
  const { key, canonical } = exactly(value, ['key', 'canonical'], INVALID)
  demand(isPackageKey(key) && typeof canonical === 'string', INVALID)
  demand(new TextEncoder().encode(canonical).length <= MAX_BYTES, INVALID)
  return { key, canonical }
}

/** The rules of a package. It waits for a digest, so it must not run inside a transaction. */
export async function verifyPackage(
  { verifier }: StoreWorld,
  { key, canonical }: FitnessRulePackage,
): Promise<FitnessRuleSnapshot> {
  demand(verifier, 'SYNC_RULE_VERIFIER_UNAVAILABLE')
  try {
    const snapshot = await verifier({ key, canonical })
    const verified = exactly(snapshot, ['key', 'canonical', 'rule'], INVALID)
    demand(verified.key === key && verified.canonical === canonical, INVALID)
    return deepFreeze(snapshot)
  } catch (error) {
    throw syncError(INVALID, error)
  }
}

/** The package that a binding is fixed to. */
export async function boundPackage(transaction: Reading, key: string): Promise<FitnessRulePackage> {
  const row = await transaction.objectStore('sync_rules').get(key)
  demand(row !== undefined, 'SYNC_RULE_PACKAGE_NOT_FOUND')
  const stored = readPackage(row)
  demand(stored.key === key, 'SYNC_RULE_PACKAGE_COLLISION')
  return stored
}

/** Whether a package is stored already; another text under its key is refused. */
export async function isPackageStored(
  transaction: Reading,
  { key, canonical }: FitnessRulePackage,
): Promise<boolean> {
  const row = await transaction.objectStore('sync_rules').get(key)
  if (row === undefined) return false
  const stored = readPackage(row)
  demand(stored.key === key && stored.canonical === canonical, 'SYNC_RULE_PACKAGE_COLLISION')
  return true
}
