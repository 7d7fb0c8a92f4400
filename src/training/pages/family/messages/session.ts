/*
 * Holds what a parent's message page shows in one signal and runs the calls that change it.
 * Loading links the parent, then reads the message list along with the phone's push state; marking
 * a message and switching push each patch only their part. All three wait for replies, so each
 * notes beforehand which load and parent it belongs to and shows its result only while that still
 * holds. A shared counter, raised whenever the screen is cleared, is what makes a late result drop
 * out.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import { listOf } from '../../../../kit/plain-data.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { asParent } from '../../../api/endpoints/parent.ts'
import type { ApiEnvelope } from '../../../api/envelope.ts'
import type { Current } from '../../../identity/people.ts'
import { succeeded } from '../../../page-kit/replies.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { createWriteSlot } from '../../../page-kit/slots.ts'
import { linkParent, PARENT_SIGN_IN, parentTokenOf } from '../parent-scope.ts'
import { NO_PUSH, type PushStatus, pushReaches, pushServiceOf } from './push-bridge.ts'
import { switchPushOff, switchPushOn } from './push-switch.ts'

export interface ParentNotification {
  id: string | number
  message: string
  createdAt: number | string
  readAt?: number | string | null
}

interface Shown {
  messages: readonly ParentNotification[]
  push: PushStatus
  line: string
  /** Nothing could be read yet: the page is to load again once the phone app has said who the parent is. */
  unreached?: boolean
}

export interface Inbox {
  readonly shown: ReadonlySignal<Shown>
  /** Push is being switched. */
  readonly busy: ReadonlySignal<boolean>
  load(): Promise<void>
  /** Takes the messages off the screen, and drops whatever is under way. */
  clear(): void
  markRead(id: ParentNotification['id']): Promise<void>
  switchPush(): Promise<void>
}

type ListReply = ApiEnvelope<ParentNotification[]> & { pushAvailable?: boolean; pushPlatforms?: string[] }
type Deps = Pick<PageServices, 'env' | 'identity' | 'client' | 'host' | 'overlays' | 'router'>

const PATH = '/parent/notifications'
const NOTHING: Shown = { messages: [], push: NO_PUSH, line: '' }
const CONSENT = {
  title: '开启训练通知',
  content:
    '开启后，极光推送会处理设备通知标识和必要网络信息，用于送达通用训练提醒；不会发送学生姓名、成绩或照片。你可随时关闭。',
  confirmText: '同意开启',
}

export function createInbox(deps: Deps): Inbox {
  const { env, identity, client, overlays } = deps
  const shown = signal(NOTHING)
  const switching = createWriteSlot(() => true)
  // Goes up with each clear, and so with each load. Work that noted an earlier count no longer
  // counts as current.
  let loads = 0

  const options = () => asParent(parentTokenOf(deps))
  const post = async (step: string, body: object) =>
    succeeded(await client.post(`${PATH}/${step}`, body, options()), '操作未完成，请重试')

  function show(change: Partial<Shown>): void {
    // Merges, so fields that the change does not name stay as they are, `unreached` included.
    shown.value = { ...shown.peek(), ...change }
  }

  function clear(): void {
    loads++
    // Replaces the whole value instead of merging, which is also what takes an earlier `unreached`
    // away.
    shown.value = NOTHING
  }

  /** True for as long as this parent looks at this list. */
  function watch(): Current {
    const [load, sameParent] = [loads, identity.watch('parent')]
    return () => load === loads && sameParent()
  }

  async function read(): Promise<Shown> {
    const reply = succeeded(await client.get<ListReply>(PATH, options()), '读取失败，请重试')
    // Push is secondary here: without a service, or when its status fails, the messages are still
    // shown and push counts as not set up.
    const status = pushServiceOf(env)?.status()
    const { configured, enabled } = (await status?.catch(() => undefined)) ?? NO_PUSH
    const messages = listOf(reply.data)
    // An app with push set up still shows as not configured when the cloud cannot push to this
    // kind of phone. `enabled` is passed on as the phone gave it.
    const push = { configured: configured && pushReaches(env, reply), enabled }
    return { messages, push, line: messages.length === 0 ? '暂无消息' : '' }
  }

  async function turnPush(current: Current): Promise<Partial<Shown>> {
    // Fixes the direction of this press before the first wait, whatever is shown by the time the
    // dialog is answered.
    const wasOn = shown.peek().push.enabled
    const service = pushServiceOf(env)
    // Watches the parent alone, not the list: a reload halfway through must not break off a switch
    // that the phone has already begun.
    const sameParent = identity.watch('parent')
    // Only switching on asks for consent. A refusal, or an answer given after the list was
    // cleared, changes nothing.
    if (!wasOn && !((await overlays.confirm(CONSENT)) && current())) return {}
    await (wasOn ? switchPushOff : switchPushOn)({
      service,
      sameParent,
      tellCloud: (step, registrationId) => post(step, { registrationId }),
    })
    if (!current()) return {}
    // Asks the phone again instead of assuming that the switch took effect.
    const push = (await service?.status()) ?? NO_PUSH
    return { push, line: wasOn ? '本机通知已关闭' : '通知服务已登记，送达仍受网络及系统设置影响' }
  }

  return {
    shown,
    busy: switching.busy,
    clear,
    async load() {
      clear()
      const load = loads
      show({ line: '正在读取消息…' })
      const reached = await linkParent(deps)
      // Only the count is compared here, since linking may itself have changed the parent's token.
      if (load !== loads) return
      if (!reached) return show({ line: '暂时没连上家长账号，连上后会自动读取消息。', unreached: true })
      if (!parentTokenOf(deps)) return void env.router.relaunch(PARENT_SIGN_IN)
      // Taken after linking, so that it watches the parent whom the link has settled.
      const current = watch()
      const next = await read().catch((error) => ({ line: failureText(error, '读取失败，请重试') }))
      if (current()) show(next)
    },
    async markRead(id) {
      const current = watch()
      try {
        await post('read', { id })
        const marked = (one: ParentNotification) =>
          one.id === id ? { ...one, readAt: env.clock.now() } : one
        // Marks the messages as they are shown now, so two marks under way at once do not undo
        // each other.
        if (current()) show({ messages: shown.peek().messages.map(marked) })
      } catch {
        if (current()) show({ line: '标记未完成，请重试' })
      }
    },
    async switchPush() {
      const current = watch()
      const outcome = await switching.run(() => turnPush(current))
      if (!outcome || !current()) return
      show(outcome.ok ? outcome.value : { line: failureText(outcome.error, '操作未完成，请重试') })
    },
  }
}
