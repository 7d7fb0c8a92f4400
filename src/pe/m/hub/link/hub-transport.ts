/*
 * Sends requests to the paired computer or, without a pairing, by the browser's fetch, and gives
 * back parsed JSON or throws. `fetchJSON` takes a snapshot of the epochs, has the network pair
 * verified if it isn't current, sends, and confirms the snapshot before the caller sees a reply.
 * `computerRequest` uses the app's HTTP plugin and has its own guard, which compares the
 * circumstances before sending and after the answer. `networkPair` holds the operation for which
 * the verification counts.
 */
import type { HttpPlugin } from '../../../../kit/env/app-shell.ts'
import type { Env } from '../../../../kit/env/env.ts'
import { errorFlags, HubError } from '../hub-error.ts'
import type { HubRequest, HubServices, HubTransport } from '../hub-services.ts'
import type { PairCandidate, PairOperation } from '../records.ts'
import { appReplyError, browserReplyError, clientError } from './reply-errors.ts'

const CONNECT_MS = 6000
const READ_MS = 45_000

const CHANGED = '电脑连接或账号已切换，配对状态已变化，旧请求已停止，原件仍保留'
const UNREACHABLE =
  '暂时连不上教学电脑。请确认手机和电脑连接同一网络，并在电脑开启“手机登记”。原有记录仍保存在本机。'

type Deps = Pick<
  HubServices,
  | 'surroundings'
  | 'epochs'
  | 'scope'
  | 'pairs'
  | 'account'
  | 'witnesses'
  | 'hello'
  | 'discovery'
  | 'connection'
  | 'config'
  | 'bus'
>

