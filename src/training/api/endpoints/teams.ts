/*
 * Manages teams and the athletes in them. A membership has no id of its own, so the calls that
 * change or end one name it by team and athlete together.
 */
import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { apiPath } from '../paths.ts'

export interface TeamMember {
  athleteId: string
  teamId?: string
  name: string
  className?: string | null
  mainEvent?: string | null
  /** `archived` for a former member. */
  status?: string
  position?: string | null
  jerseyNo?: number | string | null
}

/** An entry of the team list has no `members`. */
export interface TrainingTeam {
  id: string
  name: string
  sport: string
  description?: string | null
  schoolId?: string
  memberCount?: number
  members?: TeamMember[]
}

export interface NewTeam {
  name: string
  sport: string
  description?: string
  includeAllAthletes?: boolean
}

/**
 * The counts lie beside `data`, so they are lost to a caller that unwraps only the teams.
 */
type TeamList = ApiEnvelope<TrainingTeam[]> & { sportAthleteCounts?: Record<string, number> }

export function createTeamsApi(client: TrainingApiClient) {
  return {
    list: () => client.get<TeamList>('/teams'),
    // The flag picks the path: `true` posts to `/teams/with-roster`, `false` or absent to
    // `/teams`. It stays in the payload in both cases.
    create: (payload: NewTeam) =>
      client.post<ApiEnvelope<TrainingTeam>>(
        payload.includeAllAthletes ? '/teams/with-roster' : '/teams',
        payload,
      ),
    remove: (id: string) => client.delete(apiPath`/teams/${id}`),
    detail: (id: string) => client.get<ApiEnvelope<TrainingTeam>>(apiPath`/teams/${id}`),
    // `added` may be absent, so it needs a check before it is shown as a count.
    addMembers: (id: string, athleteIds: readonly string[]) =>
      client.post<ApiEnvelope & { added?: number }>(apiPath`/teams/${id}/members`, { athleteIds }),
    // The type lets through only position and shirt number; name, class and status cannot be
    // changed this way.
    updateMember: (id: string, athleteId: string, patch: Pick<TeamMember, 'position' | 'jerseyNo'>) =>
      client.put(apiPath`/teams/${id}/members/${athleteId}`, patch),
    removeMember: (id: string, athleteId: string) =>
      client.delete(apiPath`/teams/${id}/members/${athleteId}`),
  }
}
