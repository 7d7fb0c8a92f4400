import { deepFreeze, isMap, setEntry } from '../../../kit/plain-data.ts'

/** The only fields that may leave the computer. */
export const FIELDS = deepFreeze({
  fitnessBatch: ['batch_id', 'school_year', 'term', 'round'],
  fitnessRecord: [
    'student_uid',
    'name',
    'classId',
    'class_text',
    'class_no',
    'gender',
    'grade',
    'items',
    'total',
    'flags',
  ],
  finalItem: ['name', 'criterion', 'unit', 'maxScore', 'weight', 'table'],
  finalStudent: ['student_uid', 'name', 'classId', 'className', 'gender', 'raws', 'scores'],
  finalBands: ['excellent', 'good', 'pass'],
  entranceRecord: [
    'record_id',
    'student_uid',
    'name',
    'classId',
    'className',
    'gender',
    'grade',
    'project_id',
    'project_name',
    'raw',
    'scores',
    'score',
    'official_score',
    'max_score',
    'region_code',
    'region_name',
    'cohort_year',
    'standard_id',
    'verification_status',
    'standard_fingerprint',
    'standard_snapshot_key',
    'total',
    'referenceTotal',
    'total_source',
    'project_missing',
    'std_projected',
    'schoolYear',
    'test_date',
    'batch',
    'source',
  ],
  entranceSettings: ['province', 'region', 'cohort'],
  team: ['team_id', 'name'],
  teamMember: ['member_id', 'team_id', 'name', 'status', 'student_uid', 'grade', 'class_text'],
  teamRecord: ['record_id', 'team_id', 'member_id', 'event', 'raw_value', 'unit', 'date', 'is_pb', 'comp_id'],
  teamAttendance: ['attend_id', 'team_id', 'member_id', 'date', 'status'],
})

export const LIMITS = Object.freeze({
  fitnessRecords: 20_000,
  finalStudentsPerBatch: 3000,
  entranceRecords: 10_000,
  teamRows: 30_000,
})

type Metric = string | number | null

export type Picked = Record<string, unknown>

/** Hears that a value broke the contract and was dropped. */
export type Invalid = () => void

export const isMetric = (value: unknown): value is Metric =>
  value === null || typeof value === 'string' || Number.isFinite(value)

export const isScalar = (value: unknown): value is Metric | boolean =>
  typeof value === 'boolean' || isMetric(value)

/** The text of an id or a name; empty for null, false, 0 and all that is not scalar. */
export const filledText = (value: unknown): string => (isScalar(value) ? String(value || '') : '')

export const without = (fields: readonly string[], ...others: string[]): string[] =>
  fields.filter((field) => !others.includes(field))

/** The listed fields that the row has. What is not listed is dropped without a word. */
export function scalarPick(
  row: unknown,
  fields: readonly string[],
  invalid: Invalid,
  fits: (value: unknown) => boolean = isScalar,
): Picked {
  const picked: Picked = {}
  if (!isMap(row)) {
    invalid()
    return picked
  }
  for (const field of fields) {
    const value = row[field]
    if (fits(value)) picked[field] = value
    else if (value !== undefined) invalid()
  }
  return picked
}

/** Values under allowed names. Any other name might be anything, so it counts as a break. */
export function scalarMap(map: unknown, allowed: ReadonlySet<unknown>, invalid: Invalid): Picked {
  const picked: Picked = {}
  for (const [name, value] of Object.entries(mapIn(map, invalid))) {
    if (allowed.has(name) && isMetric(value)) setEntry<unknown>(picked, name, value)
    else invalid()
  }
  return picked
}

/** A record that may be missing, but nothing else. */
export function mapIn(value: unknown, invalid: Invalid): Readonly<Picked> {
  if (isMap(value)) return value
  if (value !== undefined) invalid()
  return {}
}

/** A list that may be missing, but nothing else. */
export function listIn(value: unknown, invalid: Invalid): readonly unknown[] {
  if (Array.isArray(value)) return value
  if (value !== undefined) invalid()
  return []
}
