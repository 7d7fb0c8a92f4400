/*
 * Declares the stored rows of matches and the lookups that guard them. Members, events and shots
 * point to a match by matchId, and the require functions build on one another, from an existing
 * match to a live one. Handlers call them before writing, so that a refusal comes before the
 * change.
 */
import type { SportKey } from '../../../../src/training/catalogue/sports.ts'
import { Refusal } from '../../../common/refusal.ts'
import { found } from '../../ground/route.ts'
import type { SchoolDb } from '../../ground/school-rows.ts'
import { numberedTable, table } from '../../ground/store.ts'

export interface Match {
  id: string
  schoolId: string
  sport: SportKey
  kind: 'scrimmage' | 'official'
  status: 'live' | 'ended'
  date: string
  title: string
  league: string
  teamId: string | null
  teamAName: string
  teamBName: string
  /**
   * Null until a final score is entered; 0 is a real score, so test for null and not for
   * falsehood.
   */
  finalScoreA: number | null
  finalScoreB: number | null
}

interface OfPlayer {
  id: number
  schoolId: string
  matchId: string
  athleteId: string
}

export interface MatchMember extends OfPlayer {
  side: 'A' | 'B'
  playSeconds: number
}

export interface Shot extends Omit<OfPlayer, 'matchId'> {
  /**
   * Null for a shot outside any match, which is why the field is declared anew.
   */
  matchId: string | null
  zone: number
  made: 0 | 1
}

export const matches = table<Match>('match')
export const matchMembers = numberedTable<MatchMember>('match-member')
export const matchEvents = numberedTable<OfPlayer & { statKey: string }>('match-event')
export const shots = numberedTable<Shot>('shot')

export const requireMatch = (school: SchoolDb, id: string): Match =>
  found(school(matches).get(id), '比赛不存在')

export function requireLiveMatch(school: SchoolDb, id: string): Match {
  const match = requireMatch(school, id)
  if (match.status !== 'live') throw new Refusal(409, 'MATCH_ENDED', '比赛已结束')
  return match
}

export const memberOf = (school: SchoolDb, matchId: string, athleteId: string): MatchMember | undefined =>
  school(matchMembers).find((row) => row.matchId === matchId && row.athleteId === athleteId)

export const requireMember = (school: SchoolDb, matchId: string, athleteId: string): MatchMember =>
  found(memberOf(school, matchId, athleteId), '该队员不在本场名单')
