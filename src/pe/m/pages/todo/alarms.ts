import type { Env } from '../../../../kit/env/env.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { PageEnded, type PageLife } from '../../recording/page-life.ts'
import { isTimed, type TodoItem } from './list.ts'

/** The phone app's plugin; `at` is in milliseconds since the epoch. */
interface LocalNotifications {
  requestPermission(): Promise<{ display: string }>
  pending(): Promise<{ notifications: { id: number }[] }>
  schedule(wish: {
    notifications: { id: number; title: string; body: string; at: number }[]
  }): Promise<unknown>
  cancel(wish: { ids: number[] }): Promise<unknown>
}

/** Reminders on the phone itself. They never show what a to-do says. Failures carry words for the teacher. */
export interface Alarms {
  /** False in a phone's browser. */
  offered(): boolean
  /** Asks for permission and gives a free id for each timed item, 0 for any other. Nothing is set yet. */
  reserve(items: readonly TodoItem[]): Promise<number[]>
  /** Sets those that are not set yet, then does the work. When either fails, no alarm is left. */
  around<T>(items: readonly TodoItem[], ids: readonly number[], work: () => Promise<T>): Promise<T>
}

const ID_RANGE = 2_000_000_000

export function createAlarms(
  env: Pick<Env, 'app' | 'clock' | 'random'>,
  life: Pick<PageLife, 'wait'>,
): Alarms {
  const found = () => {
    const app = env.app()
    return app?.isNative()
      ? (app.plugins['LocalNotifications'] as Partial<LocalNotifications> | undefined)
      : undefined
  }
  const plugin = (): LocalNotifications => {
    const it = found()
    if (!it?.pending || !it.cancel) throw new Error('本机暂不支持定时通知，请改用电脑提醒。')
    return it as LocalNotifications
  }
  const pendingIds = async () => {
    const { notifications } = await life.wait(plugin().pending())
    return new Set(notifications.map(({ id }) => Number(id)))
  }
  const timeOf = ({ date, clock }: TodoItem): number => {
    const at = new Date(`${date}T${clock}`).getTime()
    if (at > env.clock.now()) return at
    throw new Error('手机提醒需要未来时间，请编辑清单或取消勾选。')
  }
  const anyId = () => {
    const bytes = env.random.bytes?.(4)
    const number = bytes
      ? new DataView(bytes.buffer, bytes.byteOffset).getUint32(0)
      : Math.floor(env.random.fraction() * ID_RANGE)
    return (number % ID_RANGE) + 1
  }

  async function set(items: readonly TodoItem[], ids: readonly number[]): Promise<void> {
    const before = await pendingIds()
    const notifications = items.flatMap((item, at) => {
      const id = ids[at]
      if (!id || before.has(id)) return []
      return { id, title: '澜跃待办', body: '有一项待办到时间了，请打开澜跃核对。', at: timeOf(item) }
    })
    if (notifications.length > 0) await life.wait(plugin().schedule({ notifications }))
    const after = await pendingIds()
    if (ids.some((id) => id && !after.has(id))) throw new Error('手机提醒未全部登记，请检查系统通知设置。')
  }

  async function cancel(ids: readonly number[]): Promise<boolean> {
    try {
      await plugin().cancel({ ids: ids.filter(Boolean) })
      return true
    } catch {
      return false
    }
  }

  return {
    offered: () => found() !== undefined,
    async reserve(items) {
      const { display } = await life.wait(plugin().requestPermission())
      if (display !== 'granted')
        throw new Error('尚未允许系统通知。可在系统设置中开启，或取消勾选后使用电脑提醒。')
      const used = await pendingIds()
      return items.map((item) => {
        if (!isTimed(item)) return 0
        let id = anyId()
        while (used.has(id)) id++
        used.add(id)
        return id
      })
    },
    async around(items, ids, work) {
      if (!ids.some(Boolean)) return work()
      try {
        await set(items, ids)
        return await work()
      } catch (error) {
        // The draft keeps the ids, and its own teacher's next visit goes on with them.
        if (error instanceof PageEnded || (await cancel(ids))) throw error
        throw new Error(`${errorText(error, '请稍后再试')} 手机提醒未能撤回，请先核对系统通知。`)
      }
    },
  }
}
