/** A number as a teacher typed it or a file held it. */
export type Entered = number | string | null | undefined

/** Raw results by project id. */
export type RawMap = Readonly<Record<string, Entered>>

/** Scores by project id; null where a project has none. */
export type ScoreMap = Record<string, number | null>

/** Percentages by axis of the ability chart. */
export type Capabilities = Record<string, number | null>

export type TotalSource = 'official_input' | 'reference_calculated' | 'rule_calculated'

/** The `source` of what a phone sent, and the batch into which the computer books it. */
export const PHONE_ENTRY = '手机登记'

/**
 * A stored result. The phone sends one for each project (`project_id` and a single `raw`);
 * imports and the computer keep one for each test, with a map in `raw`.
 * Members that are not listed here travel through every analysis unchanged.
 */
export interface EntranceRecord {
  record_id?: string
  source?: string
  deleted?: boolean

  student_uid?: string | number
  studentId?: string | number
  name?: string
  gender?: string
  grade?: string | number
  className?: string
  class_id?: string | number
  classId?: string | number
  class_name?: string
  class_text?: string

  region_code?: string
  cohort_year?: number | string | null
  batch?: string
  test_date?: string
  standard_fingerprint?: string
  /** That the member is there at all binds the record to a snapshot, whatever its value. */
  standard_snapshot_key?: string | null

  project_id?: string
  project_name?: string
  raw?: RawMap | Entered
  rawText?: string
  selected_project_id?: string
  selected_project_ids?: readonly string[]
  /** Typed scores, and those that a projection stored: `std_scores_machine` tells them apart. */
  scores?: Readonly<Record<string, Entered>>
  /** The official total as the teacher typed it; it outranks every calculation. */
  official_score?: Entered

  total?: Entered
  total_source?: TotalSource
  max_score?: Entered
  project_missing?: readonly string[]
  capabilities?: Capabilities
  std_projected?: boolean
  std_scores_machine?: Readonly<Record<string, boolean>>
  phone_attempts?: readonly unknown[]
}

/** An official grade that a total has reached. */
export interface GradeBand {
  label: string
  min: number
  max: number | null
}

/** One line of the explanation of a total. */
export interface TraceStep {
  slot?: string
  project_id: string
  score: number
  maxScore: number
  contribution: number
  expression: string
}

/** A record with its scores and its total. The optional members are missing where nothing was calculated. */
export interface AnalyzedRecord extends EntranceRecord {
  raw: RawMap
  scores: ScoreMap
  /** Null while it is pending. */
  total: number | null
  max_score: number | null
  missing: readonly string[]
  capabilities: Capabilities
  rule_blocked?: readonly string[]
  rule_pending?: readonly string[]
  calculation_total?: number | null
  /** What a borrowed table makes of the results; never a formal total. */
  referenceTotal?: number | null
  scoring_trace?: readonly TraceStep[]
  grade_label?: string | null
  grade_band?: GradeBand | null
  /** Scored with the standard that the record is bound to. */
  std_bound?: boolean
  /** No trustworthy standard was found: the total awaits checking. */
  std_pending?: boolean
  std_source?: 'current' | 'snapshot'
}
