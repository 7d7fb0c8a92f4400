/*
 * Lists the requests of parents to follow athletes and sends the decision on one. A binding has no
 * id of its own here, so the parent's and the athlete's ids together name it in both decisions.
 */
import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'

/** A parent's wish to follow an athlete. */
export interface ParentBinding {
  parentId: string
  athleteId: string
  athleteName?: string
  className?: string | null
  event?: string | null
  parentName?: string
  status: 'pending' | 'approved' | 'rejected'
}

export function createParentBindingsApi(client: TrainingApiClient) {
  return {
    list: () => client.get<ApiEnvelope<ParentBinding[]>>('/parent-bindings'),
    approve: (parentId: string, athleteId: string) =>
      client.post('/parent-bindings/approve', { parentId, athleteId }),
    reject: (parentId: string, athleteId: string) =>
      client.post('/parent-bindings/reject', { parentId, athleteId }),
  }
}
