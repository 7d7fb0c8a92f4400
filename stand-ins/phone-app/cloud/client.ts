import type { Cloud } from '../../cloud/index.ts'
import type { Account } from '../account.ts'
import { sendRequest } from '../http-client.ts'
import { Refusal } from '../refusal.ts'

/** The app's own calls to the cloud. Each gives the reply's `data`, or fails with a `Refusal`. */
export interface CloudClient {
  post<Data>(path: string, body: object): Promise<Data>
  /** As the signed-in account. When the cloud knows its session no more, the account has expired. */
  postSigned<Data>(path: string, body: object): Promise<Data>
  /** Ends a session at the cloud, now or when it can be reached again. */
  revoke(token: string | undefined): Promise<void>
  /** True while a sign-out has not reached the cloud; each ask tries again behind the caller. */
  revokePending(): boolean
}

/** Pages wait 8 s for the app, and should hear from it why nothing came. */
const WAIT_MS = 6000

interface Envelope<Data> {
  success?: boolean
  data: Data
  code?: string
  message?: string
}

export function createCloudClient(cloud: Pick<Cloud, 'origin' | 'control'>, account: Account): CloudClient {
  const toRevoke = new Set<string>()

  async function post<Data>(path: string, body: object, token?: string): Promise<Data> {
    account.requireCloud()
    const headers = { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) }
    const call = { url: `${cloud.origin}/api${path}`, method: 'POST', headers, data: body }
    const reply = await sendRequest({ ...call, connectTimeout: WAIT_MS, readTimeout: WAIT_MS }).catch(() => {
      throw new Refusal('NETWORK_UNAVAILABLE')
    })
    const { success, data, code = 'INVALID_RESPONSE', message } = reply.data as Envelope<Data>
    if (success) return data
    throw new Refusal(reply.status === 429 ? 'TRANSPORT_RATE_LIMITED' : code, message)
  }

  async function revokeWaiting(): Promise<void> {
    for (const token of [...toRevoke]) {
      const failure = await post('/app-link/logout', {}, token).catch((error: Refusal) => error)
      if (failure instanceof Refusal && failure.code !== 'AUTH_REQUIRED') return
      toRevoke.delete(token)
    }
  }

  return {
    post,
    async postSigned<Data>(path: string, body: object) {
      const identity = account.identity()
      if (!identity) throw new Refusal('AUTH_REQUIRED')
      // An account that was set by hand has never signed in.
      const token = account.token() ?? account.keepToken(cloud.control.tokenFor(identity))
      return post<Data>(path, body, token).catch((error: Refusal) => {
        if (error.code === 'AUTH_REQUIRED' && account.token() === token) account.expire()
        throw error
      })
    },
    revoke(token) {
      if (token) toRevoke.add(token)
      return revokeWaiting()
    },
    revokePending() {
      void revokeWaiting()
      return toRevoke.size > 0
    },
  }
}
