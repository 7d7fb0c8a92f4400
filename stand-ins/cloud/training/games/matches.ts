/*
 * Runs a match from creation through live scoring to its end, and serves the lists and tables made
 * from it. A new match starts live; athletes must be members before events or play time can be
 * booked for them, and adding members, booking events and undoing them stop once the match has
 * ended. Play time and the final score of an official match are still taken after that. Handlers
 * store plain rows and leave scores and standings to boxScore, seasonPlayers and leagueTable.
 */
import * as v from 'valibot'
import { cloudDay } from '../../../../src/kit/time/cloud-days.ts'
import { SPORTS } from '../../../../src/training/catalogue/sports.ts'
import { Refusal } from '../../../common/refusal.ts'
import { teacher } from '../../accounts/guards.ts'
import { day, id, text } from '../../ground/fields.ts'
import { type Family, found, route } from '../../ground/route.ts'
import { requireAthletes } from '../athletes.ts'
import { teams } from '../tables.ts'
import { boxScore, leagueTable, seasonPlayers, statKeysOf } from './box-score.ts'
import {
  matchEvents,
  matches,
  matchMembers,
  memberOf,
  requireLiveMatch,
  requireMatch,
  requireMember,
  shots,
} from './tables.ts'

const sport = v.picklist(SPORTS)
const kind = v.picklist(['scrimmage', 'official'])
/**
 * Trims before measuring, so outer spaces do not use up the length. Left out, it becomes an empty
 * text and not undefined.
 */
const remark = (most: number) => v.optional(v.pipe(v.string(), v.trim(), v.maxLength(most)), '')
const count = v.pipe(v.number(), v.safeInteger(), v.minValue(0))

const filter = v.strictObject({ sport: v.optional(sport), kind: v.optional(kind) })
const newMatch = v.strictObject({
  sport,
  kind: v.optional(kind, 'scrimmage'),
  title: remark(120),
  league: remark(60),
  teamId: v.nullish(id, null),
  teamAName: v.optional(text(60)),
  teamBName: v.optional(text(60), 'B队'),
  date: v.optional(day),
})
const newMember = v.strictObject({ athleteId: id, side: v.picklist(['A', 'B']) })
const event = v.strictObject({ athleteId: id, statKey: id })
const stint = v.strictObject({ athleteId: id, deltaSeconds: count })
const finalScore = v.strictObject({ scoreA: count, scoreB: count })

export const matchFamily: Family = {
  name: 'matches',
  routes: [
    route('GET /matches', { who: teacher, query: filter }, ({ school, query }) => ({
      data: school(matches)
        .where(
          (match) =>
            match.sport === (query.sport ?? match.sport) && match.kind === (query.kind ?? match.kind),
        )
        .reverse()
        .map((match) => {
          // The list leaves out the players but keeps memberCount and the scores, which were
          // worked out from them.
          const { members: _, ...entry } = boxScore(school, match)
          return entry
        }),
    })),

    route('GET /matches/stats/season', { who: teacher, query: v.strictObject({ sport }) }, (call) => ({
      data: { players: seasonPlayers(call.school, call.query.sport) },
    })),

    route('GET /matches/official/record', { who: teacher }, ({ school }) => ({ data: leagueTable(school) })),

    route('POST /matches', { who: teacher, body: newMatch }, ({ school, now, body }) => {
      const team = body.teamId ? found(school(teams).get(body.teamId), '队伍不存在') : undefined
      // Side A is called by the given name, else the team's, else a default that depends on the
      // kind. The status and the empty final scores are set here, as the body cannot carry them.
      const match = school(matches).add({
        ...body,
        teamAName: body.teamAName ?? team?.name ?? (body.kind === 'official' ? '校队' : 'A队'),
        status: 'live',
        date: body.date ?? cloudDay(now),
        finalScoreA: null,
        finalScoreB: null,
      })
      return { data: boxScore(school, match) }
    }),

    route('GET /matches/:id', { who: teacher }, ({ school, params }) => ({
      data: boxScore(school, requireMatch(school, params.id)),
    })),

    route('DELETE /matches/:id', { who: teacher }, ({ school, params }) => {
      // Shots taken outside a match have a null matchId and so survive.
      const isOfMatch = (row: { matchId: string | null }) => row.matchId === params.id
      // The match is looked up first, so an unknown id stops here before other rows are touched.
      school(matches).remove(requireMatch(school, params.id).id)
      school(matchMembers).removeWhere(isOfMatch)
      school(matchEvents).removeWhere(isOfMatch)
      school(shots).removeWhere(isOfMatch)
      return {}
    }),

    route('POST /matches/:id/members', { who: teacher, body: newMember }, ({ school, params, body }) => {
      const matchId = requireLiveMatch(school, params.id).id
      requireAthletes(school, [body])
      // Adding a member again changes nothing: one on side A sent again with B stays on A, with
      // the play time kept.
      if (!memberOf(school, matchId, body.athleteId))
        school(matchMembers).add({ ...body, matchId, playSeconds: 0 })
      return {}
    }),

    route('POST /matches/:id/events', { who: teacher, body: event }, ({ school, params, body }) => {
      const match = requireLiveMatch(school, params.id)
      requireMember(school, match.id, body.athleteId)
      // Without this, a key that STATS lacks would be stored and counted in the stats while adding
      // 0 points.
      if (!statKeysOf(match.sport).includes(body.statKey)) {
        throw new Refusal(422, 'INPUT_INVALID', '本项目没有这个统计项')
      }
      school(matchEvents).add({ ...body, matchId: match.id })
      return {}
    }),

    route('DELETE /matches/:id/events', { who: teacher, query: event }, ({ school, params, query }) => {
      const matchId = requireLiveMatch(school, params.id).id
      // Takes back one event, the last of those alike: of three pts2 rows, two remain.
      const alike = school(matchEvents).where(
        (row) =>
          row.matchId === matchId && row.athleteId === query.athleteId && row.statKey === query.statKey,
      )
      school(matchEvents).remove(found(alike.at(-1), '没有可撤销的记录').id)
      return {}
    }),

    // A stint that waited on the phone may arrive after the end.
    route('POST /matches/:id/play-time', { who: teacher, body: stint }, ({ school, params, body }) => {
      const member = requireMember(school, requireMatch(school, params.id).id, body.athleteId)
      // deltaSeconds is added to the total, not put in its place: 300 stored and 45 sent give 345.
      const seconds = member.playSeconds + body.deltaSeconds
      school(matchMembers).put({ ...member, playSeconds: seconds })
      return { data: { seconds } }
    }),

    route('POST /matches/:id/end', { who: teacher }, ({ school, params }) => {
      // Ending twice is accepted and leaves the match ended.
      school(matches).put({ ...requireMatch(school, params.id), status: 'ended' })
      return {}
    }),

    route('PUT /matches/:id/score', { who: teacher, body: finalScore }, ({ school, params, body }) => {
      const match = requireMatch(school, params.id)
      if (match.kind !== 'official') throw new Refusal(422, 'INPUT_INVALID', '只有正式比赛才录终比分')
      // Both scores go in together, and leagueTable relies on that when it tests only A.
      school(matches).put({ ...match, finalScoreA: body.scoreA, finalScoreB: body.scoreB })
      return {}
    }),
  ],
}
