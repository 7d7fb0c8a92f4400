/*
 * Reads training plans; nothing here writes one. A plan holds its weeks and its sessions as two
 * lists side by side, not nested, and entries of both carry a `weekNo`.
 */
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
  weekNo?: number | null
  /**
   * May be missing or null, and so may each part inside it, the lists included, so check before
   * going through them.
   */
  content?: SessionContent | null
}

export interface SessionContent {
  objectives?: string | null
  warmup?: string | null
  mainItems?: string[] | null
  cooldown?: string | null
  equipmentNeeds?: string[] | null
}

/** One week of a plan. */
export interface Microcycle {
  weekNo: number
  focus?: string | null
  /**
   * Number or text, so it cannot be added up or compared without a check.
   */
  volume?: number | string | null
  intensity?: number | string | null
}

export interface TrainingPlan {
  id: string
  name?: string | null
  ref?: string | null
  teamId?: string | null
  teamName?: string | null
  goal?: string | null
  coach?: string | null
  startDate?: string | null
  endDate?: string | null
  microcycles?: Microcycle[]
  sessions?: PlanSession[]
}

export function createPlansApi(client: TrainingApiClient) {
  return {
    // An empty `from` counts as none: either way the client gets `undefined`.
    list: (from?: string) =>
      client.get<ApiEnvelope<TrainingPlan[]>>('/plans', { params: { from: from || undefined } }),
  }
}
