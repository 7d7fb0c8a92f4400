/*
 * Gathers the scoring, import, report and storage functions of the fitness modules into one object
 * and publishes it under a single name, so that a page reaches them all through one entry. Most
 * members are the imported functions themselves, passed on without a wrapper, and their behaviour
 * is changed in their own modules. The store and the backup functions that need an environment
 * share one `pageWorld`: the store is created with it while this module loads, and the others have
 * it bound as their first argument, so callers pass only the arguments after it. The roster
 * builder is wrapped as well, to fill in the stored students when a caller gives none.
 */
import { publish } from '../../kit/publish.ts'
import { ANALYSIS_TOOLKIT } from './analysis/toolkit.ts'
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
import { totalPending } from './batch/total-pending.ts'
import { msToClock, msToLookupNum } from './clock-text.ts'
import { aiSheetText } from './import/ai-sheet-text.ts'
import { gradeFromText, normalizeClass, normGender } from './import/classes.ts'
import { detectFormat } from './import/detect-format.ts'
import { buildHeaderMapGeneric } from './import/generic-header-map.ts'
import { parseGradeSheet } from './import/grade-sheet.ts'
import { buildHeaderMap } from './import/header-map.ts'
import { aliasOf, normHeader } from './import/header-words.ts'
import { inferGrade } from './import/infer-grade.ts'
import { parseNationalSheet } from './import/national-sheet.ts'
import { probeDataSheet } from './import/probe.ts'
import { parseSchoolInfo } from './import/school-info.ts'
import { DASH_MIN, parseTimeToMs } from './import/times.ts'
import { applyLightningTick, parseLightningTickCSV } from './import/timing-csv.ts'
import {
  EXPECTED,
  ITEM_ALIAS,
  ITEM_KEYS,
  nationalSegOfGrade,
  SYNC_CHANGE_ITEMS,
  SYNC_SCORE_ITEMS,
} from './items.ts'
import { gradeHeaderAoa, gradeRowAoa } from './report/district-rows.ts'
import { buildNationalRoster } from './report/national-roster.ts'
import { NATIONAL_HEADER, nationalHeaderFor, nationalRowAoa } from './report/national-rows.ts'
import { buildNationalTemplate } from './report/national-template.ts'
import { storedStudents } from './report/roster-identity.ts'
import { checkReportPackage } from './report/self-check.ts'
import { itemStatRow, totalStatRow } from './report/stat-rows.ts'
import { buildStatsSheet } from './report/stats-sheet.ts'
import { bmiZonesOf, calcBmi, calcBmiRaw, judgeBmi } from './scoring/bmi.ts'
import { band6Of, DIM_CN, DIM_MAP, dimsOf, gapToNext, shortfall, weightOf } from './scoring/guidance.ts'
import { fullLine100, scoreByTable } from './scoring/ladder-score.ts'
import { deviationLevel, fitItemScoreMap, judgeByMap } from './scoring/live-judging.ts'
import { inPhysicalRange, physicalRange, physicalRangeText } from './scoring/plausibility.ts'
import { deriveTotals, gradeOfScore, nationalBonusOf, ropeBonusOf, ropeFullLineOf } from './scoring/totals.ts'
import { setXLSX, sheetHeadRows } from './sheets/reader.ts'
import { parseLookupTables } from './sheets/score-sheets.ts'
import { ARCHIVE_FORMAT } from './store/backup/archives.ts'
import { BACKUP_FORMAT, buildBackupPayload } from './store/backup/backup-file.ts'
import { idbDump, idbRestore } from './store/backup/dumps.ts'
import { buildArchivePackage, splitArchive } from './store/backup/graduation.ts'
import { exportPhotosPackage, importPhotosPackage, PHOTOS_FORMAT } from './store/backup/photos.ts'
import { createFitnessStore } from './store/create-store.ts'
import { pageWorld } from './store/page-world.ts'
import { PE_DERIVE } from './tables/derive-data.ts'
import {
  builtinLookupVersion,
  deriveVersion,
  getLookup,
  lookupNationalDiffs,
  syncScoreRuleVersion,
} from './tables/lookup-tables.ts'

/**
 * Published as `buildNationalRoster` in place of the imported function. The `typeof` annotation
 * ties it to that function's signature, so a parameter whose type changes there is checked here
 * too. `batchMeta` and `records` go through untouched and the result comes back as it is; only the
 * options are completed.
 */
const rosterOfWorkbench: typeof buildNationalRoster = (batchMeta, records, options) => {
  // Storage is consulted only when `students` is null or undefined, or when there are no options
  // at all. An empty list counts as given: `{ students: [] }` hands on `[]` and leaves storage
  // unread. The lookup runs within each call and not while the module loads.
  const students = options?.students ?? storedStudents(pageWorld.local)
  // `students` has to follow the spread. With `{ students: undefined }` the reverse order would
  // put the undefined back over the list just looked up. Spreading missing options adds nothing,
  // and the new object leaves the caller's own options unchanged.
  return buildNationalRoster(batchMeta, records, { ...options, students })
}

/**
 * The national student fitness standard, and the records that the teacher's computer keeps by it. Phone pages
 * import the single files that they need, never this one.
 */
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
  // A function, unlike the plain members around it, so `PE_DERIVE` is read at the call and not
  // when this object is built. It hands out the object itself and no copy: whatever a caller
  // changes in it, every other holder of `PE_DERIVE` sees.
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
  totalPending,
  ...ANALYSIS_TOOLKIT,

  normHeader,
  aliasOf,
  DASH_MIN,
  parseTimeToMs,
  normalizeClass,
  gradeFromText,
  inferGrade,
  normGender,
  sheetHeadRows,
  detectFormat,
  probeDataSheet,
  buildHeaderMap,
  buildHeaderMapGeneric,
  parseGradeSheet,
  parseNationalSheet,
  parseSchoolInfo,
  aiSheetText,
  parseLightningTickCSV,
  applyLightningTick,

  buildNationalTemplate,
  buildNationalRoster: rosterOfWorkbench,
  itemStatRow,
  totalStatRow,
  buildStatsSheet,
  gradeHeaderAoa,
  gradeRowAoa,
  NATIONAL_HEADER,
  nationalHeaderFor,
  nationalRowAoa,
  checkReportPackage,

  STORE: createFitnessStore(pageWorld),
  ARCHIVE_FORMAT,
  BACKUP_FORMAT,
  PHOTOS_FORMAT,
  splitArchive,
  buildArchivePackage: buildArchivePackage.bind(null, pageWorld),
  buildBackupPayload: buildBackupPayload.bind(null, pageWorld),
  idbDump: idbDump.bind(null, pageWorld),
  idbRestore: idbRestore.bind(null, pageWorld),
  exportPhotosPackage: exportPhotosPackage.bind(null, pageWorld),
  importPhotosPackage: importPhotosPackage.bind(null, pageWorld),
})