/** Every request to a computer: a good JSON reply, or an error that says what to do. */
export function createHubTransport(env: Pick<Env, 'app' | 'fetch' | 'clock'>, hub: Deps): HubTransport {
  let networkPair: PairOperation | undefined
  hub.bus.on('scopeChanged', ({ reason }) => {
    if (reason !== 'masked') networkPair = undefined
  })

  /** What a request began with; it is compared whole when the reply is there. */
  const circumstances = ({ origin, token }: PairCandidate) => {
    const { accountGeneration, pairGeneration, storageGeneration, connecting } = hub.epochs
    // Inside the app the raw pairing text is compared as well, so a change to the stored pairing
    // counts even if origin and token stay the same.
    const saved = hub.surroundings.insideApp() ? hub.pairs.rawText() : null
    const counters = [accountGeneration, pairGeneration, storageGeneration, connecting]
    return JSON.stringify([hub.scope.stored(), ...counters, saved, origin, token])
  }

  const computerRequest: HubTransport['computerRequest'] = async (computer, path, options = {}) => {
    const http = hub.surroundings.isNative() ? env.app()?.plugins.PeHttp : undefined
    if (!http) throw new HubError('当前环境不支持 APP 内连接，请使用电脑提供的手机网页地址')
    const began = circumstances(computer)
    const witness = hub.witnesses.loaded(computer)
    const stillTheSame = async () => {
      await hub.account.settled()
      // If the circumstances can't be read any more, `now` stays undefined. That equals no JSON
      // text, so the request stops as it does after any other change.
      let now: string | undefined
      try {
        now = circumstances(computer)
      } catch {
        // The account is gone, and with it what the request began with.
      }
      if (now !== began) throw new HubError(CHANGED, { pairChanged: true })
    }

    // An address in a local network can pass to another device, so the known identity is probed
    // before the token goes out. Without a loaded record there is no identity to ask for, and the
    // probe is skipped.
    const proven =
      !witness ||
      (await hub.hello.probe(computer.origin, witness.computerIdentity, hub.discovery.probeTimeoutMs))
    // Must come before the probe's result is used: a failed probe for an abandoned pairing would
    // otherwise mark the current connection as offline.
    await stillTheSame()
    if (!proven) {
      hub.connection.set('offline')
      throw unreachable(computer)
    }
    // Parsed before `onLeaving`, so a body that is no JSON throws while nothing has been announced
    // or sent. An error after `onLeaving` may mean that the request has already reached the
    // computer.
    const data = options.body === undefined ? undefined : (JSON.parse(options.body) as unknown)
    options.onLeaving?.()
    let reply: Awaited<ReturnType<HttpPlugin['request']>>
    try {
      reply = await http.request({
        url: computer.origin + path,
        method: options.method ?? 'GET',
        headers: withToken(options.headers, computer.token),
        ...(data !== undefined && { data }),
        responseType: 'json',
        connectTimeout: CONNECT_MS,
        readTimeout: READ_MS,
        disableRedirects: true,
      })
    } catch (error) {
      // A changed account or pairing takes precedence over the network error, and no `unreachable`
      // message goes out for a computer that is no longer the current one.
      await stillTheSame()
      throw clientError(error) ?? unreachable(computer)
    }
    await stillTheSame()
    // The body is parsed leniently here, so a reply that is no JSON can still be judged by its
    // status. Only a reply without an error is parsed strictly below, where broken text throws.
    const error = appReplyError(reply.status, tolerantJson(reply.data))
    if (error) throw error
    return typeof reply.data === 'string' ? JSON.parse(reply.data) : reply.data
  }

  const unreachable = (computer: PairCandidate) => {
    // Besides making the error, this sends the message that can start a search of the network, so
    // call it only for a request that really failed.
    hub.bus.send('unreachable', { computer })
    return new HubError(UNREACHABLE, { unreachable: true })
  }

  const browserRequest = async (path: string, { method = 'GET', headers, body, onLeaving }: HubRequest) => {
    onLeaving?.()
    const abort = new AbortController()
    // Both timers start together and abort the same request. The reply must begin within 6 000 ms
    // and be read to its end within 45 000 ms; a body that takes ten seconds passes, because the
    // first timer is stopped once the reply has begun.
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
      // Only the two timers abort this signal, so an aborted one means a timeout. Other errors go
      // on unchanged.
      if (!abort.signal.aborted) throw error
      throw new HubError('连接超时：请确认手机连的是与电脑相同的 WiFi，然后下拉刷新重试')
    } finally {
      silent()
      endless()
    }
  }

  const transport: HubTransport = {
    computerRequest,
    async fetchJSON(path, options = {}, networkChecked = false) {
      const computer = hub.pairs.computer()
      hub.witnesses.requireReady()
      const operation = hub.epochs.snapshot()
      hub.epochs.require(operation)
      if (!computer) {
        const reply = await browserRequest(path, options)
        await hub.epochs.confirm(operation)
        return reply
      }
      if (!networkChecked && !transport.networkPairCurrent()) {
        await transport.ensureNetworkPairVerified()
        // The verification takes time, so the snapshot is confirmed again before the request goes
        // out.
        await hub.epochs.confirm(operation)
      }
      try {
        const reply = await computerRequest(computer, path, options)
        await hub.epochs.confirm(operation)
        return reply
      } catch (error) {
        // An error with `pairChanged` already says that the request is obsolete. For other
        // failures the confirmation comes first, and if it throws, its error replaces the original
        // one.
        if (!errorFlags(error).pairChanged) await hub.epochs.confirm(operation)
        throw error
      }
    },
    // Writes into the object the caller passed and returns that same object.
    authHeaders: (headers = {}) => Object.assign(headers, withToken(undefined, hub.pairs.token())),
    networkPairCurrent: () => hub.epochs.holds(networkPair),
    setNetworkPair(operation) {
      networkPair = operation
    },
    async ensureNetworkPairVerified() {
      if (!hub.surroundings.insideApp() || !hub.pairs.computer() || transport.networkPairCurrent()) return
      // The return value is not used: what counts is whether `setNetworkPair` has been given an
      // operation that holds by the time this ends. If not, the request must not go on.
      await hub.config.getConfig(true, true)
      if (transport.networkPairCurrent()) return
      const message = '当前电脑设备身份未核对，请重新连接；原件仍保留'
      throw new HubError(message, { storageBindingUnavailable: true })
    },
  }
  return transport
}

/** The caller's headers, of which none may stand in for the token. */
function withToken(headers: Record<string, string> | undefined, token: string): Record<string, string> {
  // Header names ignore case, so they are compared in lower case; otherwise a caller's differently
  // written token header would stand beside the real one.
  const own = Object.entries(headers ?? {}).filter(
    ([name]) => !['x-pe-hub-token', 'content-type'].includes(name.toLowerCase()),
  )
  return { ...Object.fromEntries(own), 'X-PE-Hub-Token': token, 'Content-Type': 'application/json' }
}

function tolerantJson(body: unknown): unknown {
  if (typeof body !== 'string') return body
  try {
    return JSON.parse(body)
  } catch {
    // Undefined stands for a body that can't be parsed, so the status can be judged without an
    // exception from here.
    return undefined
  }
}
