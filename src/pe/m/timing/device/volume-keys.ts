import type { PushBridge } from '../../../../kit/env/app-shell.ts'
import type { Env } from '../../../../kit/env/env.ts'
import type { StopwatchRemote, VolumeKey } from '../stopwatch/remote.ts'
import { isTyping } from './screen-state.ts'

/** Lends the phone's volume keys, and the J key of a keyboard, to the stopwatch of this page. */
export interface VolumeKeys {
  /** Takes or gives back the keys as the page now stands. Called whenever the stopwatch changes its state. */
  sync(): void
}

const RESYNC_MS = 2000

interface Deps {
  env: Pick<Env, 'bridge' | 'clock' | 'page'>
  stopwatch: Pick<StopwatchRemote, 'remoteTap' | 'remoteVolume'>
  /** Where keys and changes of the focus are heard. */
  keyboard: EventTarget
}

/** Lives as long as the page. `isActive`: the page's timing card can take the keys now. */
export function createVolumeKeys(
  { env, stopwatch, keyboard }: Deps,
  isActive: () => boolean,
  onHint: (text: string) => void = () => {},
): VolumeKeys {
  const { bridge, clock, page } = env
  let heard: PushBridge | undefined
  let counter = 0
  let asked: { id: number; armed: boolean } | undefined
  let unsupported = false

  const wanted = () => page.visible() && isActive()

  function ask(armed: boolean): void {
    const app = bridge('peAccount')
    if (!app || (armed && unsupported)) return
    listenTo(app)
    asked = { id: ++counter, armed }
    try {
      const request = { id: counter, method: 'volumeKeyArm', params: { armed: String(armed) } }
      app.postMessage(JSON.stringify(request))
    } catch {
      asked = undefined
    }
  }

  function sync(): void {
    if (bridge('peAccount') !== heard) asked = undefined
    if (!unsupported && wanted() !== asked?.armed) ask(wanted())
  }

  /** The bridge has one handler for everybody: whoever stood there before hears every message too. */
  function listenTo(app: PushBridge): void {
    if (app === heard) return
    heard = app
    const before = app.onmessage
    try {
      app.onmessage = (event) => {
        hear(readMessage(event))
        try {
          before?.(event)
        } catch {
          // The handler that stood there before answers for itself.
        }
      }
    } catch {
      // The keys stay with the system; the buttons on the screen are enough.
    }
  }

  function hear(message: Record<string, unknown>): void {
    if (message['event'] === 'volumeKey') {
      const { key, action = 'down' } = message
      if (action === 'down' && (key === 'down' || key === 'up') && wanted()) {
        stopwatch.remoteVolume(key satisfies VolumeKey)
      }
      return
    }
    if (!asked || message['event'] !== undefined || message['id'] !== asked.id) return
    if (message['ok'] === true) {
      onHint(
        asked.armed
          ? '音量键已接管：首次任一键开始；减键计次，加键暂停或继续'
          : '点左半区开始或计次；长按右半区结束',
      )
      return
    }
    asked = undefined
    if (message['errorCode'] !== 'UNSUPPORTED') return
    unsupported = true
    onHint('此设备不支持音量键计次，请用屏幕「计次」按钮')
  }

  function release(): void {
    ask(false)
    asked = undefined
  }

  keyboard.addEventListener('keydown', (event) => {
    const { key, repeat, target } = event as KeyboardEvent
    if (key?.toLowerCase() !== 'j' || repeat || isTyping(target)) return
    if (isActive() && stopwatch.remoteTap()) event.preventDefault()
  })
  keyboard.addEventListener('focusin', sync)
  keyboard.addEventListener('focusout', () => clock.after(0, sync))
  page.on('visibilitychange', () => (page.visible() ? sync() : release()))
  page.on('pagehide', release)
  clock.every(RESYNC_MS, sync)
  sync()
  return { sync }
}

function readMessage(event: unknown): Record<string, unknown> {
  try {
    const { data } = Object(event) as { data?: unknown }
    const content = typeof event === 'string' ? event : typeof data === 'string' ? data : event
    const message: unknown = typeof content === 'string' ? JSON.parse(content) : content
    return Object(message) as Record<string, unknown>
  } catch {
    return {}
  }
}
