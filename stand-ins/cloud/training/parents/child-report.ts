/*
 * Answers a parent with one report on their child, worked out when asked. requireChild comes
 * first, so nothing is gathered for a child who is not the caller's. One main series feeds the
 * list of scores, the improvement with its badge, and the rank, so these speak of the same event.
 * Attendance comes from the month's marks, and the ball games are summed up apart.
 */
import { THRESHOLD_REFERENCE_ITEMS } from '../../../../src/training/catalogue/sports.ts'
import { parent } from '../../accounts/guards.ts'
import { type Family, route } from '../../ground/route.ts'
import type { SchoolDb } from '../../ground/school-rows.ts'
import { asRecord } from '../attendance.ts'
import { type Series, seriesOf } from '../bests.ts'
import { boxScore, seasonPlayers } from '../games/box-score.ts'
import { matches, shots } from '../games/tables.ts'
import { marksOfPeriod, tally } from '../statistics.ts'
import { type Athlete, athletes } from '../tables.ts'
import { requireChild } from './tables.ts'

/** Among fewer athletes a rank says nothing. */
const FEWEST_RANKED = 5
const RECENT_MATCHES = 5

/**
 * The outer keys choose the sport and the inner ones are looked up in a player's totals, so both
 * must match the names used there.
 */
const REPORTED_STATS = {
  basketball: { reb: '篮板', ast: '助攻', stl: '抢断' },
  football: { goal: '进球', tackle: '抢断', save: '扑救' },
}

export const childReportFamily: Family = {
  name: 'child-report',
  routes: [
    route('GET /parent/child/:id', { who: parent }, (call) => {
      const { school, now } = call
      const child = requireChild(call, call.params.id)
      // Days run from oldest to newest. Within a day the session whose text sorts later comes
      // first, as 'pm' would before 'am'.
      const month = marksOfPeriod(school, 'month', now)
        .filter(({ athleteId }) => athleteId === child.id)
        .sort((one, other) => one.date.localeCompare(other.date) || other.session.localeCompare(one.session))
      const { onTime, ...counts } = tally(month)
      const series = mainSeries(school, child)
      // Without a main series this still gives an empty list and an improvement of 0, so the badge
      // test below needs no check of its own.
      const scoreStats = scoreStatsOf(series)
      return {
        data: {
          athlete: { name: child.name, event: child.event, petLevel: child.petLevel },
          scoreStats,
          monthStats: { ...counts, on_time: onTime },
          topPercent: series ? topPercentOf(school, series) : null,
          ballStats: ballStatsOf(school, child.id),
          badges: [
            counts.rate === 100 && { key: 'attendance', name: 'Always There', cn: '本月全勤' },
            scoreStats.improvement > 0 && { key: 'progress', name: 'Breakthrough', cn: '成绩突破' },
          ].filter(Boolean),
          attendance: month.map(asRecord),
        },
      }
    }),
  ],
}

function mainSeries(school: SchoolDb, child: Athlete): Series | undefined {
  const all = seriesOf(school, child.id)
  // The order of the reference items is an order of preference: the first one the child has a
  // series for is taken. An event without an entry gives undefined.
  return THRESHOLD_REFERENCE_ITEMS[child.event]?.flatMap((key) => all.filter(({ event }) => event === key))[0]
}

/** The improvement is positive where the child got better, in whichever direction that is. */
function scoreStatsOf(series: Series | undefined) {
  const points = series?.points.map(({ date, score }) => ({ date, score })) ?? []
  const first = points[0]?.score
  // Where lower is better, going from 9.2 to 8.9 is a change of -0.3 and an improvement of 0.3.
  // Rounding to two places removes the remainder of the subtraction. None or one point gives 0.
  const change = (points.at(-1)?.score ?? 0) - (first ?? 0)
  const improvement = Number((series?.higherBetter ? change : -change).toFixed(2))
  return { points, first, count: points.length, improvement }
}

function topPercentOf(school: SchoolDb, { event, best, higherBetter }: Series): number | null {
  // One best for each athlete; those without this event or without a best fall out through the
  // empty list.
  const bests = school(athletes)
    .all()
    .flatMap(({ id }) => seriesOf(school, id).find((series) => series.event === event)?.best ?? [])
  if (best === null || bests.length < FEWEST_RANKED) return null
  const better = bests.filter((other) => (higherBetter ? other > best : other < best))
  // With 8 bests and 2 of them better, the child is third: 300 / 8 = 37.5, so top 38 percent.
  // Equal bests are not better, so they share a rank.
  return Math.ceil((100 * (better.length + 1)) / bests.length)
}

function ballStatsOf(school: SchoolDb, athleteId: string): object {
  const isChild = (row: { athleteId: string }) => row.athleteId === athleteId
  // A sport in which the child has no season row adds nothing, and a stat missing from the totals
  // is shown as 0.
  const season = Object.entries(REPORTED_STATS).flatMap(([sport, labels]) =>
    seasonPlayers(school, sport)
      .filter(isChild)
      .map(({ played, avgPoints, playSeconds, totals }) => ({
        sport,
        played,
        avgPoints,
        playSeconds,
        totals: Object.entries(labels).map(([key, label]) => ({ key, label, value: totals[key] ?? 0 })),
      })),
  )
  const attempts = school(shots).where(isChild)
  // 7 made of 9 gives 78 percent; without any attempt the rate is null, which avoids dividing by
  // zero.
  const [made, att] = [attempts.filter((shot) => shot.made).length, attempts.length]
  const recentMatches = school(matches)
    .where(({ status }) => status === 'ended')
    .flatMap((match) => {
      const { members, displayScoreA: scoreA, displayScoreB: scoreB } = boxScore(school, match)
      const { id, date, league, teamAName, teamBName } = match
      return members.filter(isChild).map(({ side: mySide, points: myPoints }) => {
        // The lead is seen from the child's side: on side B, a score of 40 to 45 is a lead of 5
        // and so 'W'.
        const lead = mySide === 'A' ? scoreA - scoreB : scoreB - scoreA
        const result = lead === 0 ? 'D' : lead > 0 ? 'W' : 'L'
        return { id, date, league, teamAName, teamBName, scoreA, scoreB, mySide, myPoints, result }
      })
    })
  return {
    season,
    shots: { made, att, pct: att > 0 ? Math.round((100 * made) / att) : null },
    recentMatches: recentMatches.slice(-RECENT_MATCHES).reverse(),
  }
}
