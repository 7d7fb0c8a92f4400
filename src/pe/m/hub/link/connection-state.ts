/*
 * Keeps the page's connection state and turns it into texts for the pill and for queued records.
 * `set` changes the mode and tells the pill, the outbox and, once connected, the bus; `reset`
 * changes the state silently. A destination made of origin and token hash tells whether a record
 * belongs to the computer paired now.
 */
import { fnv1a } from '../../../../kit/bytes/fnv1a.ts'
import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import type { Connection, ConnectionMode, SubmitResult } from '../records.ts'
import type { ConnectionState } from './services.ts'

const LABELS: Readonly<Record<ConnectionMode, string>> = {
  connecting: '连接中',
  connected: '已连接电脑',
  cached: '离线名单',
  local: '只在手机登记',
  auth: '请重新配对',
  'computer-account': '请先在电脑登录教师账号',
  offline: '连接失败',
}

const SEARCHED: readonly ConnectionMode[] = ['offline', 'cached', 'connecting']
const NOTED: readonly ConnectionMode[] = ['offline', 'cached']

type Deps = Pick<
  HubServices,
  'surroundings' | 'pairs' | 'witnesses' | 'transport' | 'discovery' | 'pill' | 'outbox' | 'bus'
>

/** How this page stands with the computer, and under which key its records are filed. */
export function createConnectionState(env: Pick<Env, 'page'>, hub: Deps): ConnectionState {
  let state: Connection = { mode: 'connecting', label: LABELS.connecting }

  const connection: ConnectionState = {
    now: () => ({ ...state }),
    set(mode) {
      // Worked out before the state is replaced. The `connected` message also goes out when the
      // mode was already `connected`, and this flag lets listeners tell the two apart.
      const fresh = state.mode !== mode
      // Without this, the note of an old search would come back with the next `offline` or
      // `cached` label.
      if (mode === 'connected') hub.discovery.clearNote()
      // Refused now, the page asks anew before it works with the computer again.
      if (mode === 'auth') hub.transport.setNetworkPair(undefined)
      state = { mode, label: labelOf(mode, hub.discovery.running(), hub.discovery.note()) }
      hub.pill.show(state.label, mode === 'connected' ? 'ok' : '')
      hub.outbox.announce('connection', 0)
      if (mode === 'connected') hub.bus.send('connected', { fresh })
    },
    reset() {
      state = { mode: 'local', label: '本机模式' }
    },
    destinationOf: ({ origin, token }) => `${origin}:${fnv1a(token).toString(16)}`,
    destination() {
      // Throws while the storage record is not ready, so nothing is filed under a computed key
      // when the binding may name another destination.
      hub.witnesses.requireReady()
      const computer = hub.pairs.computer()
      if (computer) return computer.storageBinding?.destination ?? connection.destinationOf(computer)
      const token = hub.pairs.token()
      return token ? connection.destinationOf({ origin: env.page.address().origin, token }) : 'local'
    },
    queuedText(subject, reply) {
      const current = connection.destination()
      return whereItStands(subject || '记录', reply ?? {}, current, state.mode)
    },
  }
  hub.bus.on('scopeChanged', ({ reason, hadOwner }) => {
    if (reason === 'replaced' || (reason === 'cleared' && hadOwner)) connection.reset()
  })
  return connection
}

function labelOf(mode: ConnectionMode, searching: boolean, note: string): string {
  const label = Object.hasOwn(LABELS, mode) ? LABELS[mode] : LABELS.connecting
  // The mode itself does not change during a search, only its label. A note N after the search
  // turns `offline` into "连接失败 · N", while `auth` or `local` never carry one.
  if (searching) return SEARCHED.includes(mode) ? '正在寻找电脑…' : label
  return note && NOTED.includes(mode) ? `${label} · ${note}` : label
}

function whereItStands(subject: string, reply: SubmitResult, current: string, mode: ConnectionMode): string {
  // A reply without a destination, or with an empty one, counts as meant for the current
  // destination.
  const destination = reply.destination || current
  const here = destination === current
  // The order of the cases matters: flags in the reply win over the page's mode, and a missing
  // computer account wins over `auth`. The mode counts only for a record bound for the current
  // computer. With mode `auth`, an unflagged record for another computer therefore gets the text
  // about going back to that one.
  if (
    reply.computerAccountRequired ||
    (!reply.auth && destination !== 'local' && here && mode === 'computer-account')
  ) {
    return `电脑端尚未确认教师账号和学校，${subject}已保存在手机里，还没发出；请先在原电脑登录教师账号并选择学校，然后重试`
  }
  if (reply.auth || (destination !== 'local' && here && mode === 'auth')) {
    return `电脑连接已过期，${subject}已保存在手机里，还没发出；请先查看原来的电脑，重新配对不会自动转送`
  }
  if (destination === 'local') return `${subject}已保存在手机里；连接电脑后再发送，不会自动记到电脑成绩册`
  if (!here) return `${subject}已保存在手机里；连回原来的电脑后可补发，重新配对不会转移旧记录`
  return mode === 'connected'
    ? `${subject}已保存在手机里，等待发送到电脑，可继续下一位`
    : `${subject}已存手机，恢复连接后自动补传`
}
