import type { PushBridge } from '../env/app-shell.ts'
import type { Env, Stop } from '../env/env.ts'
import type { Fields } from '../plain-data.ts'

/** A reply or an event of the phone app, parsed and not yet checked. */
export type AppMessage = Fields

export interface AppRequest {
  method: string
  params?: object | undefined
  /** Without it the request waits as long as the page lives. */
  waitMs?: number
  /** Gives up when the app has put another bridge on the page, rather than wait for the old one. */
  endsWithBridge?: boolean
}

/** `refused`: posting threw. */
export type NoReply = 'no bridge' | 'refused' | 'timeout' | 'bridge replaced'

/** Everything that a page says to the phone app over `peAccount`, and hears from it. */
export interface AccountChannel {
  available(): boolean
  /**
   * `done` is called once, unless the request is stopped first; when nothing can be posted, before this
   * returns.
   */
  send(request: AppRequest, done: (reply: AppMessage | NoReply) => void): Stop
  ask(request: AppRequest): Promise<AppMessage | NoReply>
  /** Hears what the app says by itself under this name. */
  onEvent(name: string, listener: (event: AppMessage) => void): Stop
}

export type ChannelEnv = Pick<Env, 'bridge' | 'clock' | 'random'>

/** The event under which a message that is no JSON is heard. */
export const UNREADABLE = 'unreadable message'

/** A script that was built apart counts on its own, from 1 or from another random place. */
const LOWEST_ID = 1_000_000_000

const channels = new WeakMap<ChannelEnv['bridge'], AccountChannel>()

/** The one channel of this page. */
export function accountChannel(env: ChannelEnv): AccountChannel {
  const channel = channels.get(env.bridge) ?? createChannel(env)
  channels.set(env.bridge, channel)
  return channel
}

interface Pending {
  endsWithBridge: boolean
  end(reply: AppMessage | NoReply): void
}

function createChannel(env: ChannelEnv): AccountChannel {
  const pending = new Map<unknown, Pending>()
  const listeners = new Set<(event: AppMessage) => void>()
  const joined = new WeakSet<PushBridge>()
  let lastId = LOWEST_ID + Math.floor(env.random.fraction() * LOWEST_ID)

  /** The bridge has one handler for everybody: whoever stood there before hears all that is not ours alone. */
  function join(): PushBridge | undefined {
    const bridge = env.bridge('peAccount')
    if (!bridge || joined.has(bridge)) return bridge
    const before = bridge.onmessage
    bridge.onmessage = (event) => {
      if (!take(readMessage(event))) apart(() => before?.(event))
    }
    joined.add(bridge)
    for (const call of [...pending.values()]) if (call.endsWithBridge) call.end('bridge replaced')
    return bridge
  }

  function take(message: AppMessage): boolean {
    if ('event' in message) {
      for (const listener of [...listeners]) apart(() => listener(message))
      return false
    }
    const call = pending.get(message['id'])
    call?.end(message)
    return call !== undefined
  }

  const send: AccountChannel['send'] = ({ method, params, waitMs, endsWithBridge = false }, done) => {
    const id = ++lastId
    const stopTimer = waitMs === undefined ? undefined : env.clock.after(waitMs, () => end('timeout'))
    let open = true
    const stop = () => {
      open = false
      stopTimer?.()
      pending.delete(id)
    }
    const end: Pending['end'] = (reply) => {
      if (!open) return
      stop()
      done(reply)
    }
    const post = (): NoReply | undefined => {
      try {
        const bridge = join()
        if (!bridge) return 'no bridge'
        pending.set(id, { endsWithBridge, end })
        bridge.postMessage(JSON.stringify({ id, method, params }))
        return undefined
      } catch {
        return 'refused'
      }
    }
    const failure = post()
    if (failure) end(failure)
    return stop
  }

  return {
    available: () => env.bridge('peAccount') !== undefined,
    send,
    ask: (request) => new Promise((resolve) => send(request, resolve)),
    onEvent(name, listener) {
      const hear = (event: AppMessage) => event['event'] === name && listener(event)
      listeners.add(hear)
      apart(join)
      return () => void listeners.delete(hear)
    },
  }
}

/** Apps hand over a message object with the text in `data`; some the text itself, or what it says. */
function readMessage(event: unknown): AppMessage {
  try {
    const content = (Object(event) as { data?: unknown }).data ?? event
    return Object(typeof content === 'string' ? JSON.parse(content) : content) as AppMessage
  } catch {
    return { event: UNREADABLE }
  }
}

/** One user's failure is no reason for the others to miss a message. */
function apart(run: () => unknown): void {
  try {
    run()
  } catch (error) {
    console.warn('A user of the account bridge failed:', error)
  }
}
