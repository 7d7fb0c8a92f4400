import { type AppMessage, accountChannel, type NoReply } from '../../../../kit/account/channel.ts'
import type { PushBridge } from '../../../../kit/env/app-shell.ts'
import type { Env, Stop } from '../../../../kit/env/env.ts'
import type { StopwatchRemote, VolumeKey } from '../stopwatch/remote.ts'
import { isTyping } from './screen-state.ts'

/** Lends the phone's volume keys, and the J key of a keyboard, to the stopwatch of this page. */
export interface VolumeKeys {
  /** Takes or gives back the keys as the page now stands. Called whenever the stopwatch changes its state. */
  sync(): void
  /** Asks again whatever was asked last: the app gives the keys back by itself while it is away. */
  renew(): void
}

/** The line under the stopwatch: at first, and after each answer of the app. */
export interface KeyHints {
  first: string
  taken: string
  /** Without it the line stays as it is. */
  givenBack?: string
  unsupported: string
}

export const RUN_HINTS: KeyHints = {
  first: '安卓音量键：首次任一键开始；计时中减键计次、加键暂停或继续',
  taken: '音量键已接管：首次任一键开始；减键计次，加键暂停或继续',
  givenBack: '点左半区开始或计次；长按右半区结束',
  unsupported: '此设备不支持音量键计次，请用屏幕「计次」按钮',
}

export const FITNESS_HINTS: KeyHints = {
  first: '安卓首次按任一音量键开始；计时中减键计次、加键暂停/继续',
  taken: '首次按任一音量键开始；计时中减键计次、加键暂停/继续；也可点屏幕',
  unsupported: '此设备不支持音量键计次，请用屏幕“计次”按钮；电脑浏览器也可按 J 键',
}

/** What a page hears of the keys. */
export interface KeyNews {
  hints?: KeyHints | undefined
  onHint?: ((text: string) => void) | undefined
  /** What to write beside the keys while the app has confirmed that they are the stopwatch's; else empty. */
  onTip?: ((text: string) => void) | undefined
  /** The app has refused them. Said once until it agrees; it is asked again meanwhile. */
  onNotice?: ((text: string) => void) | undefined
}

const RESYNC_MS = 2000
const TIP = '减键计次 · 加键暂停/继续'

interface Deps {
  env: Pick<Env, 'bridge' | 'clock' | 'page' | 'random'>
  stopwatch: Pick<StopwatchRemote, 'remoteTap' | 'remoteVolume'>
  /** Where keys and changes of the focus are heard. */
  keyboard: EventTarget
}

/** Lives as long as the page. `isActive`: the page's timing card can take the keys now. */
export function createVolumeKeys(
  { env, stopwatch, keyboard }: Deps,
  isActive: () => boolean,
  { hints = RUN_HINTS, onHint, onTip, onNotice }: KeyNews = {},
): VolumeKeys {
  const { bridge, clock, page } = env
  const channel = accountChannel(env)
  let asked: { armed: boolean; of: PushBridge } | undefined
  let dropReply: Stop | undefined
  let unsupported = false
  let refusalSaid = false

  const wanted = () => page.visible() && isActive()

  function ask(armed: boolean): void {
    const app = bridge('peAccount')
    if (!app || (armed && unsupported)) return
    if (!armed) onTip?.('')
    dropReply?.()
    asked = { armed, of: app }
    const request = { method: 'volumeKeyArm', params: { armed: String(armed) } }
    dropReply = channel.send(request, (reply) => hearReply(armed, reply))
  }

  function sync(): void {
    const app = bridge('peAccount')
    if (app !== asked?.of) asked = undefined
    // Asking whether the card can take the keys lays the page out.
    if (app && !unsupported && wanted() !== asked?.armed) ask(wanted())
  }

  function hearKey({ key, action = 'down' }: AppMessage): void {
    if (action === 'down' && (key === 'down' || key === 'up') && wanted()) {
      stopwatch.remoteVolume(key satisfies VolumeKey)
    }
  }

  function hearReply(armed: boolean, reply: AppMessage | NoReply): void {
    if (!asked) return
    if (typeof reply === 'string') {
      asked = undefined
      onTip?.('')
    } else if (reply['ok'] === true) agreed(armed)
    else refused(armed, reply['errorCode'])
  }

  function agreed(armed: boolean): void {
    refusalSaid = false
    const hint = armed ? hints.taken : hints.givenBack
    if (hint) onHint?.(hint)
    onTip?.(armed ? TIP : '')
  }

  function refused(armed: boolean, code: unknown): void {
    asked = undefined
    onTip?.('')
    if (code === 'UNSUPPORTED') {
      unsupported = true
      onHint?.(hints.unsupported)
    } else if (armed && !refusalSaid) {
      refusalSaid = true
      console.warn('The app refused the volume keys:', code)
      onNotice?.('音量键未接管：请用屏幕按钮或 J 键计次')
    }
  }

  function release(): void {
    ask(false)
    asked = undefined
  }

  channel.onEvent('volumeKey', hearKey)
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
  return {
    sync,
    renew() {
      asked = undefined
      sync()
    },
  }
}
