/*
 * Turns the stored entrance-exam records into the feed's entrance section: deleted rows go, the
 * limit cuts the rest, and each survivor is reduced to whitelisted fields. The projects that a row
 * may name come from the current standard, the standard it was bound to and its own project id,
 * and they must be known before its raw values and scores can be filtered. A row with a bound
 * standard then takes over the result of its projection. All rows report to one audit, so its
 * marks are read only after the last row is built.
 */
import {
  entryOf,
  type Fields,
  fieldsOf,
  isBlank,
  isMap,
  listOf,
  setEntry,
  textOf,
} from '../../../kit/plain-data.ts'
import type { EntranceProjection } from '../../entrance/batch/projection.ts'
import type { PE_ENTRANCE_CORE } from '../../entrance/entrance-core.ts'
import type { EntranceRecord } from '../../entrance/record.ts'
import type { Snapshots } from '../../entrance/scoring/snapshots.ts'
import { type Audit, createAudit, type Warn } from './completeness.ts'
import { type MirrorPayload, recordSlot } from './mirror.ts'
import { FIELDS, isMetric, LIMITS, listIn, type Picked, scalarMap, scalarPick, without } from './whitelist.ts'

type Used = 'resolveStandardSnapshot' | 'projectRecord' | 'machineScoreKeys' | 'isReferenceStandard'

/** Without them, records pass as they were stored, but for values under projects that nobody knows. */
export interface EntranceEngines {
  standards?: { getStandard(region: string, cohort: string): unknown } | undefined
  entranceCore?: Partial<Pick<typeof PE_ENTRANCE_CORE, Used>> | undefined
}

/**
 * These three can hold maps or lists, so the scalar pick passes over them and entranceRecord
 * checks each in its own way.
 */
const SCALAR_FIELDS = without(FIELDS.entranceRecord, 'raw', 'scores', 'project_missing')

/**
 * The phone keeps no old standards. So each record is scored once more by the snapshot that it was bound to, and
 * travels with that result; the snapshot stays here.
 */
export function buildEntrance(mirror: MirrorPayload, warn: Warn, engines: EntranceEngines) {
  const audit = createAudit(warn, '中考记录')
  const store = recordSlot(mirror, 'mingtai.pe-entrance-exam.v1')
  if (store.invalid) audit.damaged('中考成绩存储损坏，无法确认完整历史')
  const settings = scalarPick(store.value['settings'] || {}, FIELDS.entranceSettings, audit.invalid)
  // Deleted rows leave before the limit is applied, so they take no room from standing ones.
  const standing = listIn(store.value['records'], audit.invalid).filter(
    (stored) => typeof stored === 'object' && stored !== null && !fieldsOf(stored)['deleted'],
  )
  const snapshots = fieldsOf(store.value['std_snapshots']) as Snapshots
  const records = audit
    .within(LIMITS.entranceRecords, standing)
    .map((stored) => entranceRecord(stored, snapshots, engines, audit))
  audit.warnIfTruncated(`中考记录超过 ${LIMITS.entranceRecords} 行`)
  // The spread copies the marks as they are now, so it has to follow the mapping of the records
  // and the pick of the settings.
  return { settings, records, ...audit.marks }
}

