import type { Env } from '../../../../kit/env/env.ts'
import type { Discovery, HubServices } from '../hub-services.ts'
import type { DiscoveryResult, DiscoverySettings } from '../mhub-api.ts'
import type { PairCandidate } from '../records.ts'
import { validIdentity } from './computer-identity.ts'
import { type Obstacle, refusal } from './discovery-results.ts'

const LIMITS: Readonly<Record<keyof DiscoverySettings, readonly [number, number]>> = {
  concurrency: [1, 64],
  probeTimeoutMs: [20, 5000],
  budgetMs: [100, 60_000],
  cooldownMs: [0, 3_600_000],
}

type Deps = Pick<
  HubServices,
  | 'surroundings'
  | 'epochs'
  | 'scope'
  | 'account'
  | 'pairs'
  | 'bridge'
  | 'digests'
  | 'hello'
  | 'trust'
  | 'witnesses'
  | 'connection'
  | 'config'
  | 'refresh'
  | 'flush'
  | 'pill'
  | 'pairing'
  | 'bus'
>

/** Looks for the paired computer at another address of the local network. It never makes a new pairing. */
export function createDiscovery(env: Pick<Env, 'app' | 'clock' | 'page' | 'random'>, hub: Deps): Discovery {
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

  const finish = (result: DiscoveryResult): DiscoveryResult => {
    running = undefined
    lastResult = result
    lastAt = result.ok ? 0 : env.clock.now()
    note = noteOf(result)
    if (result.ok) hub.config.localOnly = false
    repaint()
    if (result.ok) {
      hub.pill.show('已重新找到电脑，正在核对…', 'ok')
      void resume()
    }
    return result
  }

  const resume = async () => {
    try {
      await hub.config.getConfig()
      await hub.refresh.refreshKnown()
      await hub.flush.flushQueue()
    } catch {
      // The loop goes on with it.
    }
  }

  /** Why no search begins; nothing when one may. */
  const obstacle = (computer: PairCandidate | undefined): Obstacle | undefined => {
    if (!hub.scope.stored() || !hub.epochs.verified) return 'account'
    const saved = hub.pairs.computer()
    if (hub.scope.restrictedRole() || !saved) return 'not-paired'
    if (!hub.epochs.holds(hub.epochs.snapshot())) return 'pair-changing'
    if (computer && (computer.origin !== saved.origin || computer.token !== saved.token)) return 'not-saved'
    if (!validIdentity(saved.computerIdentity) || !env.random.bytes) return 'no-identity'
    const host = new URL(saved.origin).hostname
    return host === 'localhost' || host.startsWith('127.') ? 'loopback' : undefined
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
        if (typeof value === 'number' && value >= least && value <= most) settings[name] = value
      }
      return { ...settings }
    },
    async rediscover({ manual = false, computer } = {}) {
      if (running) return running
      const reason = obstacle(computer)
      if (reason) return refusal(reason)
      if (!manual && resting() && lastResult) return lastResult
      const saved = hub.pairs.computer()
      if (!saved) return refusal('not-paired')
      note = ''
      const operation = hub.epochs.snapshot()
      running = import('./computer-search.ts')
        .then(({ findComputer }) => findComputer(env, hub, settings, saved, operation))
        .catch((): DiscoveryResult => refusal('not-found'))
        .then(finish)
      repaint()
      return running
    },
  }
  hub.bus.on('unreachable', ({ computer }) => {
    if (!running && !resting()) void discovery.rediscover({ computer })
  })
  return discovery
}

function noteOf(result: DiscoveryResult): string {
  if (result.ok) return ''
  if (result.reason === 'storage-source') return result.message
  return result.reason === 'queue-recovery'
    ? '原电脑已找到，待传核对未完成'
    : '暂时没找到电脑，回到同一 Wi‑Fi/热点后会自动重连'
}
