import { fieldsOf } from '../../../kit/plain-data.ts'
import type { Scheme } from '../items.ts'
import type { FitnessRecord } from '../record.ts'

/** A copy made for the analysis remembers the batch that it came from. */
type Analysed = FitnessRecord & { _analysis_source?: { mid_state?: boolean | null } | null }

/**
 * Whether a total must not be counted yet. In a file taken while testing was under way, the template's formulas
 * total what is not measured as nothing; only a total that was derived here is whole.
 */
export function totalPending(
  record: Analysed | null | undefined,
  scheme: Scheme,
  midState?: boolean | null,
): boolean {
  const origin = record?._analysis_source
  if (!(origin ? origin.mid_state : midState)) return false
  const totals = fieldsOf(fieldsOf(record?._scoreMeta)['sources'])['totals']
  const gradeSource = fieldsOf(fieldsOf(totals)[scheme])['grade']
  return fieldsOf(gradeSource)['kind'] !== 'derived'
}
