/*
 * Lists, saves and deletes tactics boards. `save` posts new and existing boards to the same path,
 * so the board's own `id` tells them apart, and the reply carries an id for later calls.
 */
import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { apiPath } from '../paths.ts'

export interface TacticsBoard {
  /** A new board has none. */
  id?: string | undefined
  sport: string
  name: string
  data: { players: readonly unknown[]; arrows: readonly unknown[] }
}

export function createTacticsApi(client: TrainingApiClient) {
  return {
    list: (sport?: string) =>
      client.get<ApiEnvelope<TacticsBoard[]>>('/tactics', { params: { sport: sport || null } }),
    save: (board: TacticsBoard) => client.post<ApiEnvelope<{ id: string }>>('/tactics', board),
    remove: (id: string) => client.delete(apiPath`/tactics/${id}`),
  }
}
