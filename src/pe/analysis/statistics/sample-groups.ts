/*
 * Sorts records into the overlapping samples that stand behind the rates, either for the total or
 * for one item. The engine is handed in, and its totalOf decides what counts as a total, so the
 * samples match the rates.
 */
import { listOf } from '../../../kit/plain-data.ts'
import {
  type AnalysisRecord,
  heldItemsOf,
  isGradeWord,
  type Records,
  unheldItem,
} from '../../fitness/analysis/record.ts'
import type { AskedScheme } from '../../fitness/analysis/totals.ts'
import type { ItemKey } from '../../fitness/items.ts'
import type { FitnessStatistics } from './fitness-analysis.ts'

/** Every record is valid or pending; the other groups overlap with these. */
export type SampleGroups<T = AnalysisRecord> = Record<
  'all' | 'valid' | 'pending' | 'excellent' | 'pass' | 'mean' | 'anomaly',
  T[]
>

/** The records behind the figures of the total, or of one item. */
export function groups<T extends AnalysisRecord>(
  records: Records<T>,
  engine: Pick<FitnessStatistics, 'totalOf'>,
  scheme?: AskedScheme,
  itemKey?: ItemKey | null,
): SampleGroups<T> {
  const all = [...listOf(records)]
  const sample: SampleGroups<T> = {
    all,
    valid: [],
    pending: [],
    excellent: [],
    pass: [],
    mean: [],
    anomaly: [],
  }
  for (const record of all) {
    const { score, grade } = itemKey ? (unheldItem(record, itemKey) ?? {}) : engine.totalOf(record, scheme)
    // An item needs one of the recognised grade words; a total only needs a grade that is not
    // empty.
    const valid = itemKey ? isGradeWord(grade) : Boolean(grade)
    sample[valid ? 'valid' : 'pending'].push(record)
    if (grade === '优' || grade === '良') sample.excellent.push(record)
    if (grade === '优' || grade === '良' || grade === '及') sample.pass.push(record)
    // A total's score counts only with a grade, as in the average of the rates. An item's score
    // counts by itself, so a pending record can be in this sample.
    if (score != null && (itemKey || valid)) sample.mean.push(record)
    // Without an item, one held value of any kind is enough; with one, only that item's own.
    if (heldItemsOf(record).some((held) => !itemKey || held === itemKey)) sample.anomaly.push(record)
  }
  return sample
}
