/*
 * Serves a school's teams and the rows that tie athletes to them. Names, classes and status are
 * not copied into a membership but joined from the athlete's row at each reading, so a change
 * there shows up at once. Routes that name a team or member in the path look it up first, and a
 * missing one ends the request before anything is written. Founding a team with a roster and
 * adding members later share one function, which keeps an athlete from joining twice.
 */
import * as v from 'valibot'
import { EVENT_SPORT, SPORTS } from '../../../src/training/catalogue/sports.ts'
import { administrator, teacher } from '../accounts/guards.ts'
import { id, text } from '../ground/fields.ts'
import { type Family, found, route } from '../ground/route.ts'
import type { SchoolDb } from '../ground/school-rows.ts'
import { addStartTeams } from './start-data.ts'
import { athletes, type Team, type TeamMember, teamMembers, teams } from './tables.ts'

/**
 * Trims before it measures, so spaces at the ends do not count towards the limit. An empty text
 * passes.
 */
const upTo = (most: number) => v.pipe(v.string(), v.trim(), v.maxLength(most))

const newTeam = v.strictObject({
  name: text(60),
  sport: v.picklist(SPORTS),
  description: v.optional(upTo(255), ''),
  includeAllAthletes: v.optional(v.boolean()),
})
const newMembers = v.strictObject({ athleteIds: v.pipe(v.array(id), v.maxLength(200)) })
/**
 * A key that is left out keeps its stored value, and an empty text clears it. An explicit
 * undefined is refused; spread over the row, it would wipe the value.
 */
const memberChange = v.strictObject({
  position: v.exactOptional(upTo(16)),
  jerseyNo: v.exactOptional(upTo(8)),
})

export const teamFamily: Family = {
  name: 'teams',
  routes: [
    route('GET /teams', { who: teacher }, ({ school }) => ({
      data: school(teams)
        .all()
        .map((team) => withCount(school, team)),
      sportAthleteCounts: Object.fromEntries(
        SPORTS.map((sport) => [sport, athletesOf(school, sport).length]),
      ),
    })),

    route('POST /teams', { who: administrator, body: newTeam }, ({ school, body }) => ({
      data: foundTeam(school, body, []),
    })),

    route('POST /teams/with-roster', { who: administrator, body: newTeam }, ({ school, body }) => ({
      data: foundTeam(school, body, athletesOf(school, body.sport)),
    })),

    route('GET /teams/:id', { who: teacher }, ({ school, params }) => {
      const team = requireTeam(school, params.id)
      return { data: { ...withCount(school, team), members: membersOf(school, team.id) } }
    }),

    route('DELETE /teams/:id', { who: administrator }, ({ school, params }) => {
      // The lookup must come before the removal. The memberships go too, or they would point to a
      // team that no longer exists.
      school(teams).remove(requireTeam(school, params.id).id)
      school(teamMembers).removeWhere(({ teamId }) => teamId === params.id)
      return {}
    }),

    route('POST /teams/:id/members', { who: teacher, body: newMembers }, ({ school, params, body }) => ({
      added: enrol(school, requireTeam(school, params.id).id, body.athleteIds),
    })),

    route(
      'PUT /teams/:id/members/:athleteId',
      { who: teacher, body: memberChange },
      ({ school, params, body }) => {
        // The body can hold only the two keys of `memberChange`, so it cannot overwrite the row's
        // id, team or athlete.
        school(teamMembers).put({ ...requireMember(school, params), ...body })
        return {}
      },
    ),

    route('DELETE /teams/:id/members/:athleteId', { who: teacher }, ({ school, params }) => {
      school(teamMembers).remove(requireMember(school, params).id)
      return {}
    }),
  ],
  startData: addStartTeams,
}

export function requireTeam(school: SchoolDb, teamId: string): Team {
  return found(school(teams).get(teamId), '训练队不存在')
}

/** Archived members too, and never a face photo. */
export function membersOf(school: SchoolDb, teamId: string) {
  return school(teamMembers)
    .where((member) => member.teamId === teamId)
    .flatMap(({ athleteId, position = '', jerseyNo = '' }) => {
      const athlete = school(athletes).get(athleteId)
      // A membership whose athlete is gone is passed over, so it appears in no list or count.
      if (!athlete) return []
      const { name, className, event, status } = athlete
      return { athleteId, teamId, name, className, event, mainEvent: event, status, position, jerseyNo }
    })
}

/**
 * `place.id` is the team's id from the path, not that of the membership row, which callers take
 * from the result.
 */
function requireMember(school: SchoolDb, place: { id: string; athleteId: string }): TeamMember {
  const member = school(teamMembers).find(
    ({ teamId, athleteId }) => teamId === place.id && athleteId === place.athleteId,
  )
  return found(member, '这名队员不在本队')
}

/**
 * Archived members are left out of the count although `membersOf` lists them, so `memberCount` can
 * be smaller than the list sent beside it.
 */
function withCount(school: SchoolDb, team: Team) {
  return {
    ...team,
    memberCount: membersOf(school, team.id).filter(({ status }) => status !== 'archived').length,
  }
}

/** The ids of those whose main event belongs to the sport, and who have not left. */
function athletesOf(school: SchoolDb, sport: string): string[] {
  // An event that the catalogue does not know has no sport and therefore matches none.
  return school(athletes)
    .where(({ event, status }) => EVENT_SPORT[event] === sport && status !== 'archived')
    .map((athlete) => athlete.id)
}

function foundTeam(school: SchoolDb, wish: v.InferOutput<typeof newTeam>, athleteIds: string[]) {
  const { name, sport, description } = wish
  // The team has to be added first, since the memberships need its id. The count is then read back
  // from the tables.
  const team = school(teams).add({ name, sport, description })
  enrol(school, team.id, athleteIds)
  return withCount(school, team)
}

/** How many have joined: members and strangers are passed over. */
function enrol(school: SchoolDb, teamId: string, athleteIds: string[]): number {
  // Archived members count as present, so they are not added a second time.
  const present = new Set(membersOf(school, teamId).map(({ athleteId }) => athleteId))
  // The set drops repeats within the request: for a, a and b, with b already in the team, one row
  // is added and 1 is returned. An unknown id does not fail the others.
  const joining = [...new Set(athleteIds)].filter((one) => school(athletes).get(one) && !present.has(one))
  for (const athleteId of joining) school(teamMembers).add({ teamId, athleteId })
  return joining.length
}
