import type { ItemKey } from '../items.ts'
import type { LookupTables } from '../scoring/ladder-score.ts'
import type { Derivation } from '../tables/derive-data.ts'

export type AlgorithmVersion =
  'fitness-rules-algorithm@1' | 'fitness-rules-algorithm@2' | 'fitness-rules-algorithm@3'

/** Everything that a score depends on, as a rule package keeps it. */
export interface FitnessRules {
  readonly algorithmVersion: AlgorithmVersion
  readonly expected: Readonly<Record<string, readonly ItemKey[]>>
  readonly lookup: { readonly version: string; readonly tables: LookupTables }
  readonly physicalRanges: Readonly<Partial<Record<ItemKey, readonly [lowest: number, highest: number]>>>
  readonly semantics: Readonly<Record<string, string>>
  readonly units: Readonly<Record<ItemKey, string>>
  readonly derive: Derivation
}

/** Rules as they are stored and handed on: their canonical text, named by its digest. */
export interface FitnessRulePackage {
  readonly key: string
  readonly canonical: string
}

/** A verified package, frozen throughout. */
export interface FitnessRuleSnapshot extends FitnessRulePackage {
  readonly rule: FitnessRules
}

export const PACKAGE_KEY = /^fitness-rule-package:sha256:[0-9a-f]{64}$/
