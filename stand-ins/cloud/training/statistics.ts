/*
 * Answers three read-only questions for teachers: how scores grew, who leads the honour board, and
 * how attendance went. The score and attendance queries first narrow the school's athletes by
 * class and team, then look up series or marks for those who are left, so both treat the people
 * filter alike. Attendance figures for totals, classes, days and single students come from one
 * tally over different selections of the same marks. Everything is worked out anew for each
 * request, and this code writes nothing.
 */
import * as v from 'valibot'
import { cloudDay, DAY_MS } from '../../../src/kit/time/cloud-days.ts'
import { EVENT_HIGHER_BETTER, EventOrder } from '../../../src/training/catalogue/sports.ts'
import { dayRangeUtc8, weekdayUtc8 } from '../../../src/training/catalogue/utc8-dates.ts'
import { teacher } from '../accounts/guards.ts'
import { id } from '../ground/fields.ts'
import { type Family, route } from '../ground/route.ts'
import type { SchoolDb } from '../ground/school-rows.ts'
import { type Series, seriesOf, withBests } from './bests.ts'
import { type Athlete, athletes, type Mark, marks } from './tables.ts'
import { membersOf, requireTeam } from './teams.ts'

const MOST_COMBOS = 5

const choice = v.optional(v.string(), 'all')
const people = { className: choice, teamId: v.optional(id) }
const scoreFilter = v.strictObject({ ...people, event: choice, subEvent: choice })
const markFilter = v.strictObject({ ...people, period: v.optional(v.picklist(['week', 'month']), 'month') })

export const statisticsFamily: Family = {
  name: 'statistics',
  routes: [
    route('GET /records/stats', { who: teacher, query: scoreFilter }, ({ school, query }) => {
      // `event` is held against the athlete's main event, `subEvent` against the scored item of
      // each series. An athlete with another main event drops out with all series, even those that
      // match `subEvent`.
      const series = chosenAthletes(school, query)
        .filter(({ event }) => isChosen(query.event, event))
        .flatMap((athlete) =>
          seriesOf(school, athlete.id)
            .filter(({ event }) => isChosen(query.subEvent, event))
            .map((one) => growthRow(athlete, one)),
        )
      return { data: { series } }
    }),

    route('GET /honor-board', { who: teacher }, ({ school }) => {
      const active = school(athletes).where(({ status }) => status !== 'archived')
      // The filter makes a new array, so the sort leaves the order of `active` alone.
      const comboRunners = active
        .filter(({ combo }) => combo > 0)
        .sort((one, other) => other.combo - one.combo)
        .slice(0, MOST_COMBOS)
        .map(({ name, combo }) => ({ name, combo }))
      return { data: { topRunners: bestOfEachEvent(school, active), comboRunners } }
    }),

    route('GET /attendance/stats', { who: teacher, query: markFilter }, ({ school, now, query }) => {
      const chosen = chosenAthletes(school, query)
      // Read once for the whole school; each figure below then picks out the marks of its own
      // athletes.
      const inPeriod = marksOfPeriod(school, query.period, now)
      const marksOf = (some: Athlete[]) =>
        inPeriod.filter(({ athleteId }) => some.some((one) => one.id === athleteId))
      const all = marksOf(chosen)
      return {
        data: {
          totals: tally(all),
          roster: rosterOf(school, chosen),
          classSummary: distinct(chosen.map(classOf)).map((className) => ({
            className,
            ...tally(marksOf(chosen.filter((athlete) => classOf(athlete) === className))),
          })),
          dailyTrend: distinct(all.map(({ date }) => date)).map((day) => ({
            date: dayRangeUtc8(day).start,
            ...tally(all.filter(({ date }) => date === day)),
          })),
          perStudent: chosen.map((athlete) => ({ ...labelsOf(athlete), ...tally(marksOf([athlete])) })),
        },
      }
    }),
  ],
}

/**
 * The word `all` switches a filter off, so a class of that name could not be picked by itself.
 */
export const isChosen = (wanted: string, value: string) => wanted === 'all' || wanted === value
const classOf = ({ className }: Athlete) => className || '未分班'
/**
 * Sends the class name as stored, so it can be empty here while the same athlete is summed up and
 * filtered under 未分班.
 */
