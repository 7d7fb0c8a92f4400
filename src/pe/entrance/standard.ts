import type { Fields } from '../../kit/plain-data.ts'

/** What stands beside every score that comes from a row marked `estimated`. */
export const ESTIMATED_NOTICE = '本项目的分档是估算值，不是官方评分表；原始成绩照常保存。'

/** A result that reaches `raw`, in the project's unit, earns `score`. */
export type Rung = readonly [raw: number, score: number]

export type Direction = 'lower_is_better' | 'higher_is_better'

/** One tested project of a standard. */
export interface EntranceProject {
  /** Unique within its standard; records keep results and scores under it. */
  project_id: string
  name: string
  /** "男", "女" or "不限"; without one the project is for everybody. */
  gender?: string
  group_id: string
  /** "秒", "米", "厘米", "次", "个" or "分". Times are seconds, also those of several minutes. */
  unit: string
  direction: Direction
  /** The axis of the ability chart that the project feeds; empty for none. */
  capability: string
  /** 0 for a deduction item, which can only take points off the total. */
  max_score: number
  /** In no particular order; empty for a project that is scored by hand. */
  thresholds: readonly Rung[]
  /** The score of a result that reaches no rung; 0 when absent. */
  floor_score?: number
  /** The teacher enters the score itself. */
  manual_only?: boolean
  /** Scores between two rungs lie on the line that joins them. */
  interpolate?: boolean
  /** False when the project stands in the table but is not examined for this cohort. */
  active?: boolean
  /** The inner rungs are stand-ins, not the official table: show `ESTIMATED_NOTICE` with the score. */
  estimated?: boolean
  note?: string
  /** Where the values stand in the source document. */
  evidence_ref?: string
  /** What an imported row was read from. */
  source?: string
}

export type VerificationStatus =
  | 'verified'
  | 'teacher_verified'
  | 'single_source'
  | 'pending_verification'
  | 'pending_release'
  | 'not_obtained'
  | 'conflict'

export interface SourceDocument {
  title: string
  url: string
  publisher: string
}

/** Which groups make the total. The order of the members is part of a standard's fingerprint. */
export interface SelectionRules {
  required_groups: readonly string[]
  optional_groups: readonly string[]
  optional_group_count: number
  /** How often a group that is listed several times may be chosen. */
  max_per_group?: Readonly<Record<string, number>>
  /** How many of a group's best projects are summed; 1 when absent. */
  group_pick?: Readonly<Record<string, number>>
  group_weight?: Readonly<Record<string, number>>
}

/** Extra points for a result at or below a tier's `max_raw`; the largest earned bonus counts. */
export interface BonusRule {
  project_id: string
  tiers: readonly { max_raw: number; bonus: number }[]
}

export type RoundingMode = 'half_up' | 'floor' | 'ceil' | 'half_step'

export interface Rounding {
  mode: RoundingMode
  /** 0 when absent; "half_step" has no use for it. */
  decimals?: number
}

/** An official grade line. Only `min` decides; `max` is there to be shown. */
export interface GradeLine {
  label: string
  min: number
  max?: number
}

/** A share of the total, filled by one of its projects. */
export interface EntranceScoringSlot {
  id: string
  project_ids: readonly string[]
  /** What the slot adds when its project reaches the full score. */
  contribution_max: number
  evidence_ref: string
}

export type EntranceRuleRounding = { stage: 'none' } | (Rounding & { stage: 'total' | 'component' })

/** Something that the source states and that cannot be applied: a text, or a record with a `kind`. */
export type OpenPoint = string | Fields

/** How an imported standard forms its formal total. */
export interface EntranceCalculationRules {
  version: 1
  type: 'sum_components'
  components: readonly EntranceScoringSlot[]
  rounding: EntranceRuleRounding
  evidence_refs: readonly string[]
  unresolved?: readonly OpenPoint[]
}

/** The rules of one region for one cohort. Never changed once built: whoever wants another makes a copy. */
export interface EntranceStandard {
  standard_id: string
  region_code: string
  region_name: string
  /** The year in which the students sit the exam. */
  cohort_year: number
  title: string
  /** One sentence on how the total is made up. */
  scheme: string
  verification_status: VerificationStatus
  structure_verification_status?: string
  /** "official_score" has no projects: only a total can be entered. */
  calculation_mode: 'raw_and_official_score' | 'official_score'
  /** Null while the exam's total is not settled. */
  max_score: number | null
  projects: readonly EntranceProject[]
  sources: readonly SourceDocument[]
  /** Without them the total is the sum of all projects that apply to the student. */
  selection_rules?: SelectionRules
  bonus_rules?: readonly BonusRule[]
  total_rounding?: Rounding
  total_floor?: number
  /** The total never exceeds `max_score`. */
  total_cap?: boolean
  /** Highest first. */
  grade_bands?: readonly GradeLine[]
  lottery?: { pool: readonly string[]; drawn_2026: readonly string[]; drawn_at: string }
  calculation_rules?: EntranceCalculationRules
  /** The formal total is not settled yet, so totals stay pending. */
  calculation_pending?: boolean
  /** While there are any, no formal total is computed. */
  unresolved?: readonly OpenPoint[]
  /** Where the values of an AI draft stand in its source. */
  evidence?: unknown
  ai_import?: boolean
  /** The computer's own standard for this region and cohort, laid over the catalogue's. */
  is_custom?: boolean
  /** The earlier cohort whose table this one borrows. */
  reference_from?: number
  /** When this copy was bound to stored results. */
  snapshot_at?: string
}

/** Whether a student of this sex takes the project. */
export function appliesTo(project: Pick<EntranceProject, 'gender'>, gender: unknown): boolean {
  return !project.gender || project.gender === '不限' || project.gender === gender
}

/** Whether the total is a matter of formal rules, settled or not, instead of the selection rules. */
export function hasFormalRules(standard: Partial<EntranceStandard>): boolean {
  const { calculation_rules, calculation_pending, unresolved } = standard
  return Boolean(calculation_rules || calculation_pending || (Array.isArray(unresolved) && unresolved.length))
}
