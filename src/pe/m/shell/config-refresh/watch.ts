import type { Env, Stop } from '../../../../kit/env/env.ts'
import type { Fields } from '../../../../kit/plain-data.ts'
import { ownerOfFormScope } from '../../hub/account/owner-scope.ts'
import type { WatchTeacherContext } from '../../hub/account/teacher-context.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { HubConfig } from '../../hub/records.ts'
import { membersText } from './compare.ts'

export interface ConfigNoticeOptions {
  /** Path of the page; the present one unless given. */
  page?: string | undefined
  hub?: NoticeHub | undefined
  /** The empty text when the page may be reloaded now, else why not. */
  guard?: (() => string) | undefined
  reload?: (() => void) | undefined
  /** Asks the computer at once, not only after a minute. */
  checkNow?: boolean | undefined
}

export interface ConfigNoticeHandle {
  /** Asks the computer now. */
  poll(): Promise<void>
  destroy(): void
}

export type NoticeHub = Pick<MHub, 'accountGeneration' | 'draftScope' | 'formScope' | 'getConfig' | 'token'>

export interface ConfigNoticeScreen {
  show(text: string): void
  hide(): void
}

/** What the hub tells of each configuration that it has read. */
interface ReadConfig {
  config: HubConfig
  scope: string
  destination: string
  generation: number
}

const REST_MS = 60_000
const CHANGED = '电脑名单或项目已更新。当前录入保持不变。'
const MEMBERS = ['students', 'classes', 'peClasses', 'fitnessBatches', 'finalBatches', 'entrance']

interface Deps {
  hub: NoticeHub
  watchTeacher: WatchTeacherContext
  screen: ConfigNoticeScreen
}

/**
 * Tells a recording page that the computer's roster or projects are no longer those it was drawn from, and
 * changes nothing of what is being entered. Ends with the teacher or the computer that the page was opened for.
 */
export function watchConfig(
  env: Pick<Env, 'clock' | 'page'>,
  { hub, watchTeacher, screen }: Deps,
  drawnFrom: HubConfig,
  options: ConfigNoticeOptions = {},
): ConfigNoticeHandle & { press(): void } {
  const { page = env.page.address().pathname } = options
  const first = fingerprint(drawnFrom, page)
  let mounted = placeOf(hub)
  let ended = false
  let stopTimer: Stop = () => undefined
  /** The read that is under way; one from before the page rested in the browser's cache does not count. */
  let reading: object | undefined

  const teacher = watchTeacher({ returned: wake, gone: destroy })
  const stops = [
    teacher.stop,
    env.page.listen('pe-m-config', (detail) => {
      const { config, ...read } = detail as ReadConfig
      const ours =
        mounted?.destination === read.destination &&
        ownerOfFormScope(mounted.form) === read.scope &&
        hub.accountGeneration() === read.generation
      if (ours) accept(config)
    }),
    env.page.on('focus', wake),
    env.page.on('visibilitychange', () => (env.page.visible() ? wake() : stopTimer())),
    env.page.on('pagehide', ({ restored }) => {
      if (!restored) return destroy()
      stopTimer()
      reading = undefined
    }),
    env.page.on('pageshow', ({ restored }) => {
      if (restored) wake()
    }),
  ]

  /** False when nothing may be read or shown. A page that is covered for a return check is not judged. */
  function isCurrent(): boolean {
    const now = ended || teacher.state() !== 'same' ? undefined : placeOf(hub)
    if (!now) return false
    mounted ??= now
    if (now.form === mounted.form && now.destination === mounted.destination) return true
    destroy()
    return false
  }

  function wake(): void {
    void poll()
  }

  async function poll(): Promise<void> {
    if (!env.page.visible() || reading || !isCurrent() || !hub.token()) return
    const mine = {}
    reading = mine
    stopTimer()
    try {
      const config = await hub.getConfig(true)
      if (reading === mine) accept(config)
    } catch {
      // The next look comes in a minute.
    }
    if (reading !== mine) return
    reading = undefined
    schedule()
  }

  function schedule(): void {
    stopTimer()
    if (!ended && env.page.visible()) stopTimer = env.clock.after(REST_MS, wake)
  }

  function accept(config: HubConfig): void {
    if (!isCurrent() || !config.ok || config.__local) return
    if (fingerprint(config, page) === first) screen.hide()
    else screen.show(CHANGED)
  }

  function destroy(): void {
    if (ended) return
    ended = true
    reading = undefined
    stopTimer()
    screen.hide()
    for (const stop of stops) stop()
  }

  if (options.checkNow) wake()
  else schedule()
  return {
    poll,
    destroy,
    press() {
      if (!isCurrent()) return
      const reason = options.guard?.()
      if (reason) screen.show(reason.replaceAll('切换班级', '刷新名单'))
      else if (options.reload) options.reload()
      else env.page.reload()
    },
  }
}

/** What a recording page is drawn from, as text. */
export function fingerprint(config: HubConfig, page: string): string {
  const members = /\/fitness(?:\.html)?$/.test(page) ? [...MEMBERS, 'fitnessTasks'] : MEMBERS
  const { fitnessBatches } = config
  const batches = Array.isArray(fitnessBatches) ? fitnessBatches.flatMap(plannedBatch) : fitnessBatches
  return membersText({ ...config, fitnessBatches: batches }, members)
}

/** Without the batches that the computer makes of each day on which the phone itself sends results. */
function plannedBatch(batch: unknown): unknown[] {
  if (typeof batch !== 'object' || batch === null) return [batch]
  const { batch_id, school_year, term, round, locked } = batch as Fields
  if (/^m-\d{4}-\d{2}-\d{2}$/.test(String(batch_id))) return []
  return [[batch_id, school_year, term, round, Boolean(locked)]]
}

/** Whose work the page keeps, and for which computer; nothing while the hub cannot say. */
function placeOf(hub: NoticeHub): { form: string; destination: string } | undefined {
  try {
    return { form: hub.formScope(), destination: hub.draftScope() }
  } catch {
    return undefined
  }
}
