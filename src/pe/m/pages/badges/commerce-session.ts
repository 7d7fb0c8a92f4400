import { fieldsOf, textOf } from '../../../../kit/plain-data.ts'
import type { TeamCloud } from '../../../team-cloud/create-team-cloud.ts'
import { failure, failureOf } from '../../../team-cloud/envelope.ts'
import type { RequestOptions } from '../../../team-cloud/requests.ts'

/** Requests on the teacher's cloud session. Each gives the reply's `data`, or rejects with a code and a message. */
export interface CommerceSession {
  /** With `allowAcquire` the app is asked to vouch for a session where there is none. Never rejects. */
  ensure(allowAcquire?: boolean): Promise<'ready' | 'no-session' | 'expired'>
  apiFetch(path: string, options?: RequestOptions): Promise<unknown>
  get(path: string): Promise<unknown>
  post(path: string, body?: object): Promise<unknown>
  noSessionHint(): string
}

export function createCommerceSession(cloud: TeamCloud): CommerceSession {
  const apiFetch: CommerceSession['apiFetch'] = async (path, options = {}) => {
    const body = await cloud._apiFetch(path, options).catch((error: unknown) => {
      const { code, message } = fieldsOf(error)
      throw typeof code === 'string' ? error : failure('NETWORK_UNAVAILABLE', textOf(message))
    })
    if (body.success === true) return body.data
    throw failureOf(body, 'COMMERCE_NOT_READY', '')
  }

  return {
    async ensure(allowAcquire) {
      if (cloud.hasCloudSession()) return 'ready'
      if (allowAcquire === false) return 'no-session'
      try {
        await cloud.acquireNativeSession()
        return 'ready'
      } catch (error) {
        return fieldsOf(error)['code'] === 'SESSION_EXPIRED' ? 'expired' : 'no-session'
      }
    },
    apiFetch,
    get: (path) => apiFetch(path, { method: 'GET' }),
    post: (path, body) => apiFetch(path, { method: 'POST', body: body ?? {} }),
    noSessionHint: () => '还没登录云端账号。登录后，这里会显示你的徽章；本页其他功能不受影响。',
  }
}
