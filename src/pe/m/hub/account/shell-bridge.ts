import type { PushBridge } from '../../../../kit/env/app-shell.ts'
import type { Env } from '../../../../kit/env/env.ts'
import type { Payload } from '../records.ts'

/** Requests to the app through its account bridge, beside whoever else uses the bridge's one handler. */
export interface ShellBridge {
  available(): boolean
  /** Opens a slot: replies with its id reach the receiver until it is closed. */
  open(receiver: (reply: Readonly<Record<string, unknown>>) => void): BridgeSlot
}

export interface BridgeSlot {
  readonly id: number
  /** Sends {id, method, params}; throws when the bridge refuses. */
  post(method: string, params?: Payload): void
  close(): void
}

export type BridgeMessage = Readonly<Record<string, unknown>>

/** High enough never to meet the small counters of the bridge's other users. */
const FIRST_ID = 1_000_000_000

/**
 * Shares the account bridge's one message handler: replies to open slots are taken, everything else is
 * passed on to whoever stood there before. `onInvalidated` hears that the app withdrew the teacher.
 */
export function createShellBridge(
  env: Pick<Env, 'bridge' | 'random'>,
  onInvalidated: () => void,
): ShellBridge {
  const slots = new Map<unknown, (reply: BridgeMessage) => void>()
  let counter = FIRST_ID + Math.floor(env.random.fraction() * FIRST_ID)
  let known: PushBridge | undefined
  let before: PushBridge['onmessage'] = null

  const dispatch = (event: { data: unknown }) => {
    const message = readMessage(event.data)
    if (message && isInvalidation(message)) onInvalidated()
    const receiver = message && slots.get(message['id'])
    if (receiver) return receiver(message)
    try {
      before?.(event)
    } catch {
      // The handler that stood there before answers for itself.
    }
  }

  return {
    available: () => env.bridge('peAccount') !== undefined,
    open(receiver) {
      const bridge = env.bridge('peAccount')
      if (!bridge) throw new Error('The account bridge is missing')
      if (bridge !== known) {
        known = bridge
        before = bridge.onmessage
        bridge.onmessage = dispatch
      }
      const id = ++counter
      slots.set(id, receiver)
      return {
        id,
        post: (method, params) => bridge.postMessage(JSON.stringify({ id, method, params })),
        close: () => slots.delete(id),
      }
    },
  }
}

function readMessage(data: unknown): BridgeMessage | undefined {
  try {
    const message: unknown = typeof data === 'string' ? JSON.parse(data) : undefined
    return typeof message === 'object' && message !== null ? (message as BridgeMessage) : undefined
  } catch {
    return undefined
  }
}

function isInvalidation(message: BridgeMessage): boolean {
  return message['event'] === 'analysisScopeInvalidated' && Object.keys(message).length === 1
}
