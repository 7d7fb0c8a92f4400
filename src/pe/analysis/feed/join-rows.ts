import { entryOf, isMap, isSet, listOf, setEntry, textOf } from '../../../kit/plain-data.ts'
import { timeOf } from '../times.ts'
import type {
  FeedEntranceRecord,
  FeedFinalStudent,
  FeedFitnessRecord,
  FeedStudent,
  FeedVersion,
} from './feed.ts'

const DESCRIPTIONS = ['name', 'class_text', 'class_no', 'gender', 'grade'] as const

/** A row's student id when it has one that is more than white space. */
export function stableId(uid: unknown): string {
  return typeof uid === 'string' && uid.trim() !== '' ? uid : ''
}

/** The row of the same student. Without an id only the very same source row counts, never a name. */
export function sameStudentIn<T extends FeedStudent>(
  rows: readonly T[],
  student: FeedStudent,
): T | undefined {
  const uid = stableId(student.student_uid)
  if (uid) return rows.find((row) => row.student_uid === uid)
  const key = student.source_record_key
  return key ? rows.find((row) => row.source_record_key === key && !stableId(row.student_uid)) : undefined
}

/** Takes over another source's class; once two sources have disagreed, the student has none for good. */
export function joinClass(
  student: FeedStudent,
  other: { classId?: unknown; class_conflict?: unknown },
): void {
  const [own, given] = [textOf(student.classId), textOf(other.classId)]
  if (other.class_conflict || (own && given && own !== given)) {
    student.classId = ''
    student.class_conflict = true
  } else if (given && !student.class_conflict) student.classId = given
}

/** Writes a later row of the same student into a record: items add up, and the later result wins. */
export function joinFitnessRecord(record: FeedFitnessRecord, later: Partial<FeedFitnessRecord>): void {
  record.items ??= {}
  const items: Record<string, unknown> = record.items
  for (const [key, value] of Object.entries(later.items ?? {})) {
    if (!isSet(value)) continue
    const earlier = entryOf(items, key)
    if (isSet(earlier) && resultOf(earlier) !== resultOf(value)) dropDerived(record, key, later)
    setEntry(items, key, value)
  }
  for (const field of DESCRIPTIONS) {
    if (!isSet(record[field]) && isSet(later[field])) Object.assign(record, { [field]: later[field] })
  }
  joinClass(record, later)
  if (Array.isArray(later.flags)) record.flags = [...new Set([...listOf(record.flags), ...later.flags])]
}

const resultOf = (item: unknown) => (isMap(item) ? (item['raw'] ?? item['value'] ?? item['score']) : item)

/** What was worked out from a replaced result must not stand beside the new one; scoring derives it again. */
function dropDerived(record: FeedFitnessRecord, replaced: string, later: Partial<FeedFitnessRecord>): void {
  delete record.total
  if ((replaced === 'height_cm' || replaced === 'weight_kg') && !later.items?.bmi) delete record.items.bmi
  if (replaced === 'rope_skip_1min' && !later.items?.rope_skip_bonus) delete record.items.rope_skip_bonus
}

/** The same for a term-end student: a changed raw result brings its own score, or has none. */
export function joinFinalStudent(student: FeedFinalStudent, later: FeedFinalStudent): void {
  joinClass(student, later)
  student.raws ??= {}
  student.scores ??= {}
  for (const [item, raw] of Object.entries(later.raws ?? {})) {
    if (textOf(entryOf(student.raws, item)) === textOf(raw)) continue
    setEntry(student.raws, item, raw)
    const score = entryOf(later.scores, item)
    if (isSet(score)) setEntry(student.scores, item, score)
    else delete student.scores[item]
  }
}

/** The records with one more. Only the newest version of a record stays; those without an order all do, marked. */
export function withVersion(records: FeedEntranceRecord[], added: FeedEntranceRecord): FeedEntranceRecord[] {
  const versions = added.record_id ? records.filter((record) => record.record_id === added.record_id) : []
  if (versions.some((version) => JSON.stringify(version) === JSON.stringify(added))) return records
  if (versions.every((version) => leadOver(added, version) > 0)) {
    return [...records.filter((record) => !versions.includes(record)), added]
  }
  if (versions.every((version) => leadOver(added, version) < 0)) return records
  for (const version of [...versions, added]) version.record_conflict = true
  return [...records, added]
}

/** Above 0 for the newer version, below for the older, 0 where that cannot be told. */
function leadOver(one: FeedVersion, other: FeedVersion): number {
  if (Number.isSafeInteger(one.revision) && Number.isSafeInteger(other.revision)) {
    return Number(one.revision) - Number(other.revision)
  }
  const time = timeOf(one.updated_at || one.source_recorded_at)
  const otherTime = timeOf(other.updated_at || other.source_recorded_at)
  return time === null || otherTime === null ? 0 : time - otherTime
}

/** Notes that an outbox item went into a batch. */
export function noteSources(batch: { source_qids?: string[] }, qids: readonly string[] | undefined): void {
  batch.source_qids = [...new Set([...listOf(batch.source_qids), ...listOf(qids)])]
}
