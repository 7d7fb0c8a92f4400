import type { Fields } from '../../../kit/plain-data.ts'
import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { apiPath } from '../paths.ts'

export interface GroupDto {
  id: string
  date: string | number
  /** A list, or the JSON text of one. */
  athleteIds?: string[] | string | null
  event: string
}

/** The expected lists are both groups as the teacher saw them: the cloud refuses when they have changed. */
export interface GroupMove {
  sourceGroupId: string
  targetGroupId: string
  athleteId: string
  direction: 'up' | 'down'
  expectedSource: readonly string[]
  expectedTarget: readonly string[]
}

type Groups = ApiEnvelope<GroupDto[]>

/** Without a team they are the groups of the whole school. */
export function createGroupsApi(client: TrainingApiClient) {
  const base = (teamId?: string | null) => (teamId ? apiPath`/groups/teams/${teamId}` : '/groups')
  return {
    list: (teamId?: string | null) => client.get<Groups>(base(teamId)),
    generate: (event: string, groupSize: number, teamId?: string | null) =>
      client.post<Groups & { composite?: Fields }>(`${base(teamId)}/generate`, { event, groupSize }),
    move: (move: GroupMove, teamId?: string | null) => client.post<Groups>(`${base(teamId)}/move`, move),
    clear: (teamId?: string | null) => client.delete(base(teamId)),
  }
}
