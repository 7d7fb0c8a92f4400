import { normalizeAttendanceSession } from '../../kit/time/cloud-days.ts'
import { type ApiEnvelope, demandOk, failure } from './envelope.ts'
import { teamPath } from './reads.ts'
import { NEW_ATHLETE_PATH, type Requests, SESSION_BATCH_PATH } from './requests.ts'

export interface CloudAttendanceItem {
  athleteId: string
  status: string
  /** Without it the cloud takes its own day. */
  date?: string | undefined
}

export interface CloudRecordItem {
  athleteId: string
  score: number
  /** The cloud's key of the event. */
  event: string
  /** By this the cloud drops a result that it has already. */
  clientRecordId: string
  date?: number
}

/** Who must survive a lost reply keeps the `opId`, and sends the same body under it again. */
export interface Writes {
  /** `sessionAck` is false when the cloud did not confirm the half day that was sent. */
  submitAttendanceBatch(
    items: readonly CloudAttendanceItem[],
    opId?: string,
    options?: { session?: string | undefined },
  ): Promise<ApiEnvelope & { sessionAck?: boolean }>
  submitRecordsBatch(items: readonly CloudRecordItem[], opId?: string): Promise<ApiEnvelope>
  /** The cloud decides who is late. The caller looks at `success`. */
  checkIn(items: readonly { athleteId: string; status?: string }[]): Promise<ApiEnvelope>
  /** The caller looks at `success`. */
  submitRecord(record: object): Promise<ApiEnvelope>
  /** Replaces all plans of the teams that are named. */
  submitPlansBatch(plans: readonly object[] | undefined, opId: string): Promise<ApiEnvelope>
  /** The record goes out as it is: the caller keeps student numbers, health and guardians out of it. */
  createAthlete(data: object | undefined, opId: string): Promise<unknown>
  addTeamMembers(teamId: string, athleteIds?: readonly string[]): Promise<ApiEnvelope>
}

const OPERATION_ID = /^[\w-]{8,128}$/

export function createWrites({ apiFetch, makeOpId }: Requests): Writes {
  const post = (path: string, body: object, opId?: string) => apiFetch(path, { method: 'POST', body, opId })

  return {
    async submitAttendanceBatch(marks, opId, options) {
      // Reasons for a leave and notes stay on the phone.
      const items = marks.map(({ athleteId, status, date }) => ({ athleteId, status, ...(date && { date }) }))
      const wanted = options?.session
      const id = opId || makeOpId('attb')
      if (wanted === undefined || wanted === null)
        return demandOk(await post('/attendance/batch', { items }, id))
      const session = normalizeAttendanceSession(wanted)
      if (!session) throw failure('SESSION_INVALID', '考勤课次无效，请重新选择上午或下午')
      const body = demandOk(await post(SESSION_BATCH_PATH, { items, session }, id))
      return { ...body, sessionAck: body['session'] === session }
    },

    submitRecordsBatch: (items, opId) =>
      post('/records/batch', { items, applyPet: false }, opId || makeOpId('recb')).then(demandOk),

    checkIn: (items) => post('/attendance/check-in', { items }, makeOpId('att')),

    submitRecord: (record) => post('/records', record, makeOpId('rec')),

    async submitPlansBatch(plans, opId) {
      if (!opId) throw failure('OP_ID_REQUIRED', '缺少 X-Operation-Id 操作标识（计划写入幂等必需）')
      return demandOk(await post('/plans/batch', { plans: plans ?? [] }, opId))
    },

    async createAthlete(data, opId) {
      if (typeof opId !== 'string' || !OPERATION_ID.test(opId)) {
        throw failure('OPERATION_ID_REQUIRED', '队员提交编号缺失或无效，请重新核对本机待传记录')
      }
      return demandOk(await post(NEW_ATHLETE_PATH, data ?? {}, opId)).data ?? null
    },

    addTeamMembers: (teamId, athleteIds) =>
      post(`${teamPath(teamId)}/members`, { athleteIds: athleteIds ?? [] }).then(demandOk),
  }
}
