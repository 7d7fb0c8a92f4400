/*
 * Names the scores and students that a record touches, so that records touching the same ones can
 * be recognised. A name is the JSON text of its parts, which keeps their borders apart: ["a","bc"]
 * and ["ab","c"] stay different. One part that can't be read makes the whole answer undefined, as
 * a partial list would hide a possible clash. An empty list means something else: a type with no
 * scores named here.
 */
import { asText, type Fields, isSet, listOf, rowsOf } from '../../../../../kit/plain-data.ts'
import type { QueueItem } from '../../records.ts'

/**
 * The scores that a record writes on the computer, each named by a text. Nothing: they can't be told, and
 * the record must be held against every other one of its type.
 */
export function scoreTargets({
  qid,
  type,
  data,
}: Pick<QueueItem, 'qid' | 'type' | 'data'>): string[] | undefined {
  switch (type) {
    case 'final':
      return perRow(data['rows'], (row) => [
        trimmedKey([data['batchId'], data['itemName'], row['student_uid']]),
      ])
    case 'fitness':
      return perRow(data['records'], ({ items, student_uid }) => {
        // With batch b1, student s1 and items run and jump, the names are ["b1","s1","run"] and
        // ["b1","s1","jump"]. A row without projects makes the whole record untellable.
        const projects = typeof items === 'object' && items && !Array.isArray(items) ? Object.keys(items) : []
        return projects.length > 0
          ? projects.map((project) => trimmedKey([data['batch_id'], student_uid, project]))
          : [undefined]
      })
    case 'entrance':
      // A numeric year becomes a text because key accepts nothing else; 2024 and "2024" thus give
      // the same name.
      return complete([
        trimmedKey([
          data['classId'] || data['class_id'],
          data['student_uid'],
          data['region_code'],
          Number.isFinite(data['cohort_year']) ? String(data['cohort_year']) : data['cohort_year'],
          data['standard_fingerprint'],
          data['standard_snapshot_key'],
          data['project_id'],
        ]),
      ])
    case 'classscore':
      return classscoreTargets(qid, data)
    default:
      return []
  }
}

/** The students whose scores a record writes or strikes. Nothing: a row names none, and may be anybody's. */
export function scoreStudents({ type, data }: Pick<QueueItem, 'type' | 'data'>): Set<string> | undefined {
  const { rows, records, scores, void_marks, void_score, correction, cancel_correction } = data
  const lists = [rows, records, scores, void_marks].flatMap(listOf)
  // An entrance record is itself the row of its one student; other types may carry a student
  // inside a change.
  const single = type === 'entrance' ? [data] : [void_score, correction, cancel_correction].filter(isSet)
  const students = rowsOf([...lists, ...single]).map(({ student_uid }) => asText(student_uid).trim())
  // One row without a student voids the answer, as does a record without rows.
  return students.length > 0 && students.every(Boolean) ? new Set(students) : undefined
}

/** The correction or cancellation that a class-test record carries; nothing for a first submission. */
export function changeOf(data: Fields): Fields | undefined {
  const change = data['correction'] ?? data['cancel_correction']
  return typeof change === 'object' && change !== null ? (change as Fields) : undefined
}

function classscoreTargets(qid: string, data: Fields): string[] | undefined {
  // Tests for presence, not value: a correction of null still marks the record as a change, and
  // with nothing usable in it the answer is undefined.
  if ('correction' in data || 'cancel_correction' in data) {
    const change = changeOf(data)
    const both = Boolean(data['correction']) && Boolean(data['cancel_correction'])
    if (!change || both || 'scores' in data) return undefined
    // The same pair that a first submission uses below, number and student, so a correction of q1
    // for s1 meets the name of the score it corrects.
    return complete([key([change['target_qid'], change['student_uid']])])
  }
  // A record whose submission_id differs from its own number can't be named reliably. One without
  // a submission_id goes by qid.
  const submission = data['submission_id'] || qid
  if (submission !== qid) return undefined
  return perRow(data['scores'], (row) => [key([submission, row['student_uid']])])
}

function perRow(rows: unknown, keysOf: (row: Fields) => (string | undefined)[]): string[] | undefined {
  // An empty list is refused here, since complete would accept it and the record would seem to
  // write nothing.
  if (!Array.isArray(rows) || rows.length === 0) return undefined
  return complete(rows.flatMap((row: Fields | null) => (row ? keysOf(row) : [undefined])))
}

function complete(keys: (string | undefined)[]): string[] | undefined {
  return keys.every((one) => one !== undefined) ? (keys as string[]) : undefined
}

function trimmedKey(parts: readonly unknown[]): string | undefined {
  return key(parts.map((part) => (typeof part === 'string' ? part.trim() : part)))
}

function key(parts: readonly unknown[]): string | undefined {
  // Blank parts are refused but others are not trimmed here; trimmedKey does that first for types
  // whose ids may carry stray spaces.
  return parts.every((part) => typeof part === 'string' && part.trim()) ? JSON.stringify(parts) : undefined
}
