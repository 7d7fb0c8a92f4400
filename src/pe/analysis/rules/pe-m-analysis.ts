import { publish } from '../../../kit/publish.ts'
import { analyzeEntrance } from './entrance/analysis.ts'
import { aggregateEntranceRecords } from './entrance/rows.ts'
import { analyzeFinalBatch } from './final/analysis.ts'
import { finalPerson, finalPersonAtRow } from './final/person.ts'
import { analyzeBoundFitnessBatch, analyzeFitnessBatch } from './fitness/analysis.ts'
import { compareBoundFitnessBatches, compareFitnessBatches } from './fitness/comparison.ts'
import { ITEM_UNITS, TIMING_KEYS } from './fitness/item-rows.ts'
import { fitnessPerson } from './fitness/person.ts'
import { createRequestScope } from './request-scope.ts'
import { analyzeTeam } from './team/analysis.ts'

/** The rules of the four businesses. They score and count nothing themselves: the engines come with each call. */
export const PE_M_ANALYSIS = publish('PE_M_ANALYSIS', {
  TIMING_KEYS,
  ITEM_UNITS,
  createRequestScope,
  analyzeFitnessBatch,
  analyzeBoundFitnessBatch,
  compareFitnessBatches,
  compareBoundFitnessBatches,
  fitnessPerson,
  analyzeFinalBatch,
  finalPerson,
  finalPersonAtRow,
  aggregateEntranceRecords,
  analyzeEntrance,
  analyzeTeam,
})
