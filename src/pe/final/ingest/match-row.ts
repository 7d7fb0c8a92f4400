import { trimmed } from '../../../kit/plain-data.ts'
import { normClass } from '../../class-key.ts'

/** A student of a batch or the roster, or a phone's row. Batches from old spreadsheets have no uids. */
export interface Person {
  student_uid?: unknown
  name?: unknown
  className?: unknown
  class_name?: unknown
}

export type IngestMatch<Student> =
  /** Null: nobody of the batch is this person, so the caller adds a row. */
  | { hit: Student | null }
  | { ambiguous: Student[] }
  /** Namesakes in the class who carry other uids. */
  | { mismatch: Student[] }
  /** The roster knows the row's uid under another name or class. */
  | { identityMismatch: true }

/**
 * Which student of a batch a phone's score row belongs to. A uid is the identity: a row that has one never
 * goes to a namesake with another. `rosterRef` is the roster's only row of that uid.
 */
export function matchIngestRow<Student extends Person>(
  students: readonly Student[] | null | undefined,
  row: Person | null | undefined,
  payloadClassName: unknown,
  rosterRef?: Person | null,
): IngestMatch<Student> {
  const batch: readonly Student[] = Array.isArray(students) ? students.filter(Boolean) : []
  const uid = uidOf(row)
  const name = trimmed(row?.name)
  const classKey = normClass(payloadClassName)
  const namesakes = batch.filter(
    (student) => trimmed(student.name) === name && normClass(student.className) === classKey,
  )
  const numbered = namesakes.filter(uidOf)
  if (!uid) return theOnly(numbered.length === 1 ? numbered : namesakes)

  const holders = batch.filter((student) => uidOf(student) === uid)
  if (holders.length > 0) return theOnly(holders)
  const listed = rosterRef && uidOf(rosterRef) === uid ? rosterRef : null
  if (listed && !agrees(listed, row ?? {}, classKey)) return { identityMismatch: true }
  if (numbered.length === 0) return theOnly(namesakes)
  // Only the roster can vouch for a second student of one name, and only if no namesake could be that student.
  return listed && numbered.length === namesakes.length ? { hit: null } : { mismatch: numbered }
}

/** The empty text for somebody without a uid. */
export function uidOf(person: Person | null | undefined): string {
  return String(person?.student_uid ?? '')
}

function theOnly<Student>(students: Student[]): IngestMatch<Student> {
  return students.length > 1 ? { ambiguous: students } : { hit: students[0] ?? null }
}

function agrees(listed: Person, row: Person, classKey: string): boolean {
  return (
    trimmed(listed.name) === trimmed(row.name) &&
    classKey !== '' &&
    normClass(listed.className || listed.class_name) === classKey &&
    (!row.className || normClass(row.className) === classKey)
  )
}
