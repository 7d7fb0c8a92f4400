import { matchSpecial } from '../batch/special-list.ts'
import { entriesOf, type ItemKey } from '../items.ts'
import type { FitnessDetailRecord, FitnessItemValue } from '../record.ts'
import { anomalyPending } from '../scoring/plausibility.ts'

/** A stored record, or a copy that was made for the analysis. */
export interface AnalysisRecord extends FitnessDetailRecord {
  /** Feeds name the student here, stored records in `match`. */
  name?: string
  test_date?: string
  date?: string
  items?: Partial<Record<ItemKey, FitnessItemValue & { unit?: string }>>
  /** The batch that a copy came from. */
  _analysis_source?: { batch_id?: string; round?: string; mid_state?: boolean | null } | null
  /** Expected items of the app's registration queue that have no scored registration. */
  _itemReview?: Partial<Record<ItemKey, 'pending' | 'unknown'>>
  _itemCoverageUnknown?: boolean
  /** The first and the last measurement, in milliseconds since the epoch. */
  _comparison_window?: { start: number; end: number; sourceDeviceId: string }
}

export type Records<T = AnalysisRecord> = readonly T[] | null | undefined

export interface BatchMeta {
  batch_id?: string
  school?: string
  school_year?: string
  term?: number
  round?: string
  test_date?: string
  date?: string
  mid_state?: boolean | null
  boundRuleKey?: string
}

/** An entry of a batch's register of exempt students, or of the list of special constitutions. */
export interface RegisterEntry {
  batch_id?: string | number | null
  student_uid?: string | number | null
  pk?: string | number | null
  name?: string | null
  class_text?: string | null
  grade?: number | string | null
  note?: string | null
}

/** One batch of an analysis. */
export interface BatchPair {
  meta?: BatchMeta | null
  records?: Records
  /** The records, as older callers name them. */
  recs?: Records
  exempt?: Records<RegisterEntry>
}

export const GRADE_WORDS = ['优', '良', '及', '不及'] as const

/** Whether a word is one of the four grades of items and totals. */
export function isGradeWord(word: unknown): word is (typeof GRADE_WORDS)[number] {
  return (GRADE_WORDS as readonly unknown[]).includes(word)
}

/** Whether anything is known of an item; a score of 0 is something. */
export function itemPresent(item: FitnessItemValue | null | undefined): item is FitnessItemValue {
  return item != null && (item.raw != null || item.value != null || item.score != null || Boolean(item.grade))
}

/** An item, unless it is held as impossible. */
export function unheldItem(record: AnalysisRecord, key: ItemKey): FitnessItemValue | undefined {
  const item = record.items?.[key]
  return anomalyPending(item) ? undefined : item
}

/** The items that wait for the teacher's release. */
export function heldItemsOf(record: AnalysisRecord): ItemKey[] {
  return entriesOf(record.items ?? {})
    .filter(([, item]) => anomalyPending(item))
    .map(([key]) => key)
}

/** The school year as a number; 0 when there is none. */
export function gradeNumber(grade: unknown): number {
  return Number(grade) || 0
}

/** A record's class, made of grade and class number where it has no text. */
export function classLabelOf({ class_text, grade, class_no }: AnalysisRecord): string {
  return class_text || `${grade ?? '?'}年级${class_no || '?'}班`
}

/** The first entry of a list that names the student, whatever days it holds for. */
export function listedIn(list: Records<RegisterEntry>, record: AnalysisRecord): RegisterEntry | undefined {
  return matchSpecial(record.match?.name, record.class_text, list ?? [])[0]
}
