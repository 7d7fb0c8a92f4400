import { publish } from '../../kit/publish.ts'
import { calculateBoundFitness } from './rules/bound-calculator.ts'

/** Scores by a frozen rule package. */
export const PEFitnessBoundCalculator = publish('PEFitnessBoundCalculator', { calculateBoundFitness })
