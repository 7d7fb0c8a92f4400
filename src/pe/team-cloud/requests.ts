import { type ApiEnvelope, failure } from './envelope.ts'
import type { Sessions } from './sessions.ts'
import { chooseTransport } from './transport.ts'
import type { CloudWorld } from './world.ts'

export interface RequestOptions {
  method?: string
  body?: unknown
  /** The cloud carries a write out once under its id, however often it comes. */
  opId?: string | undefined
}

export interface Requests {
  /** The reply's body whatever its status, as long as the session is still the one that asked. */
  apiFetch(path: string, options?: RequestOptions): Promise<ApiEnvelope>
  makeOpId(kind?: string): string
}

export const SESSION_BATCH_PATH = '/attendance/batch-session-v2'
export const NEW_ATHLETE_PATH = '/athletes/operation-v2'

/** An older cloud lacks these paths, and its own ones cannot be repeated safely. */
const unsupported = new Map<string, [code: string, message: string]>([
  [
    SESSION_BATCH_PATH,
    [
      'ATTENDANCE_SESSION_UNSUPPORTED',
      '服务尚未升级考勤安全重试；本次未提交，原请求已留在本机，请更新服务后重试',
    ],
  ],
  [
    NEW_ATHLETE_PATH,
    [
      'ATHLETE_OPERATION_UNSUPPORTED',
      '服务尚未升级队员安全重试；本次未建档，原请求已留在本机，请更新服务后重试',
    ],
  ],
])

export function createRequests(world: CloudWorld, sessions: Sessions, onExpired: () => void): Requests {
  let lastOperation = 0
  return {
    async apiFetch(path, options) {
      const { method, body, opId } = options ?? {}
      const { session, check } = sessions.watch()
      if (!session) throw failure('NO_SESSION', '未登录云端')
      const headers = {
        Authorization: `Bearer ${session.token}`,
        'X-School-Id': String(session.schoolId ?? ''),
        ...(opId && { 'X-Operation-Id': opId }),
      }
      const reply = await chooseTransport(world)({ path, method: method || 'GET', headers, body })
      // First of all: a 401 for an earlier teacher must not end this one's session.
      check()
      if (reply.status === 401) {
        sessions.clear()
        onExpired()
        throw failure('SESSION_EXPIRED', '云端会话过期，请重新登录')
      }
      const lacking = reply.status === 404 && unsupported.get(path)
      if (lacking) throw failure(...lacking)
      return reply.body()
    },
    makeOpId: (kind) => `pe-cloud-${kind || 'op'}-${world.clock.now()}-${++lastOperation}`,
  }
}
