import { publish } from '../../kit/publish.ts'
import { autoScoreBatch } from './auto-score.ts'
import { bmiZonesOf, calcBmi, calcBmiRaw, judgeBmi } from './bmi.ts'
import { msToClock, msToLookupNum } from './clock-text.ts'
import { PE_DERIVE } from './fitness-derive-data.ts'
import { band6Of, DIM_CN, DIM_MAP, dimsOf, gapToNext, shortfall, weightOf } from './guidance.ts'
import {
  EXPECTED,
  ITEM_ALIAS,
  ITEM_KEYS,
  nationalSegOfGrade,
  SYNC_CHANGE_ITEMS,
  SYNC_SCORE_ITEMS,
} from './items.ts'
import { fullLine100, scoreByTable } from './ladder-score.ts'
import { deviationLevel, fitItemScoreMap, judgeByMap } from './live-judging.ts'
import {
  builtinLookupVersion,
  deriveVersion,
  getLookup,
  lookupNationalDiffs,
  syncScoreRuleVersion,
} from './lookup-tables.ts'
import { inPhysicalRange, physicalRange, physicalRangeText } from './plausibility.ts'
import { prescoreMissing } from './prescore.ts'
import { rescoreDiff } from './rescore-diff.ts'
import { isStatRowName, markVoided, splitStatRows, visibleRows } from './rows.ts'
import { parseLookupTables } from './score-sheets.ts'
import { setXLSX } from './sheet-reader.ts'
import { clsKeyPe, maskUid, matchSpecial, specialActive, specialIsBound } from './special-list.ts'
import { boxStats, itemDeltaContribution, obeseCohort, quantileSorted, stationProgress } from './stats.ts'
import { deriveTotals, gradeOfScore, nationalBonusOf, ropeBonusOf, ropeFullLineOf } from './totals.ts'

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
