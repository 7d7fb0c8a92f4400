/*
 * Keeps a school's athletes: lists them, adds them singly or in a batch, removes them, and reports
 * removals page by page. The handlers work through `school`, the caller's view of the tables.
 * Removing an athlete deletes the dependent rows but leaves a removal row behind. The paged report
 * reads those rows, and `requireAthletes` uses them to tell a removed athlete from one the school
 * never had.
 */
import * as v from 'valibot'
import { EventOrder } from '../../../src/training/catalogue/sports.ts'
import { Refusal } from '../../common/refusal.ts'
import { teacher } from '../accounts/guards.ts'
import { batchOf, id, queryNumber, text } from '../ground/fields.ts'
import { type Family, found, type Reply, route } from '../ground/route.ts'
import type { SchoolDb } from '../ground/school-rows.ts'
import { withBests } from './bests.ts'
import { type Athlete, athletes, marks, records, removals, teamMembers } from './tables.ts'

const REMOVALS_A_PAGE = 50

/** Student numbers, health and guardians are not the cloud's business: a record with any of them is refused. */
export const newAthlete = v.strictObject({
  name: text(32),
  event: v.picklist(EventOrder),
  initialScore: v.pipe(v.number(), v.minValue(0), v.maxValue(100_000)),
  status: v.optional(v.picklist(['active', 'injured', 'leave', 'archived'])),
  className: v.optional(v.pipe(v.string(), v.maxLength(32))),
})
export type NewAthlete = v.InferOutput<typeof newAthlete>

const newAthletes = v.strictObject({ items: batchOf(newAthlete) })
const filter = v.strictObject({ teamId: v.optional(id), search: v.optional(v.string(), '') })
const removalPage = v.strictObject({
  since: v.optional(v.pipe(v.string(), v.decimal(), v.transform(Number)), '0'),
  cursor: v.optional(v.union([v.literal('start'), queryNumber()]), 'start'),
})

export const athleteFamily: Family = {
  name: 'athletes',
  routes: [
    route('GET /athletes', { who: teacher, query: filter }, ({ school, query: { teamId, search } }) => {
      // Without a `teamId` everybody passes; otherwise a membership row must join this athlete to
      // that team.
      const inTeam = (athlete: Athlete) =>
        !teamId || school(teamMembers).find((row) => row.teamId === teamId && row.athleteId === athlete.id)
      return {
        data: school(athletes)
          .where(({ name }) => name.includes(search))
          .filter(inTeam)
          .map((athlete) => withBests(school, athlete)),
      }
    }),

    route('POST /athletes', { who: teacher, body: newAthlete, checkRepeat: requireStillThere }, (call) => ({
      data: addAthlete(call.school, call.now, call.body),
    })),

    route(
      'POST /athletes/operation-v2',
      { who: teacher, body: newAthlete, operationId: 'required', checkRepeat: requireStillThere },
      (call) => ({
        data: addAthlete(call.school, call.now, call.body),
      }),
    ),

    route('POST /athletes/batch', { who: teacher, body: newAthletes }, ({ school, now, body }) => ({
      data: body.items.map((wish) => addAthlete(school, now, wish)),
      count: body.items.length,
    })),

    route('DELETE /athletes/:id', { who: teacher }, ({ school, now, params }) => {
      // Looks the athlete up first, so an unknown id or one of another school ends in a 404 before
      // anything is deleted.
      const athleteId = found(school(athletes).get(params.id), '队员不存在').id
      const isTheirs = (row: { athleteId: string }) => row.athleteId === athleteId
      school(athletes).remove(athleteId)
      school(teamMembers).removeWhere(isTheirs)
      school(marks).removeWhere(isTheirs)
      school(records).removeWhere(isTheirs)
      // This row must outlast the athlete: without it, later writes that name the id would be
      // refused as foreign instead of removed.
      school(removals).add({ athleteId, removedAt: now })
      return {}
    }),

    route('GET /athletes/removed', { who: teacher, query: removalPage }, ({ school, now, query }) => {
      const after = query.cursor === 'start' ? 0 : query.cursor
      // The cursor is the id of the last removal already sent. With 120 removals numbered 1 to
      // 120, the first page ends with cursor 50, the second with 100, and the third holds the
      // remaining 20.
      const rest = school(removals).where((row) => row.id > after && row.removedAt >= query.since)
      const page = rest.slice(0, REMOVALS_A_PAGE)
      const truncated = rest.length > page.length
      // Only the last page carries `serverTime`. It comes from the same clock as `removedAt`, so
      // it can serve as the next `since`; the `>=` above then repeats a removal from that very
      // millisecond rather than losing it.
      return {
        data: page.map(({ athleteId, removedAt }) => ({ id: athleteId, removedAt })),
        truncated,
        ...(truncated ? { nextCursor: String(page.at(-1)?.id) } : { serverTime: now }),
      }
    }),
  ],
}

/**
 * Shared by the single and batch routes. The defaults and starting values follow the spread, so
 * they stand whatever the wish holds, and the table supplies the id.
 */
export function addAthlete(school: SchoolDb, now: number, wish: NewAthlete): Athlete {
  const { status = 'active', className = '' } = wish
  return school(athletes).add({
    ...wish,
    status,
    className,
    facePhotoUrl: null,
    petType: '疾风豹',
    petLevel: 1,
    petExp: 0,
    combo: 0,
    createdAt: now,
    updatedAt: now,
  })
}

/**
 * Runs on the first reply of a repeated request. If the athlete it created has since been removed,
 * replaying that reply would present a row that is gone, so the repeat gets a 410.
 */
function requireStillThere({ school }: { school: SchoolDb }, added: Reply): void {
  if (!school(athletes).get((added['data'] as Athlete).id)) {
    throw new Refusal(410, 'ATHLETE_REMOVED', '该学员已被删除')
  }
}

/** Refuses a write that names somebody whom the school has not, or no longer. */
export function requireAthletes(school: SchoolDb, items: readonly { athleteId: string }[]): void {
  // The set drops duplicates, so an athlete named in several items is looked up and reported once.
  const missing = [...new Set(items.map(({ athleteId }) => athleteId))].filter(
    (one) => !school(athletes).get(one),
  )
  const removedIds = missing.filter((one) => school(removals).find(({ athleteId }) => athleteId === one))
  const foreignIds = missing.filter((one) => !removedIds.includes(one))
  const details = { removedIds, foreignIds }
  // Removed ids take precedence: with one removed and one foreign id the answer is 410, not 422,
  // but the details list both.
  if (removedIds.length > 0)
    throw new Refusal(410, 'ATHLETE_REMOVED', '含已被删除的学员，整批未入账', details)
  if (foreignIds.length > 0)
    throw new Refusal(422, 'ATHLETE_NOT_IN_SCHOOL', `学生 ${foreignIds[0]} 不属于本校`, details)
}
