import { publish } from '../../../kit/publish.ts'
import derive from './data/fitness-derive.json'
import type { Derivation } from './derivation.ts'

export interface BuiltinDerivation extends Derivation {
  readonly universityBmiVersion: string
  /** Apart from `bmiZones`, which rule packages copy and which ends with grade 12. */
  readonly bmiZonesUniversity: Derivation['bmiZones']
}

/** BMI zones, bonus rules, weights and grade bands of the national standard and the district's template. */
export const PE_DERIVE = publish('PE_DERIVE', derive as unknown as BuiltinDerivation)
