import type { Env, Stop } from '../../kit/env/env.ts'
import { errorInfo } from './error-classifier.ts'
import { type ApiError, makeApiError } from './errors.ts'

export interface CloudRequest {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  address: string
  headers: Record<string, string>
  /** A JSON text, or a form for a multipart upload. */
  body?: string | FormData | undefined
  waitMs?: number
}

export interface CloudReply {
  status: number
  /** Whether the status is 2xx. */
  ok: boolean
  text: string
  /** The same body as it came; reading it as text has dropped a byte-order mark. */
  bytes: ArrayBuffer
}

export const JSON_HEADERS = { 'Content-Type': 'application/json' }

const WAIT_MS = 10_000
const TIMED_OUT = /time\s*out|timed out|超时|ETIMEDOUT/i

/** The whole reply, whatever its status. Without one in time, body included, it fails with an `ApiError`. */
export async function sendRequest(
  env: Pick<Env, 'fetch' | 'clock'>,
  request: CloudRequest,
): Promise<CloudReply> {
  const { method, address, headers, body = null, waitMs = WAIT_MS } = request
  const hangUp = new AbortController()
  let stopTimer: Stop | undefined
  const late = new Promise<never>((_, reject) => {
    stopTimer = env.clock.after(waitMs, () => {
      reject(new Error('timeout'))
      hangUp.abort()
    })
  })
  const receive = async () => {
    const response = await env.fetch(address, { method, headers, body, signal: hangUp.signal })
    const bytes = await response.arrayBuffer()
    return { status: response.status, ok: response.ok, text: new TextDecoder().decode(bytes), bytes }
  }
  try {
    return await Promise.race([late, receive()])
  } catch (error) {
    throw noReplyError(errorInfo(error).message)
  } finally {
    stopTimer?.()
  }
}

function noReplyError(errMsg: string): ApiError {
  return TIMED_OUT.test(errMsg)
    ? makeApiError('timeout', '网络较慢，请求超时，请稍后重试', { errMsg })
    : makeApiError('network', '网络连接失败，请检查网络后重试', { errMsg })
}
