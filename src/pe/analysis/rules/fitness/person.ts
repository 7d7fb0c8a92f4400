/*
 * Picks one student out of an analysed batch and lays out their items, in the batch's own order,
 * with a total. The id is looked up among the scored, exempt and abnormal records. Just a scored
 * one supplies results; the other two lend a name, a class and a flag.
 */
import { textOf } from '../../../../kit/plain-data.ts'
import type { AnalysisRecord } from '../../../fitness/analysis/record.ts'
import type { FitnessTotal } from '../../../fitness/record.ts'
import type { FitnessBatchAnalysis } from './analysis.ts'
import type { FitnessItemRow } from './item-rows.ts'

export interface FitnessPersonRow extends Pick<FitnessItemRow, 'key' | 'name' | 'unit' | 'direction'> {
  raw: number | null
  score: number | null
  grade: string
  pending: boolean
}

export interface FitnessPersonView {
  uid: string
  name: string
  classText: string
  exempt: boolean
  abnormal: boolean
  rows: FitnessPersonRow[]
  total: FitnessTotal | null
}

/** One student of an analysed batch, by id. An exempt or anomalous one has every item pending. */
export function fitnessPerson(
  analysis: FitnessBatchAnalysis | null | undefined,
  uid: string,
): FitnessPersonView | null {
  if (!analysis) return null
  const isTheirs = (record: Pick<AnalysisRecord, 'student_uid'>) => record.student_uid === uid
  const scored = analysis._scored.find(isTheirs)
  const exempt = analysis._exemptRows.find(isTheirs)
  const abnormal = analysis._abnormalRows.find(isTheirs)
  const record = scored ?? exempt ?? abnormal
  if (!record) return null
  return {
    uid,
    name: textOf(record.name),
    classText: textOf(record.class_text),
    exempt: exempt !== undefined,
    abnormal: abnormal !== undefined,
    rows: analysis.items.map((item) => rowOf(item, scored)),
    total: scored ? totalOf(scored, analysis) : null,
  }
}

function rowOf(
  { key, name, unit, direction }: FitnessItemRow,
  record: AnalysisRecord | undefined,
): FitnessPersonRow {
  const item = record?.items?.[key]
  // An item without a raw result is read as empty, even if it carries a score or grade, so its row
  // is pending. A raw of 0 is kept.
  const { raw = null, score = null, grade } = item?.raw == null ? {} : item
  return { key, name, unit, direction, raw, score, grade: grade ?? '', pending: score === null && !grade }
}

/**
 * With no `_FA`, the city total goes before the single one, and a score of 0 is accepted. When
 * neither has a score the result is an empty object; null means not scored, or a failure while
 * totalling.
 */
function totalOf(record: AnalysisRecord, { _FA }: FitnessBatchAnalysis): FitnessTotal | null {
  try {
    if (_FA) return _FA.totalOf(record)
    return [record.total?.city, record.total?.single].find((total) => total?.score != null) ?? {}
  } catch {
    return null
  }
}
