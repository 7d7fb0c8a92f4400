import { isMap, parseJson } from '../../kit/plain-data.ts'
import type { DesktopTrainingLink } from '../identity/desktop-link.ts'
import type { Identity } from '../identity/identity.ts'
import type { AppRole, Current } from '../identity/people.ts'
import type { TrainingEnv } from '../training-env.ts'
import type { ApiEnvelope } from './envelope.ts'
import { asApiError, makeApiError, refusalError } from './errors.ts'
import { isParentUrl, leadsElsewhere, type Query, withQuery } from './paths.ts'
import { resolveSchoolId } from './school-header.ts'
import { type CloudReply, type CloudRequest, JSON_HEADERS, sendRequest } from './transport.ts'

export interface CallOptions {
  /** Fields without a value are left out. */
  params?: Query | undefined
  headers?: Record<string, string>
  /** `text` and `bytes` give the body unread: `client.get<ArrayBuffer>(path, { dataType: 'bytes' })`. */
  dataType?: 'json' | 'text' | 'bytes'
}

/**
 * Calls below `/api`, as the identity in force. Each gives the body of a 2xx reply or fails with an `ApiError`,
 * also when the identity changed meanwhile. No call is ever repeated.
 */
export interface TrainingApiClient {
  get<Reply = ApiEnvelope>(path: string, options?: CallOptions): Promise<Reply>
  post<Reply = ApiEnvelope>(path: string, body?: unknown, options?: CallOptions): Promise<Reply>
  put<Reply = ApiEnvelope>(path: string, body?: unknown, options?: CallOptions): Promise<Reply>
  delete<Reply = ApiEnvelope>(path: string, options?: CallOptions): Promise<Reply>
  /** Counts the calls that may have changed something: what was being read when one ended is out of date. */
  writes(): number
  /** For multipart uploads, and to complete the paths of pictures. */
  uploadBaseUrl(): string
}

export interface ClientDeps {
  env: TrainingEnv
  identity: Identity
  desktop: DesktopTrainingLink
  /** Runs to its end before the caller hears of a 401. */
  onUnauthorized(role: AppRole, current: Current): Promise<void>
}

/** The identity in force when a call began. */
interface Caller {
  role: AppRole
  headers: Record<string, string>
  current: Current
  /** Fails when the caller is another one by now, here or on the desktop workbench. */
  confirm(): Promise<void>
}

export const SIGN_IN_CHANGED = '登录或学校已变化，请返回当前页面核对'

export function createClient({ env, identity, desktop, onUnauthorized }: ClientDeps): TrainingApiClient {
  if (/localhost|127\.0\.0\.1/.test(env.API_BASE)) {
    console.warn(
      'The origin of the cloud was not supplied at build time: devices will not reach the service.',
    )
  }

  let writes = 0

  function callerOf(path: string, { headers = {} }: CallOptions): Caller {
    const role = isParentUrl(path) ? 'parent' : 'teacher'
    const token = identity.tokenStorage.getStorageSync(role === 'parent' ? 'parentToken' : 'authToken')
    if (role === 'teacher' && !token && identity.offline.hasOfflineTrainingSession()) {
      throw makeApiError('offline_session', '当前正在使用本机计时，请联网核对身份后再登记成绩')
    }
    if (role === 'parent' && 'X-Parent-Token' in headers && headers['X-Parent-Token'] !== token) {
      throw makeApiError('context_changed', SIGN_IN_CHANGED)
    }
    const schoolId = resolveSchoolId(identity, path)
    const userId = identity.storedUserId()
    const host = role === 'teacher' ? desktop.desktopTrainingHost() : undefined
    const current = identity.watch(role)
    return {
      role,
      current,
      headers: {
        ...JSON_HEADERS,
        ...headers,
        ...(role === 'teacher' && token && { Authorization: `Bearer ${token}` }),
        ...(schoolId && { 'X-School-Id': schoolId }),
      },
      async confirm() {
        try {
          if (host) await desktop.assertDesktopTrainingAccount(host, userId, schoolId ?? '', current)
          if (!current()) throw new Error(SIGN_IN_CHANGED)
        } catch (error) {
          throw asApiError(error, 'context_changed', SIGN_IN_CHANGED)
        }
      },
    }
  }

  async function call<Reply>(
    method: CloudRequest['method'],
    path: string,
    body: unknown,
    options: CallOptions = {},
  ) {
    try {
      if (leadsElsewhere(path)) throw makeApiError('bad_request', '请求的编号无效，请返回后重试')
      const caller = callerOf(path, options)
      const address = `${env.API_BASE}/api${withQuery(path, options.params)}`
      const request = { method, address, headers: caller.headers, body: JSON.stringify(body) }
      await caller.confirm()
      const reply = await sendRequest(env, request)
      await caller.confirm()
      if (reply.status === 401) await onUnauthorized(caller.role, caller.current)
      return bodyOf(reply, options) as Reply
    } catch (error) {
      throw asApiError(error, 'unknown', '网络错误')
    } finally {
      if (method !== 'GET') writes++
    }
  }

  return {
    get: (path, options) => call('GET', path, undefined, options),
    post: (path, body, options) => call('POST', path, body, options),
    put: (path, body, options) => call('PUT', path, body, options),
    delete: (path, options) => call('DELETE', path, undefined, options),
    writes: () => writes,
    uploadBaseUrl: () => env.API_BASE,
  }
}

function bodyOf({ ok, status, text, bytes }: CloudReply, { dataType }: CallOptions): unknown {
  if (ok && dataType === 'text') return text
  if (ok && dataType === 'bytes') return bytes
  const body = parseJson(text)
  if (!ok) throw refusalError(status, body ?? text)
  if (!isMap(body)) throw makeApiError('unknown', '网络错误', { status, data: text })
  return body
}
