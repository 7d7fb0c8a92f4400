/*
 * Splits the active athletes of one event into groups by merit, and lets a teacher move one
 * athlete between groups. The same four routes are made twice, for the whole school and for one
 * team; teamOf turns the path into a team id or null, and isOf keeps each scope to its own groups.
 * Generating runs squadOf, then ranked, then cuts the order into groups that replace the old ones
 * of that scope. Ball events are ranked by compositeOf, the others by personal best.
 */
import * as v from 'valibot'
import { sumOf } from '../../../src/kit/numbers.ts'
import { cloudDay } from '../../../src/kit/time/cloud-days.ts'
import {
  EVENT_HIGHER_BETTER,
  type EventKey,
  EventOrder,
  isBallEvent,
} from '../../../src/training/catalogue/sports.ts'
import { Refusal } from '../../common/refusal.ts'
import { type AtSchool, teacher } from '../accounts/guards.ts'
import { id } from '../ground/fields.ts'
import { type Family, found, type Route, route } from '../ground/route.ts'
import type { SchoolDb } from '../ground/school-rows.ts'
import { table } from '../ground/store.ts'
import { seriesOf, withBests } from './bests.ts'
import { type Athlete, athletes, teamMembers, teams } from './tables.ts'

interface Group {
  id: string
  schoolId: string
  /** Null for the groups of the whole school. */
  teamId: string | null
  date: string
  event: string
  athleteIds: string[]
}

export const groups = table<Group>('group')

/**
 * Below every real composite, which cannot be negative, so athletes without results sort last.
 */
const NO_DATA = -1

const wish = v.strictObject({ event: v.picklist(EventOrder), groupSize: v.picklist([2, 3]) })
const move = v.strictObject({
  sourceGroupId: id,
  targetGroupId: id,
  athleteId: id,
  direction: v.picklist(['up', 'down']),
  expectedSource: v.array(id),
  expectedTarget: v.array(id),
})

export const groupFamily: Family = {
  name: 'groups',
  routes: [...groupRoutes('/groups'), ...groupRoutes('/groups/teams/:teamId')],
}

function groupRoutes(base: `/${string}`): Route[] {
  return [
    route(`GET ${base}`, { who: teacher }, (call) => ({
      data: call.school(groups).where(isOf(teamOf(call))),
    })),

    route(`DELETE ${base}`, { who: teacher }, (call) => {
      call.school(groups).removeWhere(isOf(teamOf(call)))
      return {}
    }),

    route(`POST ${base}/generate`, { who: teacher, body: wish }, (call) => {
      const { school, now, body } = call
      const teamId = teamOf(call)
      const { order, composite } = ranked(school, squadOf(school, teamId, body.event), body.event)
      // Refused before the old groups are removed, so they stay when nobody can be grouped.
      if (order.length === 0) throw new Refusal(422, 'NO_ATHLETES', '没有该项目的在训队员')
      school(groups).removeWhere(isOf(teamId))
      // Rounds up, so the last group may be short: 7 athletes in threes make groups of 3, 3 and 1.
      const data = Array.from({ length: Math.ceil(order.length / body.groupSize) }, (_, at) => {
        const athleteIds = order.slice(at * body.groupSize, (at + 1) * body.groupSize)
        return school(groups).add({ teamId, date: cloudDay(now), event: body.event, athleteIds })
      })
      return { data, composite }
    }),

    route(`POST ${base}/move`, { who: teacher, body: move }, (call) => {
      const { school, body } = call
      const { athleteId } = body
      const asSeen = (groupId: string, expected: string[]) => {
        const group = school(groups).get(groupId)
        // The order counts as well as the members. A missing group has an undefined teamId, which
        // equals neither null nor an id, so it is refused too.
        if (group?.teamId === teamOf(call) && group.athleteIds.join() === expected.join()) return group
        throw new Refusal(409, 'GROUPS_CHANGED', '分组已被修改，请重新读取后再调整')
      }
      const source = asSeen(body.sourceGroupId, body.expectedSource)
      const target = asSeen(body.targetGroupId, body.expectedTarget)
      // Within one group, the two writes below would go to the same row and the second would
      // overwrite the first.
      if (source.id === target.id || !source.athleteIds.includes(athleteId)) {
        throw new Refusal(422, 'INPUT_INVALID', '该队员不能这样移动')
      }
      const rest = source.athleteIds.filter((other) => other !== athleteId)
      // Up joins at the end, down at the start: c moved to [a, b] gives [a, b, c] or [c, a, b].
      // Groups are generated best first, so a climber enters last.
      const joined =
        body.direction === 'up' ? [...target.athleteIds, athleteId] : [athleteId, ...target.athleteIds]
      const data = [
        school(groups).put({ ...source, athleteIds: rest }),
        school(groups).put({ ...target, athleteIds: joined }),
      ]
      // data still holds the emptied group, with no athletes, though its row is gone.
      if (rest.length === 0) school(groups).remove(source.id)
      return { data }
    }),
  ]
}

const isOf = (teamId: string | null) => (group: Group) => group.teamId === teamId

function teamOf({ school, params }: AtSchool & { params: { teamId?: string } }): string | null {
  return params.teamId ? found(school(teams).get(params.teamId), '队伍不存在').id : null
}

function squadOf(school: SchoolDb, teamId: string | null, event: EventKey): Athlete[] {
  const isMember = (athleteId: string) =>
    !teamId || school(teamMembers).find((row) => row.teamId === teamId && row.athleteId === athleteId)
  return school(athletes)
    .where((athlete) => athlete.status === 'active' && athlete.event === event)
    .filter((athlete) => isMember(athlete.id))
}

/** A sample rule: the best first, and those without a result last. */
function ranked(school: SchoolDb, squad: Athlete[], event: EventKey) {
  const composite = isBallEvent(event) ? compositeOf(school, squad) : undefined
  const merit = (athlete: Athlete) => {
    if (composite) return composite[athlete.id] ?? NO_DATA
    const { pb } = withBests(school, athlete)
    // Where lower is better the sign is turned, so that greater merit is better for all. NO_DATA
    // would not do here: -1 would beat a best of 12.5, which counts as -12.5.
    return pb === null ? -Number.MAX_SAFE_INTEGER : EVENT_HIGHER_BETTER[event] ? pb : -pb
  }
  // Sorts a copy, and equals keep their squad order.
  const order = [...squad].sort((one, other) => merit(other) - merit(one))
  return { order: order.map((athlete) => athlete.id), composite }
}

/** The mean over an athlete's items of how many in a hundred of the squad are no better. */
function compositeOf(school: SchoolDb, squad: Athlete[]): Record<string, number> {
  const merits = squad.flatMap((athlete) =>
    seriesOf(school, athlete.id).flatMap(({ event, best, higherBetter }) =>
      best === null ? [] : { athleteId: athlete.id, event, merit: higherBetter ? best : -best },
    ),
  )
  const scoreOf = (athleteId: string) => {
    const ranks = merits
      .filter((own) => own.athleteId === athleteId)
      .map((own) => {
        const field = merits.filter(({ event }) => event === own.event)
        // Ties count, and so does the athlete: second of four gives 3 of 4, or 75, and the only
        // one with a result gets 100.
        return (100 * field.filter(({ merit }) => merit <= own.merit).length) / field.length
      })
    // Items without a result are left out, not counted as 0: 75 and 100 give 87.5, rounded to 88.
    return ranks.length === 0 ? NO_DATA : Math.round(sumOf(ranks) / ranks.length)
  }
  return Object.fromEntries(squad.map((athlete) => [athlete.id, scoreOf(athlete.id)]))
}