const labelsOf = ({ id, name, className }: Athlete) => ({ athleteId: id, name, className })
const distinct = (values: string[]) => [...new Set(values)].sort()
/**
 * Rounds to one decimal: 2 of 3 gives 667 after rounding, then 66.7. An empty whole gives 0
 * instead of NaN.
 */
const percent = (part: number, whole: number) => (whole === 0 ? 0 : Math.round((1000 * part) / whole) / 10)

function chosenAthletes(
  school: SchoolDb,
  filter: { className: string; teamId?: string | undefined },
): Athlete[] {
  // Without a team `members` stays undefined and everybody passes; a team without members is an
  // empty list and lets nobody pass.
  const members = filter.teamId ? membersOf(school, requireTeam(school, filter.teamId).id) : undefined
  return school(athletes)
    .where((athlete) => isChosen(filter.className, classOf(athlete)))
    .filter((athlete) => members?.some(({ athleteId }) => athleteId === athlete.id) ?? true)
}

/** An improvement needs two results and a known direction; it is positive where the athlete got better. */
function growthRow(athlete: Athlete, { event, points, higherBetter, best }: Series): object {
  // Taken by position, so `points` has to come oldest first. An empty series gives 0 for both.
  const [first, last] = [points[0]?.score ?? 0, points.at(-1)?.score ?? 0]
  const directionKnown = higherBetter !== undefined
  // From 20 to 18 where lower is better the gain is 2, or 10 percent of the first result. Without
  // a known direction this number is meaningless and is replaced by null below.
  const gain = higherBetter ? last - first : first - last
  return {
    ...labelsOf(athlete),
    event,
    count: points.length,
    first,
    last,
    best,
    directionKnown,
    improvementPct: directionKnown && points.length > 1 && first > 0 ? percent(gain, first) : null,
    points: points.map(({ date, score }) => ({ date, score })),
  }
}

/** Results of different events cannot be ranked together, so each event sends its best. */
function bestOfEachEvent(school: SchoolDb, chosen: Athlete[]): object[] {
  const bests = chosen.flatMap((athlete) => {
    const { name, event, pb } = withBests(school, athlete)
    return pb === null ? [] : { name, event, pb }
  })
  return EventOrder.flatMap((event) => {
    // Sorted upwards, so the best is the last entry where higher wins and the first where lower
    // wins. An event without results adds nothing.
    const rising = bests.filter((best) => best.event === event).sort((one, other) => one.pb - other.pb)
    return rising.at(EVENT_HIGHER_BETTER[event] ? -1 : 0) ?? []
  })
}

/** Up to today: leave that was granted for a later day does not count yet. */
export function marksOfPeriod(school: SchoolDb, period: 'week' | 'month', now: number): Mark[] {
  // Days are compared as text, which works because year, month and day stand in that order with
  // leading zeros.
  const [from, today] = [firstDayOf(period, now), cloudDay(now)]
  return school(marks).where(({ date }) => date >= from && date <= today)
}

function firstDayOf(period: 'week' | 'month', now: number): string {
  // Weekday 1 begins the week: on weekday 3 it goes back two days. For a month the first eight
  // characters, such as `2026-03-`, are kept and `01` is added.
  return period === 'week'
    ? cloudDay(now - (weekdayUtc8(now) - 1) * DAY_MS)
    : `${cloudDay(now).slice(0, 8)}01`
}

/** Who came late was there. */
export function tally(some: Mark[]) {
  const count = (status: Mark['status']) => some.filter((mark) => mark.status === status).length
  const [onTime, late] = [count('on_time'), count('late')]
  const total = some.length
  return {
    total,
    onTime,
    late,
    absent: count('absent'),
    leave: count('leave'),
    rate: percent(onTime + late, total),
  }
}

function rosterOf(school: SchoolDb, chosen: Athlete[]): object {
  const gains = chosen.flatMap((athlete) => {
    const { pb, initialScore, event } = withBests(school, athlete)
    // Without a best or a starting score there is nothing to compare, so the athlete counts in
    // `total` but not in `comparable`.
    if (pb === null || initialScore === 0) return []
    return EVENT_HIGHER_BETTER[event] ? pb - initialScore : initialScore - pb
  })
  return {
    total: chosen.length,
    active: chosen.filter(({ status }) => status === 'active').length,
    comparable: gains.length,
    improved: gains.filter((gain) => gain > 0).length,
  }
}
