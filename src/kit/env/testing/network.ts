import type { HttpCall, HttpPlugin } from '../app-shell.ts'
import type { Stop } from '../env.ts'
import type { Life } from './life.ts'
import type { Tasks } from './tasks.ts'

/** Real time for an answer; one that takes longer is held back by the test, or waits for the phone's clock. */
const PATIENCE_MS = 3_000

/** One call that a page sent out. */
export interface SentCall {
  /** `fetch` of the page, or `PeHttp` of the phone app. */
  road: 'fetch' | 'app'
  url: string
  method: string
  /** The body as it was handed over: a text from `fetch`, plain data from the app's road. */
  body: unknown
}

/** Each way can take time (milliseconds of the phone's clock), get lost without a word, or fail at once. */
export interface Trouble {
  request?: number | 'lost' | 'failed'
  reply?: number | 'lost' | 'failed'
}

export interface TestNetwork {
  /** Everything that was sent, oldest first, arrived or not. */
  readonly sent: SentCall[]
  /** Asked for each call; without trouble the other side answers at once. */
  trouble: (call: SentCall) => Trouble | undefined
}

export interface OtherSide {
  /** Answers `fetch`; without it there is no network. */
  fetch?: (address: string, init: RequestInit) => Response | Promise<Response>
  /** Answers the app's own road to the network; without it the app has no `PeHttp`. */
  http?: (call: HttpCall) => Reply | Promise<Reply>
}

type Reply = Awaited<ReturnType<HttpPlugin['request']>>

interface Wires {
  network: TestNetwork
  fetchFor(life: Life): (address: string, init?: RequestInit) => Promise<Response>
  /** Nothing when the test hands in nobody who answers on this road. */
  httpFor(life: Life): HttpPlugin | undefined
}

export function createNetwork(
  side: OtherSide,
  tasks: Tasks,
  after: (ms: number, run: () => void) => Stop,
): Wires {
  const network: TestNetwork = { sent: [], trouble: () => undefined }

  async function carry<T>(call: SentCall, answer: () => T | Promise<T>): Promise<T> {
    network.sent.push(call)
    const trouble = network.trouble(call) ?? {}
    await travel(trouble.request)
    const reply = await tasks.watch((async () => answer())(), PATIENCE_MS)
    await travel(trouble.reply)
    return reply
  }

  function travel(way: Trouble['request']): Promise<void> {
    return new Promise((resolve, reject) => {
      if (way === 'failed') reject(new TypeError('Failed to fetch'))
      else if (way === undefined) tasks.soon(resolve)
      else if (way !== 'lost') after(way, resolve)
    })
  }

  return {
    network,
    fetchFor: (life) => (address, init) => {
      life.check()
      const { fetch } = side
      const sent = { road: 'fetch', url: address, method: init?.method ?? 'GET', body: init?.body } as const
      const reply = carry(sent, () => {
        if (!fetch) throw new TypeError('Failed to fetch')
        return fetch(address, init ?? {})
      })
      return life.gate(Promise.race([reply, aborted(init?.signal)]))
    },
    httpFor(life) {
      const { http } = side
      if (!http) return undefined
      return {
        request(call) {
          life.check()
          const sent = { road: 'app', url: call.url, method: call.method, body: call.data } as const
          const late = new Promise<never>((_, reject) => {
            after(call.connectTimeout + call.readTimeout, () => reject(new Error('timeout')))
          })
          return life.gate(Promise.race([carry(sent, () => http(structuredClone(call))), late]))
        },
      }
    },
  }
}

function aborted(signal: AbortSignal | null | undefined): Promise<never> {
  return new Promise((_, reject) => {
    if (signal?.aborted) reject(signal.reason)
    signal?.addEventListener('abort', () => reject(signal.reason), { once: true })
  })
}
