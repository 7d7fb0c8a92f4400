/*
 * Gathers the entrance exam's separate scoring, batch and analysis functions into one object and
 * publishes it. Most members are passed through unchanged. The others are wrapped to supply what
 * callers should not have to know: the rule interpreter, the clock, the default storage or the
 * prescription engine. Both the interpreter and the world are fixed when the core is made, so its
 * wrapped totals, batches and projections follow the same rules.
 */
import type { Clock } from '../../kit/env/env.ts'
import { publish, published } from '../../kit/publish.ts'
import { normClass } from '../class-key.ts'
import { band6OfPct, totalBands } from './analysis/bands.ts'
import { batchCompare } from './analysis/compare.ts'
import { itemGap } from './analysis/item-gap.ts'
import { analyzeItems } from './analysis/item-stats.ts'
import type { FindEngine, PrescriptionEngine } from './analysis/prescriptions.ts'
import { type SheetContext, type SheetStudent, sprintSheetHtml } from './analysis/sprint-sheet.ts'
import { entranceHubGuard, type RosterStorage } from './batch/admission.ts'
import {
  analyzeBatch,
  analyzeOfficialScores,
  type MaybeStandard,
  type Records,
  type StandardResolver,
} from './batch/batch-analysis.ts'
import { distinctBatchKeys, scopeByBatchKeys } from './batch/batch-keys.ts'
import { normalizeRecords } from './batch/merge.ts'
import { machineScoreKeys, projectRecord, stripMachineScores } from './batch/projection.ts'
import { analyzeRecordLegacy, analyzeRecordProjected } from './batch/saved-results.ts'
import { PE_ENTRANCE_RULE } from './entrance-rule.ts'
import type { EntranceRecord } from './record.ts'
import { gradeBandOf, gradeLabelOf, gradeSummary, gradeSummaryText } from './scoring/grade-bands.ts'
import { isReferenceStandard, standardFingerprint, standardSnapshotKey } from './scoring/identity.ts'
import { mean, numText } from './scoring/numbers.ts'
import { scoreProject } from './scoring/project-score.ts'
import {
  clockText,
  longRunProject,
  longRunSeconds,
  rawNumber,
  subMinuteProject,
  validRaw,
} from './scoring/raw-result.ts'
import { bindStandardSnapshot, resolveStandardSnapshot, type Snapshots } from './scoring/snapshots.ts'
import type { EntranceStandard } from './standard.ts'
import { CAPABILITIES } from './total/abilities.ts'
import { rawMapOf } from './total/raw-map.ts'
import type { RuleInterpreter } from './total/rule-total.ts'
import { analyzeRecord } from './total/student-total.ts'

/**
 * What the core takes from its surroundings. A caller that passes its own world replaces the
 * platform's as a whole; there is no merging of single fields.
 */
export interface EntranceWorld {
  clock: Pick<Clock, 'now'>
  /** For callers of the guard that hand in no storage of their own. */
  storage: RosterStorage
  findEngine: FindEngine
}

/**
 * Each member looks things up when it is called, so loading this module touches neither the clock
 * nor the storage. Where localStorage is undefined, getItem answers null.
 */
const platform: EntranceWorld = {
  clock: { now: () => Date.now() },
  storage: { getItem: (key) => globalThis.localStorage?.getItem(key) ?? null },
  // Asked for at each call, so the engine need not be there yet when this module loads.
  findEngine: () => published<PrescriptionEngine>('PE_RX'),
}

/** The scoring engine. Made without an interpreter, it blocks the totals of standards with formal rules. */
export function createEntranceCore(interpreter?: RuleInterpreter, world: EntranceWorld = platform) {
  // A storage handed in by the caller wins; null and undefined both fall back to the world's.
  const guard: typeof entranceHubGuard = (data, sealedMap, phoneBatch, ls) =>
    entranceHubGuard(data, sealedMap, phoneBatch, ls ?? world.storage)
  return {
    CAPABILITIES,
    numText,
    rawNumber,
    subMinuteProject,
    longRunProject,
    longRunSeconds,
    clockText,
    validRaw,
    scoreProject,
    gradeBandOf,
    gradeLabelOf,
    gradeSummary,
    gradeSummaryText,
    // The inner name is the imported function, not this member, so nothing recurses. Callers pass
    // two arguments and the interpreter is added here.
    analyzeRecord: (standard: EntranceStandard, record: EntranceRecord) =>
      analyzeRecord(standard, record, interpreter),
    standardFingerprint,
    standardSnapshotKey,
    resolveStandardSnapshot,
    bindStandardSnapshot: (snapshots: Snapshots, standard: EntranceStandard) =>
      bindStandardSnapshot(snapshots, standard, world.clock),
    isReferenceStandard,
    rawMapOf,
    normalizeRecords,
    mean,
    // The interpreter comes fourth, so resolveStd has to be passed on even when it is undefined.
    analyzeBatch: (standard: MaybeStandard, records: Records, resolveStd?: StandardResolver) =>
      analyzeBatch(standard, records, resolveStd, interpreter),
    analyzeOfficialScores: (standard: MaybeStandard, records: Records, resolveStd?: StandardResolver) =>
      analyzeOfficialScores(standard, records, resolveStd, interpreter),
    analyzeRecordLegacy,
    analyzeRecordProjected,
    machineScoreKeys,
    stripMachineScores,
    // Needs the same interpreter as analyzeRecord above, or a projected record could disagree with
    // a freshly computed total.
    projectRecord: (standard: EntranceStandard, record: EntranceRecord) =>
      projectRecord(standard, record, interpreter),
    distinctBatchKeys,
    scopeByBatchKeys,
    entranceHubGuard: guard,
    itemGap,
    analyzeItems,
    totalBands,
    normClass,
    batchCompare,
    band6OfPct,
    // Default parameters would cover only undefined; the ?? lets callers pass null for either one
    // too.
    sprintSheetHtml: (student?: SheetStudent | null, context?: SheetContext | null) =>
      sprintSheetHtml(student ?? {}, context ?? {}, world),
  }
}

/**
 * Runs on import, with the real rules and the platform's world. Code that needs another clock or
 * storage calls createEntranceCore itself.
 */
export const PE_ENTRANCE_CORE = publish('PE_ENTRANCE_CORE', createEntranceCore(PE_ENTRANCE_RULE))
