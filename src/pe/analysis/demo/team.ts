/*
 * Builds a made-up team section of a feed from a source of drawn numbers. `genTeam` goes through
 * the teams member by member, and each member's attendance and results are drawn before the next
 * member's. Draws are used up one after another, so changing their order or number shifts the
 * values that follow.
 */
import { twoDigits } from '../../../kit/text/two-digits.ts'
import type { FeedTeam, FeedTeamAttendance, FeedTeamRecord } from '../feed/feed.ts'
import { type Draw, drawName, times } from './draws.ts'

const TEAM_NAMES = ['合成·田径一队', '合成·田径二队']
const TEAM_SIZE = 12

interface Member {
  member_id: string
  team_id: string
}

export function genTeam(draw: Draw): FeedTeam {
  const teams = TEAM_NAMES.map((name, place) => ({ team_id: `syn-team-${place + 1}`, name }))
  const feed: FeedTeam = {
    teams,
    members: [],
    records: [],
    attendance: [],
    recordPayloads: [],
    attendPayloads: [],
  }
  for (const { team_id } of teams) {
    for (let place = 0; place < TEAM_SIZE; place++) {
      // Numbers run on across teams: with 12 to a team, the second starts at `syn-mem-13`.
      const member = { member_id: `syn-mem-${feed.members.length + 1}`, team_id }
      feed.members.push({
        ...member,
        name: drawName(draw),
        status: draw() < 0.08 ? '伤病' : '在队',
        student_uid: '',
      })
      feed.attendance.push(...times(30, (day) => drawAttendance(draw, member, day)).flat())
      feed.records.push(...times(6, (round) => drawResults(draw, member, round)).flat())
    }
  }
  return feed
}

function drawAttendance(draw: Draw, member: Member, day: number): FeedTeamAttendance[] {
  const date = septemberDay(1 + day)
  // Leaves out Sunday (0) and Saturday (6) before a status is drawn, so weekends use up no draw. A
  // date without a time is read as UTC, hence the UTC weekday.
  if (new Date(date).getUTCDay() % 6 === 0) return []
  const status = statusOf(draw())
  const reason = status === 'leave' ? '事假' : ''
  return [{ attend_id: `syn-att-${member.member_id}-${day}`, ...member, date, status, reason }]
}

/**
 * The limits are cumulative: 0.85 gives `late`, 0.9 already `leave`, and 0.96 `absent`.
 */
function statusOf(drawn: number): string {
  if (drawn < 0.82) return 'on_time'
  if (drawn < 0.9) return 'late'
  return drawn < 0.96 ? 'leave' : 'absent'
}

function drawResults(draw: Draw, member: Member, round: number): FeedTeamRecord[] {
  // Results come four days apart: for `firstDay` 2, round 5 falls on day 22.
  const result = (tag: string, event: string, value: number, firstDay: number) => ({
    record_id: `syn-rec-${member.member_id}-${tag}-${round}`,
    ...member,
    event,
    raw_value: Math.round(value),
    date: septemberDay(firstDay + 4 * round),
    source: '合成',
  })
  return [
    result('100', '100m', 15_800 - 120 * round + 600 * draw(), 2),
    result('lj', 'slj', 180 + 3 * round + 20 * draw(), 3),
  ]
}

const septemberDay = (day: number) => `2026-09-${twoDigits(day)}`
