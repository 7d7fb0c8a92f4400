import { listOf } from '../../../kit/plain-data.ts'
import { type EntranceProject, type EntranceStandard, hasFormalRules } from '../standard.ts'
import { plainNumber } from './numbers.ts'
import { rungsOf } from './project-score.ts'

type AnyStandard = Partial<EntranceStandard> | null | undefined

/** Set only inside `fingerprintingOnce`: between two calls a standard may have been edited. */
let taken: Map<AnyStandard, string> | undefined

/** A short text that changes with a standard's projects, ladders and rules, and is the same on every device. */
export function standardFingerprint(standard?: AnyStandard): string {
  const fingerprint = taken?.get(standard) ?? takeFingerprint(standard ?? {})
  taken?.set(standard, fingerprint)
  return fingerprint
}

/** Runs work that asks for the same few fingerprints again and again, also through a caller's function. */
export function fingerprintingOnce<T>(work: () => T): T {
  const outer = taken
  taken ??= new Map()
  try {
    return work()
  } finally {
    taken = outer
  }
}

/** The fingerprint together with how far the standard can be trusted; snapshots are stored under it. */
export function standardSnapshotKey(standard?: AnyStandard): string {
  const word = standard?.is_custom === true ? 'custom' : standard?.verification_status || 'unknown'
  const borrowed = standard?.reference_from ?? ''
  return `${standardFingerprint(standard)}|identity|${encodeURIComponent(word)}|${encodeURIComponent(borrowed)}`
}

/** Whether the standard only borrows an earlier cohort's table, so that its totals are not formal ones. */
export function isReferenceStandard(standard?: AnyStandard): boolean {
  return (
    standard?.verification_status === 'pending_release' &&
    standard.reference_from != null &&
    standard.is_custom !== true
  )
}

/** Stored records carry these texts: neither the members below nor their order may ever change. */
function takeFingerprint(standard: Partial<EntranceStandard>): string {
  const formal = hasFormalRules(standard)
  const text = JSON.stringify({
    standard_id: standard.standard_id || '',
    max_score: numberOrNull(standard.max_score),
    selection_rules: standard.selection_rules || null,
    projects: listOf(standard.projects).map((project) => scoringFields(project, formal)),
    ...(formal && {
      calculation_rules: standard.calculation_rules || null,
      calculation_pending: Boolean(standard.calculation_pending),
      unresolved: standard.unresolved || [],
      evidence: standard.evidence ?? null,
    }),
  })
  return `${formal ? 'fp3' : 'fp2'}:${hashOf(text).toString(36)}:${text.length.toString(36)}`
}

function scoringFields(project: EntranceProject, formal: boolean): object {
  return {
    project_id: project.project_id || '',
    name: project.name || '',
    gender: project.gender || '',
    group_id: project.group_id || '',
    unit: project.unit || '',
    direction: project.direction || '',
    max_score: numberOrNull(project.max_score),
    manual_only: Boolean(project.manual_only),
    active: project.active !== false,
    floor_score: numberOrNull(project.floor_score),
    capability: project.capability || '',
    thresholds: rungsOf(project),
    ...(formal && { source: project.source || project.evidence_ref || '' }),
  }
}

function numberOrNull(value: unknown): number | null {
  return value == null ? null : plainNumber(value)
}

/** djb2 in its XOR form, from the last code unit to the first. */
function hashOf(text: string): number {
  let hash = 5381
  for (let at = text.length - 1; at >= 0; at--) hash = Math.imul(hash, 33) ^ text.charCodeAt(at)
  return hash >>> 0
}
