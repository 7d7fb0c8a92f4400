import { publish } from '../../kit/publish.ts'
import { autoScoreBatch } from './batch/auto-score.ts'
import { prescoreMissing } from './batch/prescore.ts'
import { rescoreDiff } from './batch/rescore-diff.ts'
import { isStatRowName, markVoided, splitStatRows, visibleRows } from './batch/rows.ts'
import { clsKeyPe, maskUid, matchSpecial, specialActive, specialIsBound } from './batch/special-list.ts'
import {
  boxStats,
  itemDeltaContribution,
  obeseCohort,
  quantileSorted,
  stationProgress,
} from './batch/stats.ts'
import { msToClock, msToLookupNum } from './clock-text.ts'
import {
  EXPECTED,
  ITEM_ALIAS,
  ITEM_KEYS,
  nationalSegOfGrade,
  SYNC_CHANGE_ITEMS,
  SYNC_SCORE_ITEMS,
} from './items.ts'
import { bmiZonesOf, calcBmi, calcBmiRaw, judgeBmi } from './scoring/bmi.ts'
import { band6Of, DIM_CN, DIM_MAP, dimsOf, gapToNext, shortfall, weightOf } from './scoring/guidance.ts'
import { fullLine100, scoreByTable } from './scoring/ladder-score.ts'
import { deviationLevel, fitItemScoreMap, judgeByMap } from './scoring/live-judging.ts'
import { inPhysicalRange, physicalRange, physicalRangeText } from './scoring/plausibility.ts'
import { deriveTotals, gradeOfScore, nationalBonusOf, ropeBonusOf, ropeFullLineOf } from './scoring/totals.ts'
import { setXLSX } from './sheets/reader.ts'
import { parseLookupTables } from './sheets/score-sheets.ts'
import { PE_DERIVE } from './tables/derive-data.ts'
import {
  builtinLookupVersion,
  deriveVersion,
  getLookup,
  lookupNationalDiffs,
  syncScoreRuleVersion,
} from './tables/lookup-tables.ts'

/** The national student fitness standard: what results are worth and how far they are from more. */
export const FitCore = publish('FitCore', {
  version: '0.5.0',
  ITEM_KEYS,
  ITEM_ALIAS,
  EXPECTED,
  SYNC_SCORE_ITEMS,
  SYNC_CHANGE_ITEMS,
  msToClock,
  msToLookupNum,
  nationalSegOfGrade,
  setXLSX,
  parseLookupTables,
  scoreByTable,
  getLookup,
  lookupNationalDiffs,
  builtinLookupVersion,
  prescoreMissing,
  getDerive: () => PE_DERIVE,
  deriveVersion,
  syncScoreRuleVersion,
  calcBmi,
  calcBmiRaw,
  judgeBmi,
  bmiZonesOf,
  ropeFullLineOf,
  ropeBonusOf,
  fullLine100,
  nationalBonusOf,
  gradeOfItemScore: gradeOfScore,
  gradeOfScore,
  deriveTotals,
  autoScoreBatch,
  rescoreDiff,
  physicalRange,
  physicalRangeText,
  inPhysicalRange,
  maskUid,
  matchSpecial,
  specialIsBound,
  shortfall,
  band6Of,
  gapToNext,
  dimsOf,
  weightOf,
  DIM_MAP,
  DIM_CN,
  fitItemScoreMap,
  judgeByMap,
  deviationLevel,
  stationProgress,
  quantileSorted,
  boxStats,
  itemDeltaContribution,
  obeseCohort,
  clsKeyPe,
  specialActive,
  isStatRowName,
  splitStatRows,
  visibleRows,
  markVoided,
})
