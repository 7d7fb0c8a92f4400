/*
 * Carries one request to the cloud, through the app's HTTP plugin or through `fetch`, and gives
 * both the same form of reply. `chooseTransport` picks the road, `written` builds the address,
 * headers and JSON text, and `inTime` ends the wait after 20 seconds. The status is not judged
 * here: a 401 or 404 resolves like a 200, and the caller decides what it means.
 */
import { CLOUD_API } from '../../kit/cloud-api.ts'
import type { HttpPlugin } from '../../kit/env/app-shell.ts'
import type { Clock, Env } from '../../kit/env/env.ts'
import { fieldsOf } from '../../kit/plain-data.ts'
import { type ApiEnvelope, failure } from './envelope.ts'
import type { CloudWorld } from './world.ts'

export interface CloudRequest {
  /** Below `/api`. */
  path: string
  method: string
  /** Beside the content type. */
  headers?: Record<string, string>
  body?: unknown
}

export interface CloudReply {
  status: number
  /** Throws for a body that is no JSON. */
  body(): ApiEnvelope
}

/** Gives a reply of any status; rejects as the platform does when none came. */
export type Transport = (request: CloudRequest) => Promise<CloudReply>

const WAIT_MS = 20_000

/** The app's road where there is one, else the page's own. Throws `NO_FETCH` without either. */
export function chooseTransport(world: CloudWorld): Transport {
  const shell = world.app()
  const plugin = shell?.isNative() ? shell.plugins.PeHttp : undefined
  if (plugin?.request) return appTransport(plugin, world.clock)
  if (world.fetch) return pageTransport(world.fetch, world.clock)
  throw failure('NO_FETCH', '环境不支持网络请求')
}

export function pageTransport(fetch: Env['fetch'], clock: Clock): Transport {
  return (request) =>
    inTime(clock, async (signal) => {
      const { url, method, headers, text } = written(request)
      const response = await fetch(url, { method, headers, signal, ...(text && { body: text }) })
      // Read within the time limit but parsed later, in `body()`, so a caller can act on the
      // status of a reply that is no JSON.
      const body = await response.text()
      return { status: response.status, body: () => fieldsOf(JSON.parse(body)) }
    })
}

function appTransport(plugin: HttpPlugin, clock: Clock): Transport {
  return (request) =>
    inTime(clock, async () => {
      const { url, method, headers, text } = written(request)
      const { status, data } = await plugin
        .request({
          url,
          method,
          headers,
          ...(text && { data: JSON.parse(text) }),
          responseType: 'json',
          connectTimeout: WAIT_MS,
          readTimeout: WAIT_MS,
          disableRedirects: true,
        })
        .catch(replyInFailure)
      return { status, body: () => fieldsOf(data) }
    })
}

/** Some apps reject every reply outside 2xx. */
function replyInFailure(error: unknown): { status: number; data: unknown } {
  // A positive status means that an answer did come, so the error becomes a reply; without one it
  // is thrown on. Text that cannot be parsed becomes `{}`, which saves the status.
  const { status, data } = fieldsOf(error)
  if (typeof status !== 'number' || status <= 0) throw error
  try {
    return { status, data: typeof data === 'string' ? JSON.parse(data) : data }
  } catch {
    return { status, data: {} }
  }
}

/**
 * The content type is set after the caller's headers and wins over one of the same name. A null
 * body is sent as none.
 */
function written({ path, method, headers, body }: CloudRequest) {
  return {
    url: `${CLOUD_API}/api${path}`,
    method,
    headers: { ...headers, 'Content-Type': 'application/json' },
    text: body === undefined || body === null ? undefined : JSON.stringify(body),
  }
}

function inTime(clock: Clock, send: (signal: AbortSignal) => Promise<CloudReply>): Promise<CloudReply> {
  const sending = new AbortController()
  return new Promise((resolve, reject) => {
    // Rejecting before the abort gives the caller this TypeError and not the abort error of
    // `fetch`. The app's road takes no signal, so a reply after the limit finds the promise
    // settled and is ignored.
    const stop = clock.after(WAIT_MS, () => {
      reject(new TypeError('Network request timed out'))
      sending.abort()
    })
    send(sending.signal).then(resolve, reject).finally(stop)
  })
}
