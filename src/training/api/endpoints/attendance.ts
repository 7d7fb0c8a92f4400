import type { HalfDay } from '../../../kit/time/cloud-days.ts'
import type { TrainingApiClient } from '../client.ts'
import type { ApiEnvelope } from '../envelope.ts'
import type { Query } from '../paths.ts'

export type AttendanceStatus = 'on_time' | 'late' | 'absent' | 'leave'

export interface AttendanceRecord {
  id: string
  athleteId: string
  /** Older records have none, and belong to the morning. */
  session?: HalfDay
  status: AttendanceStatus
  date: number
  /** Only of somebody who was checked in on the spot. */
  checkInTime?: number | null
  /** Only of a mark that was entered or changed by hand. */
  modifiedAt?: number | null
  originalStatus?: AttendanceStatus | null
}

export interface MarkCounts {
  onTime: number
  late: number
  absent: number
  leave: number
}

export interface AttendanceStats {
  totals?: Omit<MarkCounts, 'leave'> & { total: number; rate: number }
  /** `comparable` athletes have an initial and a best score. */
  roster?: { total: number; active: number; comparable: number; improved: number }
  dailyTrend?: (MarkCounts & { date: number })[]
  perStudent?: (MarkCounts & {
    athleteId: string
    name: string
    className?: string
    total: number
    rate: number
  })[]
  classSummary?: { className: string; rate: number; total: number; late: number; absent: number }[]
}

/** Without a status the cloud decides by the cut-off between on time and late. */
interface CheckIn {
  athleteId: string
  status?: AttendanceStatus
}

type SessionReceipt = ApiEnvelope & { count?: number; session?: string; replayed?: boolean }

export function createAttendanceApi(client: TrainingApiClient) {
  return {
    checkIn: (items: readonly CheckIn[], { cutoff, session }: { cutoff: string; session: HalfDay }) =>
      client.post<ApiEnvelope<AttendanceRecord[]>>('/attendance/check-in', {
        items,
        cutoff,
        session,
        force: true,
      }),
    batchSession: (payload: object, operationId: string) =>
      client.post<SessionReceipt>('/attendance/batch-session-v2', payload, {
        headers: { 'X-Operation-Id': operationId },
      }),
    list: (params: { from: number; to: number }) =>
      client.get<ApiEnvelope<AttendanceRecord[]>>('/attendance', { params }),
    stats: (params: Query) => client.get<ApiEnvelope<AttendanceStats>>('/attendance/stats', { params }),
  }
}
