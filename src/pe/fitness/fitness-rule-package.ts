import { publish } from '../../kit/publish.ts'
import { canonicalize } from './rules/canonical-json.ts'
import { createBuiltinRulePackage, verifyRulePackage } from './rules/package.ts'

/** Scoring rules frozen under a digest, so that a result can be scored again exactly as it was. */
export const PEFitnessRulePackage = publish('PEFitnessRulePackage', {
  createBuiltinRulePackage,
  verifyRulePackage,
  canonicalize,
})
