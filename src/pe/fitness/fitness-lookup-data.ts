import { publish } from '../../kit/publish.ts'
import lookup from './data/fitness-lookup.json'
import type { LookupTables } from './ladder-score.ts'

export interface NationalLookup {
  /** Names the values: any change to one comes with a new version. */
  readonly version: string
  readonly generated_from: string
  readonly generated_at: string
  readonly tables: LookupTables
}

/** The national single-item tables. */
export const PE_LOOKUP = publish('PE_LOOKUP', lookup as unknown as NationalLookup)
