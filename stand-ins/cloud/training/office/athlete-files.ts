/*
 * Lets a teacher change one athlete and read a combined profile of them. A change passes its
 * checks in a fixed order: the athlete exists, the status may be set, the version is current, the
 * class is known. Only then is the row written, so a refused change leaves it as it was. The
 * profile is put together on request from the month's attendance marks and the athlete's result
 * series.
 */
import * as v from 'valibot'
import { Refusal } from '../../../common/refusal.ts'
import { teacher } from '../../accounts/guards.ts'
import { isAdministrator } from '../../accounts/tables.ts'
import { id } from '../../ground/fields.ts'
import { type Family, found, route } from '../../ground/route.ts'
import type { SchoolDb } from '../../ground/school-rows.ts'
import { newAthlete } from '../athletes.ts'
import { asRecord } from '../attendance.ts'
import { seriesOf, withBests } from '../bests.ts'
import { marksOfPeriod, tally } from '../statistics.ts'
import { type Athlete, athletes, removals } from '../tables.ts'
import { requireClass } from './classes.ts'

/**
 * Applied after the points of all series are merged and sorted, so it limits the whole list and
 * not each event.
 */
const RECENT_RECORDS = 20

const change = v.partial(
  v.strictObject({
    ...newAthlete.entries,
    classId: id,
    coachComment: v.pipe(v.string(), v.maxLength(255)),
    baseUpdatedAt: v.number(),
  }),
)

/** One athlete: what a coach changes, and all that is known of them. */
export const athleteFileFamily: Family = {
  name: 'athlete-files',
  routes: [
    route(
      'PUT /athletes/:id',
      { who: teacher, body: change },
      ({ school, membership, now, params, body }) => {
        // The athlete's row holds the class as a name, so classId must not be spread into it;
        // baseUpdatedAt only serves the comparison below.
        const { baseUpdatedAt, classId, ...fields } = body
        const athlete = requireEditable(school, params.id)
        if (fields.status && !isAdministrator(membership)) {
          throw new Refusal(403, 'FORBIDDEN', '只有总教练或主教练可以调整训练状态')
        }
        // The client sends the updatedAt its edit started from. If that is 1000 and the row now
        // has 1005, the edit is refused and the current athlete goes back with the refusal.
        // Without the field no comparison is made.
        if (baseUpdatedAt !== undefined && baseUpdatedAt !== athlete.updatedAt) {
          throw new Refusal(409, 'ATHLETE_STALE', '云端已有更新的改动', { data: withBests(school, athlete) })
        }
        const inClass = classId && { className: requireClass(school, classId).name }
        // Two changes within one millisecond are two versions all the same.
        const updatedAt = Math.max(now, athlete.updatedAt + 1)
        // Later parts win: the name found through classId replaces any other class name, and
        // updatedAt comes last. A row at 1000 that is changed at 1000 is stored with 1001.
        const changed = { ...athlete, ...(fields as Partial<Athlete>), ...inClass, updatedAt }
        return { data: withBests(school, school(athletes).put(changed)) }
      },
    ),

    route('GET /athletes/:id/profile', { who: teacher }, ({ school, now, params }) => {
      const athlete = found(school(athletes).get(params.id), '学生不存在或不属于本校')
      const month = marksOfPeriod(school, 'month', now).filter(({ athleteId }) => athleteId === athlete.id)
      const { rate, onTime, late, absent, leave } = tally(month)
      const series = seriesOf(school, athlete.id)
      return {
        data: {
          athlete: withBests(school, athlete),
          monthStats: { rate: Math.round(rate), on_time: onTime, late, absent, leave },
          monthAttendance: month.map(asRecord).sort((one, other) => other.date - one.date),
          series: series.map(({ event, points, best, higherBetter }) => ({
            event,
            count: points.length,
            best,
            directionKnown: higherBetter !== undefined,
            points: points.map(({ date, score }) => ({ date, score })),
          })),
          recentRecords: series
            .flatMap(({ points }) => points)
            .sort((one, other) => other.date - one.date || other.id - one.id)
            .slice(0, RECENT_RECORDS),
        },
      }
    }),
  ],
}

function requireEditable(school: SchoolDb, athleteId: string): Athlete {
  const athlete = school(athletes).get(athleteId)
  // A deleted athlete gets an answer of its own, 410, so that a client can tell it from an unknown
  // id.
  if (!athlete && school(removals).find((removal) => removal.athleteId === athleteId)) {
    throw new Refusal(410, 'ATHLETE_REMOVED', '该学员已被删除')
  }
  return found(athlete, '学生不存在或不属于本校')
}
