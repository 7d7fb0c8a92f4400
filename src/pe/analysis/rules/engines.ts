/*
 * Gathers the functions of the fitness, final, entrance and team cores into one object that is
 * handed to the analysis rules as an argument. A rule destructures the group it needs, as the
 * entrance rule does with `ENTRANCE`, and calls the cores through it. Apart from one wrapper, the
 * members are passed on unchanged.
 */
import { itemGap } from '../../entrance/analysis/item-gap.ts'
import { analyzeItems } from '../../entrance/analysis/item-stats.ts'
import {
  analyzeBatch,
  type MaybeStandard,
  type Records,
  type StandardResolver,
} from '../../entrance/batch/batch-analysis.ts'
import { standardFingerprint, standardSnapshotKey } from '../../entrance/scoring/identity.ts'
import { rawNumber } from '../../entrance/scoring/raw-result.ts'
import { calculate } from '../../entrance/total/rule-total.ts'
import { analyze } from '../../final/scoring/analysis.ts'
import { rejudge } from '../../final/scoring/rejudge.ts'
import { normalizeScheme } from '../../final/scoring/scheme.ts'
import { validateItems } from '../../final/scoring/validate-items.ts'
import { expectedViewOf } from '../../fitness/analysis/expected.ts'
import { autoScoreBatch } from '../../fitness/batch/auto-score.ts'
import { builtinLookupVersion } from '../../fitness/tables/lookup-tables.ts'
import { EVENTS, isBetter } from '../../team/events.ts'
import { recomputePB } from '../../team/personal-bests.ts'
import { pbEligible } from '../../team/results.ts'
import { fmtVal, normalizeInput } from '../../team/values.ts'
import { PE_FITNESS_ANALYSIS } from '../statistics/fitness-analysis.ts'

/** The options of every rule: just the members of the cores that the rules use, without their stores and imports. */
export const ENGINES = {
  FitCore: { autoScoreBatch, builtinLookupVersion, expectedViewOf },
  FA: PE_FITNESS_ANALYSIS,
  FINAL: { validateItems, normalizeScheme, rejudge, analyze },
  ENTRANCE: {
    standardFingerprint,
    standardSnapshotKey,
    // Binds `calculate` as the way to work out totals, so that a rule supplies only the standard,
    // the records and a resolver.
    analyzeBatch: (standard: MaybeStandard, records: Records, resolve?: StandardResolver) =>
      analyzeBatch(standard, records, resolve, { calculate }),
    analyzeItems,
    rawNumber,
    itemGap,
  },
  TC: { EVENTS, normalizeInput, recomputePB, pbEligible, isBetter, fmtVal },
}

/**
 * Derived from the object, so a changed signature in a core shows up as a type error in the rules
 * that use it.
 */
export type Engines = typeof ENGINES
