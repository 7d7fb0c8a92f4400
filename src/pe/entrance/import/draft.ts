import type { StandardFileSource } from '../../standard-file/source.ts'
import type { StandardSheetRow, StructurePair } from './cells.ts'

/** Formal-total rules as a reply gave them. The rule interpreter says whether they are any. */
export type DraftRules = Record<string, unknown>

/** What an AI reply says beyond rows and structure. */
export interface DraftFacts {
  calculation_rules: DraftRules | null
  /** Rules of the source that were not turned into data. While there are any, there is no formal total. */
  unresolved: unknown[]
  /** Where the values stand in the source. */
  evidence: unknown
  region_name: string
  cohort_year: string
}

/** What became of one table of a file. */
export interface SheetReport {
  name: string
  status: string
  rows: number
}

/** A standard on its way in, as rows of the template. Saving parses them once more. */
export interface StandardDraft extends Partial<DraftFacts> {
  /** A draft that is not ok can still be merged, and brings its errors along. */
  ok: boolean
  rows: StandardSheetRow[]
  structure: StructurePair[]
  /** For the preview; of an AI draft, all that blocks it. */
  notes: string[]
  errors?: string[]
  warnings?: string[]
  /** Of an AI draft: what blocks it and cannot be cured by another file. */
  mergeErrors?: string[]
  ai_draft?: boolean
  /** The names of a file's tables. */
  sources?: string[]
  sheetReport?: SheetReport[]
  source?: StandardFileSource
}

/** What the import needs of the rule interpreter. Without one, formal-total rules go unchecked. */
export interface RuleChecker {
  validate(standard: Record<string, unknown>): { errors: readonly string[] }
}
