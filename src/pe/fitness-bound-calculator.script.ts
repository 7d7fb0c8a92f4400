export { PEFitnessBoundCalculator } from './fitness/fitness-bound-calculator.ts'
