/*
 * Offers two routes for a JSON request: through the app's HTTP plugin to a paired computer, or by
 * fetch from the page. Both call onLeaving just before sending and turn a bad status into an error
 * before they hand out parsed JSON. The app route calls stillTheSame around its waits; the result
 * is not used, so that callback can stop a request only by throwing.
 */
import type { HttpPlugin } from '../../../../kit/env/app-shell.ts'
import type { Env } from '../../../../kit/env/env.ts'
import { HubError, UNREACHABLE } from '../hub-error.ts'
import type { HubServices, Requests } from '../hub-services.ts'
import type { PairCandidate } from '../records.ts'
import { appReplyError, browserReplyError, clientError } from './reply-errors.ts'

const CONNECT_MS = 6000
const READ_MS = 45_000

type Deps = Pick<HubServices, 'surroundings' | 'witnesses' | 'hello' | 'discovery' | 'connection' | 'bus'>

/** Asks for JSON: a good reply, or an error that says what to do. */
export function createRequests(env: Pick<Env, 'app' | 'fetch' | 'clock'>, hub: Deps): Requests {
  const unreachable = (computer: PairCandidate) => {
    hub.bus.send('unreachable', { computer })
    return new HubError(UNREACHABLE, { unreachable: true })
  }

  return {
    async throughApp({ computer, path, options, headers, stillTheSame }) {
      const http = hub.surroundings.isNative() ? env.app()?.plugins.PeHttp : undefined
      if (!http) throw new HubError('当前环境不支持 APP 内连接，请使用电脑提供的手机网页地址')
      await stillTheSame()
      const witness = hub.witnesses.loaded(computer)
      // A computer with a loaded witness must answer the probe before headers and body go to it;
      // one without a witness is asked directly.
      const proven =
        !witness ||
        (await hub.hello.probe(computer.origin, witness.computerIdentity, hub.discovery.probeTimeoutMs))
      await stillTheSame()
      if (!proven) {
        hub.connection.set('offline')
        throw unreachable(computer)
      }
      // Parsed before onLeaving, so a malformed body fails while the request still counts as not
      // sent.
      const data = options.body === undefined ? undefined : (JSON.parse(options.body) as unknown)
      options.onLeaving?.()
      let reply: Awaited<ReturnType<HttpPlugin['request']>>
      try {
        reply = await http.request({
          url: computer.origin + path,
          method: options.method ?? 'GET',
          headers,
          ...(data !== undefined && { data }),
          responseType: 'json',
          connectTimeout: CONNECT_MS,
          readTimeout: READ_MS,
          disableRedirects: true,
        })
      } catch (error) {
        // Comes first so that no 'unreachable' goes out for a computer that is no longer the one
        // in use.
        await stillTheSame()
        throw clientError(error) ?? unreachable(computer)
      }
      await stillTheSame()
      const error = appReplyError(reply.status, tolerantJson(reply.data))
      if (error) throw error
      return typeof reply.data === 'string' ? JSON.parse(reply.data) : reply.data
    },

    async ownOrigin(path, { method = 'GET', headers, body, onLeaving }) {
      onLeaving?.()
      const abort = new AbortController()
      // The first timer limits the wait for the reply's head, the second the whole exchange. A
      // head after 2 s and a body that takes 20 s pass; a head after 7 s does not.
      const silent = env.clock.after(CONNECT_MS, () => abort.abort())
      const endless = env.clock.after(READ_MS, () => abort.abort())
      try {
        const reply = await env.fetch(path, {
          method,
          signal: abort.signal,
          ...(headers && { headers }),
          ...(body !== undefined && { body }),
        })
        silent()
        const text = await reply.text()
        const error = browserReplyError(reply.status, tolerantJson(text))
        if (error) throw error
        return JSON.parse(text) as unknown
      } catch (error) {
        // Only the two timers abort, so any other error, such as one made from the status, passes
        // unchanged.
        if (!abort.signal.aborted) throw error
        throw new HubError('连接超时：请确认手机连的是与电脑相同的 WiFi，然后下拉刷新重试')
      } finally {
        silent()
        endless()
      }
    },
  }
}

/**
 * Lets an error page in HTML be judged by its status, where a plain parse would throw and hide it.
 */
function tolerantJson(body: unknown): unknown {
  if (typeof body !== 'string') return body
  try {
    return JSON.parse(body)
  } catch {
    return undefined
  }
}
