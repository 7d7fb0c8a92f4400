export { PEFitnessRulePackage } from './fitness/fitness-rule-package.ts'