function entranceRecord(
  given: unknown,
  snapshots: Snapshots,
  engines: EntranceEngines,
  { invalid }: Audit,
): Picked {
  const row = scalarPick(given, SCALAR_FIELDS, invalid)
  const stored = fieldsOf(given)
  const record = stored as EntranceRecord
  const core = engines.entranceCore
  // Without the entrance core nothing can be bound, and a record that carries a snapshot key then
  // takes the same way out as one whose snapshot is lost.
  const bound = core?.resolveStandardSnapshot?.(record, snapshots)
  const { projects, groups } = namesIn([currentStandard(row, engines), bound], row['project_id'])

  for (const field of ['raw', 'scores']) {
    if (stored[field] !== undefined) row[field] = projectValues(stored[field], projects, invalid)
  }

  const missing = stored['project_missing']
  // A numbered optional group such as "optional_groups:2" passes by its form alone; any other
  // entry must be a known project or required group.
  const isKnown = (id: unknown) =>
    typeof id === 'string' && (/^optional_groups:\d+$/.test(id) || projects.has(id) || groups.has(id))
  // The list passes whole or not at all: one unknown entry drops it and is reported, while an
  // empty list passes.
  if (Array.isArray(missing) && missing.every(isKnown)) row['project_missing'] = missing
  else if (missing !== undefined) invalid()

  // The record names a snapshot that did not resolve, so its stored total cannot be confirmed. The
  // spread comes first so that the official score, or null, replaces that total.
  if (!bound && Object.hasOwn(stored, 'standard_snapshot_key')) {
    invalid('中考标准身份快照缺失或不符，原始成绩保留，正式总评待核对')
    return { ...row, total: officialScore(stored), std_projected: false }
  }

  const projection = bound && projects.size > 0 && core?.projectRecord?.(bound, record)
  if (!projection) return row
  const typed = typedScores(fieldsOf(row['scores']), core?.machineScoreKeys?.(record))
  return withProjection({ ...row, scores: typed }, projection, projects, core?.isReferenceStandard?.(bound))
}

function currentStandard({ region_code, cohort_year }: Fields, { standards }: EntranceEngines): unknown {
  // A lookup that throws only means fewer known projects; it must not stop the whole feed.
  try {
    return standards?.getStandard(textOf(region_code), textOf(cohort_year))
  } catch {
    return undefined
  }
}

/** The project ids and required groups that a record may name. */
function namesIn(standards: readonly unknown[], ownProject: unknown) {
  const known = standards.map(fieldsOf)
  const texts = (values: unknown[]) => new Set(values.filter((value) => value && typeof value === 'string'))
  const ids = known.flatMap(({ projects }) =>
    listOf(projects).map((project) => fieldsOf(project)['project_id']),
  )
  return {
    projects: texts([...ids, ownProject]),
    groups: texts(
      known.flatMap(({ selection_rules }) => listOf(fieldsOf(selection_rules)['required_groups'])),
    ),
  }
}

/**
 * A single plain value passes as it is. A map needs known projects to check its keys against; with
 * none, it is emptied under a warning of its own instead of letting unchecked keys through.
 */
function projectValues(stored: unknown, projects: ReadonlySet<unknown>, invalid: Audit['invalid']): unknown {
  if (isMetric(stored)) return stored
  if (!isMap(stored) || projects.size > 0) return scalarMap(stored, projects, invalid)
  invalid('中考标准项目身份无法确认，记录总分已保留，原始项目值留在电脑待核对')
  return {}
}

/**
 * A stored "36" becomes 36. Blank text is ruled out before the conversion, because Number('')
 * would give 0, a score nobody awarded.
 */
function officialScore({ official_score: score }: Fields): number | null {
  return isMetric(score) && !isBlank(score) && Number.isFinite(Number(score)) ? Number(score) : null
}

/** Computed scores go, so that a corrected raw result is scored afresh. */
function typedScores(scores: Fields, machine: Record<string, true> | 'all' | null | undefined): Picked {
  if (machine === 'all') return {}
  return Object.fromEntries(Object.entries(scores).filter(([id]) => !entryOf(machine, id)))
}

function withProjection(
  row: Picked & { scores: Picked },
  projection: EntranceProjection,
  projects: ReadonlySet<unknown>,
  byReference = false,
): Picked {
  // Only gaps are filled: a typed score stays, even a 0, since the test is for null or undefined.
  // The caller hands over a fresh row and fresh scores, so writing to them leaves the mirror
  // untouched.
  for (const [id, score] of Object.entries(projection.scores)) {
    if (projects.has(id) && entryOf(row.scores, id) == null) setEntry<unknown>(row.scores, id, score)
  }
  for (const field of ['total', 'max_score'] as const) {
    if (projection[field] !== null) row[field] ??= projection[field]
  }
  const { total, referenceTotal, total_source = null, project_missing } = projection
  // For a reference standard the projected total wins even over a stored one: with 38 stored and
  // 35 projected, the row ends with 35, but keeps 38 under other standards. The projected
  // project_missing replaces the stored list either way.
  return {
    ...row,
    project_missing,
    std_projected: true,
    ...(byReference && { total, referenceTotal, total_source }),
  }
}
