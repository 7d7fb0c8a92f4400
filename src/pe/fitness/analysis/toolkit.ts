import { progressBoard, schoolTrend, weakWeightedBoard } from './boards.ts'
import { computeCohortDelta, matchCohorts } from './cohorts.ts'
import { expectedItemsOf, expectedViewOf, isExpectedItem } from './expected.ts'
import { gapAlerts } from './gap-alerts.ts'
import { GAP_ITEM_NAME, gapTriple } from './gap-lines.ts'
import { analysisGoalGet, analysisGoalSet } from './goal.ts'
import { layerClassOf } from './layers/class.ts'
import { layerSchoolOf } from './layers/school.ts'
import { layerSegmentOf } from './layers/segment.ts'
import { layerStandardAgg, layerStandardOf } from './layers/standard.ts'
import { makeupList } from './makeup-list.ts'
import { analysisScopeRecords, computeClassStats, detectMidState } from './scope.ts'
import { releaseAnomaly, validRaw } from './suspicious-values.ts'
import { analysisTotalPending } from './totals.ts'

/** The members that the analysis adds to the fitness core. */
export const ANALYSIS_TOOLKIT = {
  expectedItemsOf,
  expectedViewOf,
  isExpectedItem,
  analysisTotalPending,
  analysisScopeRecords,
  computeClassStats,
  detectMidState,
  matchCohorts,
  computeCohortDelta,
  GAP_ITEM_NAME,
  gapTriple,
  layerStandardOf,
  layerStandardAgg,
  layerSegmentOf,
  layerClassOf,
  layerSchoolOf,
  schoolTrend,
  weakWeightedBoard,
  progressBoard,
  analysisGoalGet,
  analysisGoalSet,
  makeupList,
  gapAlerts,
  validRaw,
  releaseAnomaly,
}
