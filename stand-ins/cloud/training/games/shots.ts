/*
 * Records shots by zone, takes back the last one alike, and sums them up for a heatmap. A shot may
 * belong to a match or stand alone; with a match, it can be added or removed only while that match
 * is live, and added only for one of its members. Figures are worked out from the stored shots at
 * each request.
 */
import * as v from 'valibot'
import { teacher } from '../../accounts/guards.ts'
import { id, queryNumber } from '../../ground/fields.ts'
import { type Family, found, route } from '../../ground/route.ts'
import { requireAthletes } from '../athletes.ts'
import { requireLiveMatch, requireMember, type Shot, shots } from './tables.ts'

const LAST_ZONE = 10
/**
 * Zones 0 to 5 are worth two points, 6 to 10 three.
 */
const FIRST_THREE_POINT_ZONE = 6

const newShot = v.strictObject({
  athleteId: id,
  zone: v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(LAST_ZONE)),
  made: v.picklist([0, 1]),
  matchId: v.nullish(id, null),
})
const lastShot = v.strictObject({
  athleteId: id,
  zone: v.optional(queryNumber(0, LAST_ZONE)),
  matchId: v.optional(id),
})
const selection = v.strictObject({ athleteId: v.optional(id), matchId: v.optional(id) })

export const shotFamily: Family = {
  name: 'shots',
  routes: [
    route('POST /shots', { who: teacher, body: newShot }, ({ school, body }) => {
      requireAthletes(school, [body])
      if (body.matchId) requireMember(school, requireLiveMatch(school, body.matchId).id, body.athleteId)
      school(shots).add(body)
      return {}
    }),

    route('DELETE /shots', { who: teacher, query: lastShot }, ({ school, query }) => {
      // Left out, matchId means shots outside any match here, whereas the heatmap then takes shots
      // from everywhere.
      const { athleteId, zone, matchId = null } = query
      if (matchId) requireLiveMatch(school, matchId)
      const alike = school(shots).where(
        (shot) =>
          shot.athleteId === athleteId && shot.matchId === matchId && shot.zone === (zone ?? shot.zone),
      )
      school(shots).remove(found(alike.at(-1), '没有可撤销的出手').id)
      return {}
    }),

    route(
      'GET /shots/heatmap',
      { who: teacher, query: selection },
      ({ school, query: { athleteId, matchId } }) => {
        const taken = school(shots).where(
          (shot) =>
            shot.athleteId === (athleteId ?? shot.athleteId) && shot.matchId === (matchId ?? shot.matchId),
        )
        const zones = [...new Set(taken.map(({ zone }) => zone))].map((zone) => [
          zone,
          figuresOf(taken.filter((shot) => shot.zone === zone)),
        ])
        // made is 0 or 1, so a miss adds nothing: hits from zones 5 and 6 and a miss from 6 give 2
        // + 3 + 0 = 5.
        const points = taken.reduce(
          (sum, { made, zone }) => sum + made * (zone < FIRST_THREE_POINT_ZONE ? 2 : 3),
          0,
        )
        return { data: { zones: Object.fromEntries(zones), total: { ...figuresOf(taken), points } } }
      },
    ),
  ],
}

function figuresOf(taken: Shot[]) {
  const att = taken.length
  const made = taken.filter((shot) => shot.made).length
  // No shots give null rather than 0 per cent; 1 of 3 gives 33.3.
  return { att, made, pct: att === 0 ? null : Number(((100 * made) / att).toFixed(1)) }
}
