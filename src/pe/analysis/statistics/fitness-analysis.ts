/*
 * Gathers the counting, student and report functions into one published object, so that callers
 * reach them all through a single name. Nothing is computed here; schemeOf is the one member whose
 * name differs from that of the function behind it.
 */
import { publish } from '../../../kit/publish.ts'
import { GRADE_CN } from '../../class-key.ts'
import { schemeDefault } from '../../fitness/analysis/totals.ts'
import { bmiStats, itemStats, rates, totalOf } from './counts.ts'
import { fmtRaw, ITEM_KEYS, ITEM_NAMES, pendingReasonOf, RISK_COLORS } from './names.ts'
import {
  classReport,
  gradeReport,
  personReport,
  personReportFromRecord,
  projectReport,
  schoolReport,
  snapshot,
} from './reports.ts'
import { riskFlags, studentRows } from './students.ts'

/** The one statistics engine of fitness results, on the phone and on the computer. It reads and never scores. */
export const PE_FITNESS_ANALYSIS = publish('PE_FITNESS_ANALYSIS', {
  GRADE_CN,
  ITEM_NAMES,
  ITEM_KEYS,
  RISK_COLORS,
  schemeOf: schemeDefault,
  totalOf,
  pendingReasonOf,
  rates,
  itemStats,
  bmiStats,
  riskFlags,
  studentRows,
  classReport,
  gradeReport,
  schoolReport,
  projectReport,
  personReport,
  personReportFromRecord,
  snapshot,
  fmtRaw,
})

/**
 * Derived from the object itself, so code that takes the engine as a parameter follows every
 * change of its members.
 */
export type FitnessStatistics = typeof PE_FITNESS_ANALYSIS
