/*
 * Records shots by athlete and zone, takes one back, and reads them summed up as a heatmap.
 */
import type { Fields } from '../../../kit/plain-data.ts'
import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'

interface Shot {
  athleteId: string
  zone: number
  made: 0 | 1
  matchId?: string | undefined
}

interface ShotHeatmap {
  zones: Fields
  total?: Fields
}

export function createShotsApi(client: TrainingApiClient) {
  return {
    add: (shot: Shot) => client.post('/shots', shot),
    /** Takes back the athlete's last shot that fits. */
    undo: (athleteId: string, zone?: number, matchId?: string) =>
      client.delete('/shots', { params: { athleteId, zone, matchId: matchId || null } }),
    // Either filter may be left out or empty and then becomes `null`; with neither, the request
    // names no athlete and no match.
    heatmap: (athleteId?: string, matchId?: string) =>
      client.get<ApiEnvelope<ShotHeatmap>>('/shots/heatmap', {
        params: { athleteId: athleteId || null, matchId: matchId || null },
      }),
  }
}
