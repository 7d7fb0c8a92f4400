/*
 * Sends JSON requests by two roads: through the app's native HTTP client to a computer, or by
 * fetch to the page's own origin. The app road first proves the computer's identity where there is
 * one to check, and looks at account and pairing again after each wait. Both roads end in
 * `goodReply`, which returns a parsed value or throws. A computer that cannot be reached is also
 * announced on the bus.
 */
import type { HttpPlugin } from '../../../../../kit/env/app-shell.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { parseJson } from '../../../../../kit/plain-data.ts'
import { HubError, UNREACHABLE } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import type { PairCandidate } from '../../records.ts'
import type { Requests } from '../services.ts'
import { appReplyError, browserReplyError, clientError, unreadableReply } from './reply-errors.ts'

const CONNECT_MS = 6000
const READ_MS = 45_000

type Deps = Pick<HubServices, 'surroundings' | 'witnesses' | 'hello' | 'discovery' | 'connection' | 'bus'>

/** Asks for JSON: a good reply, or an error that says what to do. */
export function createRequests(env: Pick<Env, 'app' | 'fetch' | 'clock'>, hub: Deps): Requests {
  const unreachable = (computer: PairCandidate) => {
    hub.bus.send('unreachable', { computer })
    return new HubError(UNREACHABLE, { unreachable: true })
  }

  let absences = 0
  hub.bus.on('scopeChanged', ({ reason }) => {
    if (reason === 'masked') absences += 1
  })

  /** A proof counts only while the teacher stays: during any wait, another device may have taken the address. */
  const prove = async (
    computer: PairCandidate,
    stillTheSame: () => Promise<void>,
    mayLeave?: () => Promise<void>,
  ): Promise<boolean> => {
    await stillTheSame()
    // Counted before `mayLeave`, so an absence during that wait or during the probe voids the
    // proof.
    const before = absences
    await mayLeave?.()
    // Without a witness the caller has had its own proof, which holds as long as nobody has left.
    const doubted = absences > 0 ? computer.computerIdentity : undefined
    const identity = hub.witnesses.loaded(computer)?.computerIdentity ?? doubted
    // With no loaded witness and no absence so far, there is no identity to check and the request
    // passes without a probe.
    const proven =
      !identity || (await hub.hello.probe(computer.origin, identity, hub.discovery.probeTimeoutMs))
    await stillTheSame()
    // If the count went from 2 to 3 meanwhile, everything runs again, `mayLeave` included.
    return absences === before ? proven : prove(computer, stillTheSame, mayLeave)
  }

  return {
    async throughApp({ computer, path, options, headers, stillTheSame }) {
      const http = hub.surroundings.isNative() ? env.app()?.plugins.PeHttp : undefined
      if (!http) throw new HubError('当前环境不支持 APP 内连接，请使用电脑提供的手机网页地址')
      if (!(await prove(computer, stillTheSame, options.mayLeave))) {
        hub.connection.set('offline')
        throw unreachable(computer)
      }
      // Parsed before `onLeaving`, so a malformed body fails before the caller is told that the
      // request is going out.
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
        // A changed pairing takes precedence over the network error, and no computer of an
        // abandoned pairing is announced as unreachable.
        await stillTheSame()
        throw clientError(error) ?? unreachable(computer)
      }
      await stillTheSame()
      return goodReply(reply.status, reply.data, appReplyError)
    },

    async ownOrigin(path, { method = 'GET', headers, body, onLeaving }) {
      onLeaving?.()
      const abort = new AbortController()
      const silent = env.clock.after(CONNECT_MS, () => abort.abort())
      // Both timers start together: headers that arrive after 5 seconds leave 40 for the body, not
      // 45.
      const endless = env.clock.after(READ_MS, () => abort.abort())
      try {
        const reply = await env.fetch(path, {
          method,
          signal: abort.signal,
          ...(headers && { headers }),
          ...(body !== undefined && { body }),
        })
        // The headers are here; from now on only the longer limit applies.
        silent()
        return goodReply(reply.status, await reply.text(), browserReplyError)
      } catch (error) {
        // A browser reports a broken network as a TypeError, in its own English words.
        if (!abort.signal.aborted) throw error instanceof TypeError ? new HubError(UNREACHABLE) : error
        throw new HubError('连接超时：请确认手机连的是与电脑相同的 WiFi，然后下拉刷新重试')
      } finally {
        silent()
        endless()
      }
    },
  }
}

function goodReply(status: number, body: unknown, errorOf: typeof appReplyError): unknown {
  const value = tolerantJson(body)
  // The status is judged first, so a 502 with an unreadable body still reports the 502.
  const error = errorOf(status, value)
  if (error) throw error
  // A good status is not enough: a 204 without data ends here, because callers are promised a
  // value.
  if (value === undefined) throw unreadableReply()
  return value
}

function tolerantJson(body: unknown): unknown {
  // Text is parsed here; a body that is already a value passes through as it is.
  return typeof body === 'string' ? parseJson(body) : body
}
