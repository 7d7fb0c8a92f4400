import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { apiPath } from '../paths.ts'

export interface MatchRecord {
  id: string
  title?: string
  date?: string | number
  teamId?: string | null
  teamAName?: string
  teamBName?: string
  status?: 'live' | 'ended'
  displayScoreA?: number
  displayScoreB?: number
  members?: { athleteId: string; name: string; mainEvent?: string }[]
}

export interface SeasonStats {
  players: { athleteId: string }[]
}

export function createMatchesApi(client: TrainingApiClient) {
  return {
    list: (sport?: string, kind?: string) =>
      client.get<ApiEnvelope<MatchRecord[]>>('/matches', {
        params: { sport: sport || null, kind: kind || null },
      }),
    create: (payload: object) => client.post<ApiEnvelope<{ id: string }>>('/matches', payload),
    detail: (id: string) => client.get<ApiEnvelope<MatchRecord>>(apiPath`/matches/${id}`),
    remove: (id: string) => client.delete(apiPath`/matches/${id}`),
    end: (id: string) => client.post(apiPath`/matches/${id}/end`, {}),
    updateScore: (id: string, scoreA: number, scoreB: number) =>
      client.put(apiPath`/matches/${id}/score`, { scoreA, scoreB }),
    officialRecord: () => client.get<ApiEnvelope<unknown[]>>('/matches/official/record'),
    addMember: (id: string, athleteId: string, side: string) =>
      client.post(apiPath`/matches/${id}/members`, { athleteId, side }),
    addEvent: (id: string, athleteId: string, statKey: string) =>
      client.post(apiPath`/matches/${id}/events`, { athleteId, statKey }),
    undoEvent: (id: string, athleteId: string, statKey: string) =>
      client.delete(apiPath`/matches/${id}/events`, { params: { athleteId, statKey } }),
    addPlayTime: (id: string, athleteId: string, deltaSeconds: number) =>
      client.post(apiPath`/matches/${id}/play-time`, { athleteId, deltaSeconds }),
    season: (sport: string) =>
      client.get<ApiEnvelope<SeasonStats>>('/matches/stats/season', { params: { sport } }),
  }
}
