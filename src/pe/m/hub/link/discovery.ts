/*
 * Runs one search for the paired computer at a time and remembers how the last one ended. The
 * steps of the search sit in a module that is imported when `rediscover` first needs it; settings,
 * cooldown and note are kept here. An `unreachable` message on the bus starts a search too, unless
 * one is running or the cooldown after a miss still lasts.
 */
import { UNREACHABLE } from '../hub-error.ts'
import type { Discovery, HubServices } from '../hub-services.ts'
import type { DiscoveryResult, DiscoverySettings } from '../mhub-api.ts'
import type { Deps as SearchDeps, World } from './search-steps.ts'

const LIMITS: Readonly<Record<keyof DiscoverySettings, readonly [number, number]>> = {
  concurrency: [1, 64],
  probeTimeoutMs: [20, 5000],
  budgetMs: [100, 60_000],
  cooldownMs: [0, 3_600_000],
}

type Deps = SearchDeps & Pick<HubServices, 'connection' | 'pill' | 'bus'>

/** Looks for the paired computer at another address of the local network. It never makes a new pairing. */
export function createDiscovery(env: World, hub: Deps): Discovery {
  const settings: DiscoverySettings = {
    concurrency: 32,
    probeTimeoutMs: 800,
    budgetMs: 20_000,
    cooldownMs: 60_000,
  }
  let running: Promise<DiscoveryResult> | undefined
  let lastAt = 0
  let lastResult: DiscoveryResult | undefined
  let note = ''

  const resting = () => lastAt > 0 && env.clock.now() - lastAt < settings.cooldownMs
  const repaint = () => hub.connection.set(hub.connection.now().mode)

  const finish = (result: DiscoveryResult, says: string) => {
    running = undefined
    lastResult = result
    // Zero means that there is no miss to rest from, so after a success the next search may start
    // at once.
    lastAt = result.ok ? 0 : env.clock.now()
    note = says
    if (result.ok) hub.config.localOnly = false
    repaint()
    if (result.ok) hub.pill.show('已重新找到电脑，正在核对…', 'ok')
  }

  const discovery: Discovery = {
    running: () => running !== undefined,
    note: () => note,
    clearNote() {
      note = ''
    },
    get probeTimeoutMs() {
      return settings.probeTimeoutMs
    },
    state: () => ({ running: running !== undefined, lastAt, ok: lastResult?.ok === true, note }),
    configure(options) {
      for (const name of Object.keys(LIMITS) as (keyof DiscoverySettings)[]) {
        const value = options[name]
        const [least, most] = LIMITS[name]
        // A value outside its range is ignored, not clamped: `concurrency: 65` leaves the old
        // setting, while 64 is taken.
        if (typeof value === 'number' && value >= least && value <= most) settings[name] = value
      }
      return { ...settings }
    },
    async rediscover({ manual = false, computer } = {}) {
      if (running) return running
      let steps: typeof import('./search-steps.ts')
      try {
        steps = await import('./search-steps.ts')
      } catch {
        // A failed import is not stored as a result, so it starts no cooldown.
        return { ok: false, reason: 'not-found', message: UNREACHABLE }
      }
      // Asked a second time because another call may have started a search while the import was
      // awaited.
      if (running) return running
      const start = steps.prepareSearch(env, hub, computer)
      if ('refused' in start) return start.refused
      // An automatic call during the cooldown gets the last result again. With 60 000 ms, a call
      // 45 000 ms after a miss starts nothing; a manual call goes ahead regardless.
      if (!manual && resting() && lastResult) return lastResult
      note = ''
      running = start.search(settings).then((result) => {
        finish(result, steps.noteOf(result))
        if (result.ok) void steps.goOn(hub)
        return result
      })
      repaint()
      return running
    },
  }
  hub.bus.on('unreachable', ({ computer }) => {
    if (!running && !resting()) void discovery.rediscover({ computer })
  })
  return discovery
}
