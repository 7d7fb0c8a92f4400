import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { apiPath } from '../paths.ts'

export interface LeaveRequest {
  id: string
  athleteId: string
  athleteName?: string
  className?: string | null
  parentName?: string
  /** An instant of the day. */
  date: number
  /** `full`, `morning` or `afternoon`. */
  session?: string
  reason?: string | null
  /** `pending`, `approved` or `rejected`. */
  status?: string
}

/** The coach's side of parents' requests for leave. */
export function createLeaveRequestsApi(client: TrainingApiClient) {
  return {
    list: (status?: 'pending' | 'decided') =>
      client.get<ApiEnvelope<LeaveRequest[]>>('/leave-requests', { params: { status } }),
    approve: (id: string) => client.post(apiPath`/leave-requests/${id}/approve`),
    reject: (id: string) => client.post(apiPath`/leave-requests/${id}/reject`),
  }
}
