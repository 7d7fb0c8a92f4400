/*
 * Compares term-end batches with the roster and reports three kinds of disagreement, without
 * changing either input. Both inputs arrive untyped and are first turned into lists of records,
 * which three independent passes then read. Students are compared by the uid text from `uidOf`,
 * where the empty text means no uid. Classes are compared by their normalized key but reported as
 * they were written.
 */
import { type Fields, fieldsOf, listOf, trimmed } from '../../../kit/plain-data.ts'
import { normClass } from '../../class-key.ts'
import { uidOf } from './match-row.ts'

interface Named {
  name: string
  className: string
}

export interface RosterDivergenceReport {
  /** Batch students whose uid the roster lacks. */
  missingInRoster: (Named & { batchId: string; batchName: string; uid: string })[]
  /** Roster rows that only term-end batches fed, all of which are gone. */
  orphanRoster: (Named & { uid: string; batchIds: string[] })[]
  /** One class and name under several uids, for the teacher to merge by hand. */
  uidClashes: (Named & { uids: string[] })[]
}

/** Where the term-end batches and the roster disagree. What to do about it is the teacher's decision. */
export function rosterDivergence(batches: unknown, roster: unknown): RosterDivergenceReport {
  const exams = listOf(batches).map(fieldsOf)
  const rows = listOf(roster).map(fieldsOf)
  return {
    missingInRoster: missingIn(rows, exams),
    orphanRoster: orphansIn(rows, new Set(exams.map((exam) => trimmed(exam['id'])))),
    uidClashes: clashesIn(rows),
  }
}

function missingIn(rows: readonly Fields[], exams: readonly Fields[]) {
  // Roster rows without a uid put an empty text in this set. That does no harm, because batch
  // students without a uid are skipped before the lookup.
  const listed = new Set(rows.map(uidOf))
  return exams.flatMap(({ id, name, students }) =>
    listOf(students)
      .map(fieldsOf)
      .filter((student) => uidOf(student) && !listed.has(uidOf(student)))
      .map((student) => ({
        batchId: trimmed(id),
        batchName: trimmed(name),
        uid: uidOf(student),
        name: trimmed(student['name']),
        className: trimmed(student['className']),
      })),
  )
}

function orphansIn(rows: readonly Fields[], liveIds: ReadonlySet<string>) {
  return rows.flatMap((row) => {
    // A row is an orphan only if it names at least one batch, every source is a term-end score,
    // none of its batches is live and nobody edited it. One source of another kind, or one live
    // batch, is enough to keep it out.
    const sources = listOf(row['sourceRefs']).filter(Boolean).map(fieldsOf)
    const batchIds = sources.map(({ b }) => trimmed(b)).filter(Boolean)
    const orphaned =
      batchIds.length > 0 &&
      sources.every(({ s }) => s === 'final-score') &&
      !batchIds.some((id) => liveIds.has(id)) &&
      !row['edited']
    return orphaned ? [{ uid: uidOf(row), ...named(row), batchIds }] : []
  })
}

function clashesIn(rows: readonly Fields[]) {
  const groups = new Map<string, Named & { uids: string[] }>()
  for (const row of rows) {
    const uid = uidOf(row)
    const { name, className } = named(row)
    const classKey = normClass(className)
    // Without a class, two rows of one name could be different people, so they are not grouped.
    if (!uid || !classKey) continue
    const key = `${classKey}|${name}`
    // The first row of a group decides how its class is spelt in the report: 五(1)班 and then 501班
    // give one group under 五(1)班.
    const group = groups.get(key) ?? { name, className, uids: [] }
    if (!group.uids.includes(uid)) group.uids.push(uid)
    groups.set(key, group)
  }
  return [...groups.values()].filter(({ uids }) => uids.length > 1)
}

function named(row: Fields): Named {
  // Roster rows may carry the class under either field; `class_name` wins unless it is empty.
  return { name: trimmed(row['name']), className: trimmed(row['class_name'] || row['className']) }
}
