import { totalPending } from '../batch/total-pending.ts'
import type { Scheme } from '../items.ts'
import { weightOf } from '../scoring/guidance.ts'
import { countOf } from './figures.ts'
import { type AnalysisRecord, gradeNumber, heldItemsOf } from './record.ts'

export type AskedScheme = Scheme | null | undefined

export interface TotalOptions {
  scheme?: AskedScheme
  /** Holds only for records that do not say themselves which batch they are from. */
  midState?: boolean | null | undefined
}

/** Only grades 3 to 6 have the national and the district's weights side by side. */
function hasTwoSchemes(grade: unknown): boolean {
  return gradeNumber(grade) >= 3 && gradeNumber(grade) <= 6
}

export function schemeDefault(grade: unknown): Scheme {
  return hasTwoSchemes(grade) ? 'city' : 'single'
}

/** The scheme that counts for a record; a grade with one scheme has it whatever was asked. */
export function analysisSchemeOf({ grade }: AnalysisRecord, asked?: AskedScheme): Scheme {
  if (gradeNumber(grade) > 0 && !hasTwoSchemes(grade)) return 'single'
  return asked || schemeDefault(grade)
}

/** Whether a total must be shown as pending: it is from an unfinished file, or rests on a held value. */
export function analysisTotalPending(
  record: AnalysisRecord,
  asked?: AskedScheme,
  midState?: boolean | null,
): boolean {
  const scheme = analysisSchemeOf(record, asked)
  if (totalPending(record, scheme, midState)) return true
  const weightsUnknown = scheme === 'single' && hasTwoSchemes(record.grade)
  return heldItemsOf(record).some(
    (item) => weightsUnknown || weightOf(gradeNumber(record.grade), record.gender, item, scheme) !== 0,
  )
}

/** The total score to analyse; null while it is missing or pending. */
export function totalScoreOf(record: AnalysisRecord, { scheme, midState }: TotalOptions = {}): number | null {
  if (analysisTotalPending(record, scheme, midState)) return null
  const { total } = record
  const chosen = total?.[analysisSchemeOf(record, scheme)]
  return (scheme ? chosen : (chosen ?? total?.single ?? total?.city))?.score ?? null
}

/** How often each grade word occurs; whatever is none of the four is pending. */
export function gradeCountsOf(words: readonly unknown[]) {
  const count = (wanted: string) => countOf(words, (word) => word === wanted)
  const [ex, good, pass, fail] = [count('优'), count('良'), count('及'), count('不及')]
  return { ex, good, pass, fail, pending: words.length - ex - good - pass - fail }
}
