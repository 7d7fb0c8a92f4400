import type { AnalysisRecord } from '../../fitness/analysis/record.ts'
import type { ItemKey } from '../../fitness/items.ts'
import type { FitnessItemValue } from '../../fitness/record.ts'

export const FEED_FORMAT = 'pe-m-analysis-feed'
export const FEED_VERSION = 1

export type FeedKind = 'queue' | 'file' | 'computer' | 'native-queue' | 'synthetic'

export interface FeedSource {
  kind: FeedKind
  label: string
  /** When the feed was built, or the computer's export time; empty when it gave none. */
  at: string
  fileName?: string
  /** The imported file held demo data. */
  isDemo?: boolean
  /** The data time that an imported file declared. */
  originalAt?: string
  seed?: string
}

export type IncompleteReason = 'storage-invalid' | 'data-invalid' | 'idb-missing' | ''

/** Only a computer's snapshot says whether it holds everything. */
export interface Completeness {
  incomplete?: boolean
  incompleteReason?: IncompleteReason
  truncated?: boolean
}

/** The one shape that every analysis reads, whatever its source. Plain data without shared references. */
export interface AnalysisFeed {
  format: typeof FEED_FORMAT
  version: typeof FEED_VERSION
  source: FeedSource
  identity: Completeness & { workspace: string; computerOrigin: string; school?: string }
  fitness: Completeness & { batches: FeedFitnessBatch[] }
  final: Completeness & { batches: FeedFinalBatch[] }
  /** An imported section may lack its settings. */
  entrance: Completeness & { settings?: FeedEntranceSettings; records: FeedEntranceRecord[] }
  team: Completeness & FeedTeam
  /** The evidence and counts of the app's registration queue; its projection types them. */
  nativeQueue?: unknown
}

/** Who a row of results belongs to. */
export interface FeedStudent {
  /** Empty when none is known. */
  student_uid?: string
  /** Names the outbox row that the record came from, never a student. */
  source_record_key?: string
  identity_pending?: boolean
  name?: string
  /** Empty when it was not given or the sources disagree. */
  classId?: string
  class_conflict?: boolean
}

export interface FeedFitnessBatch {
  batch_id: string
  school_year?: string
  term?: number
  round?: string
  source_qids?: string[]
  test_date?: string
  source_batch_id?: string
  /** The key of the frozen rules that the records were scored by. */
  boundRuleKey?: string
  /** Sex, then grade, then the items that those rules expect. */
  boundExpected?: Record<string, Record<string, readonly string[]>>
  records: FeedFitnessRecord[]
}

/** A bare number is the raw result in the item's storage unit. */
export type FeedItemValue =
  number | (FitnessItemValue & { unit?: string; mobile_needs_review?: boolean; expected_raw?: number | null })

type AsAnalysed =
  'total' | 'flags' | '_scoreMeta' | '_itemReview' | '_itemCoverageUnknown' | '_comparison_window'

export interface FeedFitnessRecord extends FeedStudent, Pick<AnalysisRecord, AsAnalysed> {
  class_text?: string
  class_no?: string | number
  /** 1 male, 2 female; 0 or empty when not given. */
  gender?: number | string
  grade?: number | string
  test_date?: string
  /** A result that was not taken is an absent key, never 0. */
  items: Partial<Record<ItemKey, FeedItemValue>>
  record_pk?: string | number
  native_record_ids?: string[]
}

type LineKey = 'excellent' | 'good' | 'pass'

export interface FeedFinalBatch {
  id: string
  name?: string
  date?: string
  items: FeedFinalItem[]
  source_qids?: string[]
  students: FeedFinalStudent[]
  bands?: Partial<Record<LineKey, number | null>> | null
  scheme?: {
    mode: 'sum' | 'percent' | 'average' | 'invalid'
    maxTotal: number | null
    bands: Partial<Record<LineKey, { value: number; op: 'gte' | 'gt' }>> | null
  } | null
}

export interface FeedFinalItem {
  name: string
  /** A label such as 秒, or a code such as `minsec`. */
  unit?: string
  criterion?: string
  maxScore?: number | null
  weight?: number | null
  table?: Record<string, [result: number | string, score: number][]> | null
  /** Two sources gave this item different settings. */
  configurationConflict?: boolean
}

export interface FeedFinalStudent extends FeedStudent {
  className?: string
  gender?: string
  /** By item name, as entered. */
  raws: Record<string, string | number | null>
  scores: Record<string, number | string | null>
}

export interface FeedEntranceSettings {
  province?: string
  region?: string
  cohort?: number | string | null
}

type Entered = number | string | null

/** One student's result in one practice test, for one project or for several. */
export interface FeedEntranceRecord extends FeedStudent, FeedVersion {
  deleted?: boolean
  deleted_at?: string
  /** Two versions of this record cannot be put in order. */
  record_conflict?: boolean

  gender?: string
  grade?: string | number
  className?: string

  project_id?: string
  project_name?: string
  raw?: Entered | Record<string, Entered>
  rawText?: string
  selected_project_id?: string
  selected_project_ids?: string[]
  scores?: Record<string, Entered>
  score?: Entered
  official_score?: Entered
  max_score?: Entered
  total?: Entered
  referenceTotal?: Entered
  total_source?: 'official_input' | 'reference_calculated' | 'rule_calculated'
  project_missing?: string[]
  std_projected?: boolean

  region_code?: string
  region_name?: string
  cohort_year?: Entered
  standard_id?: string
  verification_status?: string
  standard_fingerprint?: string
  standard_snapshot_key?: string | null

  test_date?: string
  batch?: string
  schoolYear?: string
  source?: string
}

/** What tells the versions of a corrected record apart. */
export interface FeedVersion {
  record_id?: string
  revision?: number | string | null
  updated_at?: string
  /** The time of the outbox item. */
  source_recorded_at?: string
}

/** Four full lists of stored data, and the messages that still wait in the outbox without a roster. */
export interface FeedTeam {
  teams: { team_id: string; name?: string }[]
  members: FeedTeamMember[]
  records: FeedTeamRecord[]
  attendance: FeedTeamAttendance[]
  recordPayloads: FeedTeamRecordPayload[]
  attendPayloads: FeedTeamAttendPayload[]
}

export interface FeedTeamMember {
  member_id: string
  team_id?: string
  name?: string
  status?: string
  student_uid?: string
  grade?: string | number
  class_text?: string
}

export interface FeedTeamRecord {
  record_id: string
  team_id: string
  member_id: string
  event: string
  /** In the event's storage unit: times are milliseconds. */
  raw_value: number | null
  unit?: string
  date: string
  is_pb?: boolean
  comp_id?: string | null
  source?: string
}

export interface FeedTeamAttendance extends FeedVersion {
  attend_id?: string
  team_id: string
  member_id: string
  date?: string
  /** `on_time`, `late`, `leave` or `absent`; anything else is not counted. */
  status: string
  reason?: string
}

export interface FeedTeamRecordPayload {
  qid: string
  teamId: string
  teamName: string
  event: string
  date: string
  sid: string
  rows: { member_id: string; name?: string; rawInput?: string | number }[]
}

export interface FeedAbsentee {
  member_id: string
  name?: string
  student_uid?: string
  reason?: string
  return_date?: string
}

export interface FeedTeamAttendPayload extends FeedVersion {
  qid: string
  teamId: string
  teamName: string
  date: string
  mode: 'all-present' | 'exceptions'
  absent: FeedAbsentee[]
  late: FeedAbsentee[]
  leave: FeedAbsentee[]
}
