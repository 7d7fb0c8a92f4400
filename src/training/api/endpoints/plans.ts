import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'

export interface PlanSession {
  /** YYYY-MM-DD. */
  date: string
  seq?: number | null
  timeStart?: string | null
  timeEnd?: string | null
  sessionType?: string | null
  planFocus?: string | null
  groupName?: string | null
  venue?: string | null
  status?: string | null
}

export interface TrainingPlan {
  id: string
  ref?: string | null
  teamId?: string | null
  teamName?: string | null
  sessions?: PlanSession[]
}

export function createPlansApi(client: TrainingApiClient) {
  return {
    list: (from?: string) =>
      client.get<ApiEnvelope<TrainingPlan[]>>('/plans', { params: { from: from || undefined } }),
  }
}
