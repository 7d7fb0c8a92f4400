/*
 * Creates matches, fills them with members and recorded events, and reads them back singly, as a
 * list or summed up by season and league. `create` yields the id that the calls on a single match
 * take. The changing calls declare no typed match in their reply, so a caller that needs the new
 * state reads `detail` again.
 */
import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { apiPath } from '../paths.ts'

export type MatchKind = 'scrimmage' | 'official'
export type MatchSide = 'A' | 'B'

export interface MatchMember {
  athleteId: string
  name: string
  mainEvent?: string
  side: MatchSide
  points: number
  playSeconds: number
  /** How often each stat key was recorded. */
  stats?: Record<string, number>
}

/** An entry of the list has no `members`. */
export interface MatchRecord {
  id: string
  sport?: string
  kind?: MatchKind
  title?: string
  league?: string
  /**
   * Text or number, so a reader has to bring both to one form before sorting or comparing.
   */
  date?: string | number
  teamId?: string | null
  teamAName?: string
  teamBName?: string
  status?: 'live' | 'ended'
  scoreA?: number
  scoreB?: number
  displayScoreA?: number | null
  displayScoreB?: number | null
  finalScoreA?: number | null
  finalScoreB?: number | null
  /** Of side A. */
  result?: 'W' | 'D' | 'L'
  memberCount?: number
  statKeys?: string[]
  members?: MatchMember[]
}

export interface SeasonPlayer {
  athleteId: string
  name: string
  totals?: Record<string, number>
  points: number
  avgPoints: number
  played: number
  playSeconds: number
}

interface SeasonStats {
  players: SeasonPlayer[]
}

/** Wins, draws and losses, and the goals for and against. */
export interface LeagueRecord {
  league: string
  points: number
  played: number
  w: number
  d: number
  l: number
  gf: number
  ga: number
}

export function createMatchesApi(client: TrainingApiClient) {
  return {
    // A filter left out and an empty text both become `null`, so the client sees one form of "no
    // filter".
    list: (sport?: string, kind?: string) =>
      client.get<ApiEnvelope<MatchRecord[]>>('/matches', {
        params: { sport: sport || null, kind: kind || null },
      }),
    // The payload is any object, so the compiler checks none of its fields. The reply is typed
    // with the id alone.
    create: (payload: object) => client.post<ApiEnvelope<{ id: string }>>('/matches', payload),
    detail: (id: string) => client.get<ApiEnvelope<MatchRecord>>(apiPath`/matches/${id}`),
    remove: (id: string) => client.delete(apiPath`/matches/${id}`),
    end: (id: string) => client.post(apiPath`/matches/${id}/end`, {}),
    // Takes the scores themselves, not a difference: a caller that changes one side must still
    // send the other side's current score.
    updateScore: (id: string, scoreA: number, scoreB: number) =>
      client.put(apiPath`/matches/${id}/score`, { scoreA, scoreB }),
    officialRecord: () => client.get<ApiEnvelope<LeagueRecord[]>>('/matches/official/record'),
    addMember: (id: string, athleteId: string, side: string) =>
      client.post(apiPath`/matches/${id}/members`, { athleteId, side }),
    addEvent: (id: string, athleteId: string, statKey: string) =>
      client.post(apiPath`/matches/${id}/events`, { athleteId, statKey }),
    // No event id is sent. Athlete and stat key name what to undo, so the caller cannot pick one
    // of several equal events.
    undoEvent: (id: string, athleteId: string, statKey: string) =>
      client.delete(apiPath`/matches/${id}/events`, { params: { athleteId, statKey } }),
    // Takes a difference, not a total: two calls with 30 ask for 60 seconds, so a caller must not
    // send its running total.
    addPlayTime: (id: string, athleteId: string, deltaSeconds: number) =>
      client.post(apiPath`/matches/${id}/play-time`, { athleteId, deltaSeconds }),
    // Unlike in `list`, the sport is required and goes out as given, with no turning of empty text
    // into `null`.
    season: (sport: string) =>
      client.get<ApiEnvelope<SeasonStats>>('/matches/stats/season', { params: { sport } }),
  }
}
