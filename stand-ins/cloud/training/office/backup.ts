/*
 * Writes a school's tables into one file and brings missing rows back from such a file. Both
 * directions walk TABLES, whose keys are the table names in the file. Both imports end in restore,
 * which passes the rows one by one to addIfMissing and counts the outcome. Rows that already exist
 * are never changed by an import.
 */
import * as v from 'valibot'
import { type Fields, fieldsOf, listOf } from '../../../../src/kit/plain-data.ts'
import { Refusal } from '../../../common/refusal.ts'
import { type AtSchool, administrator, teacher } from '../../accounts/guards.ts'
import { id } from '../../ground/fields.ts'
import { type Family, route, type World } from '../../ground/route.ts'
import type { SchoolRow } from '../../ground/school-rows.ts'
import type { Table } from '../../ground/store.ts'
import { matchEvents, matches, matchMembers, shots } from '../games/tables.ts'
import { tactics } from '../games/tactics.ts'
import { groups } from '../groups.ts'
import { plans } from '../plans.ts'
import { settings } from '../settings.ts'
import { customItems } from '../sports.ts'
import { athletes, marks, records, removals, teamMembers, teams } from '../tables.ts'
import { classes } from './classes.ts'

/**
 * Without sameBy, rows are matched by id alone.
 */
interface Kept {
  table: Table<SchoolRow>
  /** Rows that agree in these are the same row, whatever their ids. */
  sameBy?: string[]
  /** A table of the file that is kept inside this one's rows here, and comes back with them. */
  inner?: { name: string; of(row: Fields): Fields[] }
}

const TABLES: Record<string, Kept> = {
  school_classes: { table: classes, sameBy: ['name'] },
  test_items: { table: customItems },
  teams: { table: teams },
  athletes: { table: athletes },
  groups: { table: groups },
  training_plans: {
    table: plans,
    inner: {
      name: 'training_plan_sessions',
      // A plan 'p1' with two sessions gives two rows, each with planId 'p1' in front of the
      // session's own fields.
      of: (plan) => listOf(plan['sessions']).map((session) => ({ planId: plan['id'], ...fieldsOf(session) })),
    },
  },
  records: { table: records },
  attendance: { table: marks },
  settings: { table: settings, sameBy: ['key'] },
  team_members: { table: teamMembers, sameBy: ['teamId', 'athleteId'] },
  matches: { table: matches },
  match_members: {
    table: matchMembers,
    sameBy: ['matchId', 'athleteId'],
    inner: {
      name: 'match_play_time',
      // Zero or missing play time gives no row at all, so this list can be shorter than that of
      // the members.
      of: ({ matchId, athleteId, playSeconds }) => (playSeconds ? [{ matchId, athleteId, playSeconds }] : []),
    },
  },
  match_events: { table: matchEvents },
  shot_records: { table: shots },
  tactics: { table: tactics },
}

/**
 * Only the id is checked; the loose object lets every other column through as it is. A table
 * absent from the file is read as an empty list.
 */
const rows = v.optional(v.array(v.looseObject({ id: v.union([id, v.number()]) })), [])
type Rows = v.InferOutput<typeof rows>

const basicFile = v.object({
  schoolId: v.optional(v.string()),
  ...v.entriesFromList(['athletes', 'groups', 'records', 'attendance', 'settings'], rows),
})
/**
 * The inner tables are no keys of TABLES, so v.object drops their lists here. Nothing is lost by
 * that, as their content also sits inside the outer rows.
 */
const businessFile = v.object({
  format: v.picklist(['lanyue-training-business-v2', 'lanyue-training-business-v3']),
  schoolId: v.optional(v.string()),
  tables: v.object(v.entriesFromList(Object.keys(TABLES), rows)),
})
const wholeSchool = v.strictObject({ business: v.literal('complete') })

/** Everything goes out but the faces; only what is missing comes in. */
export const backupFamily: Family = {
  name: 'backup',
  routes: [
    route('GET /export', { who: teacher, query: wholeSchool }, ({ school, schoolId, now }) => {
      const tables = Object.entries(TABLES).flatMap(([name, { table, inner }]) => {
        // The inner lists below are taken from these copies, not read from the store again.
        const own = school(table).all().map(withoutFace)
        return [[name, own], ...(inner ? [[inner.name, own.flatMap(inner.of)]] : [])]
      })
      const format = 'lanyue-training-business-v3'
      return { data: { format, schoolId, exportedAt: now, tables: Object.fromEntries(tables) } }
    }),

    route('POST /import/complete', { who: administrator, body: businessFile }, (call) =>
      restore(call, call.body.schoolId, call.body.tables),
    ),

    route('POST /import', { who: administrator, body: basicFile }, (call) => {
      const { schoolId, ...tables } = call.body
      return restore(call, schoolId, tables)
    }),
  ],
}

/**
 * Used on the way out and on the way in, so a photo address in a file is not restored either. The
 * row itself stays unchanged, since a copy is returned.
 */
function withoutFace(row: object): Fields {
  return 'facePhotoUrl' in row ? { ...row, facePhotoUrl: null } : { ...row }
}

function restore(call: AtSchool & World, takenAt: string | undefined, file: Record<string, Rows>) {
  // A file that names no school passes this check; the id check in addIfMissing still applies to
  // its rows.
  if (takenAt && takenAt !== call.schoolId) throw new Refusal(422, 'BACKUP_FOREIGN', '备份属于另一所学校')
  const stats: Record<string, { added: number; skipped: number }> = {}
  const count = (name: string, all: unknown[], added: unknown[]) => {
    stats[name] = { added: added.length, skipped: all.length - added.length }
  }
  for (const [name, kept] of Object.entries(TABLES)) {
    const all = file[name] ?? []
    // This filter also writes. Rows are added one at a time, so a repeated id in the file is found
    // the second time: three rows, two of them with the same new id, count as 2 added and 1
    // skipped.
    const added = all.filter((row) => addIfMissing(call, kept, row))
    count(name, all, added)
    // Inner rows are not stored by themselves, so their numbers follow from the outer rows that
    // were added.
    if (kept.inner) count(kept.inner.name, all.flatMap(kept.inner.of), added.flatMap(kept.inner.of))
  }
  // Runs after the loop, when the athletes are back: whoever exists again must not stay listed as
  // removed.
  call.school(removals).removeWhere(({ athleteId }) => call.school(athletes).get(athleteId) !== undefined)
  return { data: { stats } }
}

function addIfMissing({ db, school }: AtSchool & World, { table, sameBy }: Kept, row: Rows[number]): boolean {
  // For settings, a row with a known key counts as present even if its id is new. With no sameBy
  // the comparison yields false and the id alone decides.
  const isSame = (known: object) => sameBy?.every((name) => fieldsOf(known)[name] === row[name]) === true
  // Asked of all schools: another one's row of that id must not be written over.
  if (db(table).get(row.id) || (sameBy && school(table).find(isSame))) return false
  // The id from the file is kept because other rows point to it, as team_members do with teamId
  // and athleteId.
  school(table).add({ ...withoutFace(row), id: row.id })
  return true
}
