import type { ItemKey, Scheme, Sex } from './items.ts'

/** One item of a student's record. An item that was not measured is absent or has no `raw`. */
export interface FitnessItemValue {
  /** In the item's storage unit; for `rope_skip_bonus` the skips above the full-mark line. */
  raw?: number | null
  /** `bmi` only: rounded to one decimal, as shown and exported. */
  value?: number | null
  score?: number | null
  grade?: string | null
  /** `phys`: held as impossible and not scored. `cleared`: released by the teacher, never held again. */
  anomaly?: 'phys' | 'cleared'
}

export interface FitnessTotal {
  score?: number | null
  grade?: string | null
}

/** One student's row of a fitness batch. The scoring functions complete it in place. */
export interface FitnessRecord {
  /** Only the numbers 1 and 2 are a known sex. */
  gender?: number | string | null
  grade?: number | null
  items?: Partial<Record<ItemKey, FitnessItemValue>>
  total?: Partial<Record<Scheme, FitnessTotal>>
  flags?: string[]
  match?: { name?: string | null } | null
  class_text?: string | null
  /** Where each value comes from. */
  _scoreMeta?: unknown
}

/** The key of a stored record. The store makes texts; bindings also name records by number. */
export type RecordKey = string | number

/** A record as a file gives it and the store keeps it. */
export interface FitnessDetailRecord extends FitnessRecord {
  pk?: RecordKey
  batch_id?: string
  archive_id?: string
  student_uid?: string | null
  match?: { name?: string | null; class_text?: string } | null
  /** 0 where the file gave a bare grade code. */
  class_no?: number | null
  classId?: string
  /** Days since 1899-12-30, as spreadsheets count them. */
  birth_serial?: number | null
  ethnic?: number | string | null
  address?: string
  /** A voided record stays stored and is left out of every ordinary read. */
  _voidedAt?: string
}

/** The sex that a code names; the texts "1" and "2" name none. */
export function sexOf(gender: number | string | null | undefined): Sex | null {
  return gender === 1 || gender === 2 ? gender : null
}

/** Adds a flag to the record once. */
export function flag(record: FitnessRecord, name: string): void {
  record.flags ??= []
  if (!record.flags.includes(name)) record.flags.push(name)
}

/** How lists of findings name the student of a record. */
export function personOf(record: FitnessRecord): { name: string; cls: string } {
  return { name: record.match?.name ?? '', cls: record.class_text ?? '' }
}
