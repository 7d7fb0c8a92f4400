import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import type { ConnectionMode } from '../records.ts'

const TICK_MS = 8000
const PROBE_REST_MS = 30_000
/** Here the computer may be back without any request having noticed. */
const OUT_OF_REACH: readonly ConnectionMode[] = ['offline', 'cached', 'computer-account']

export interface AutoLoop {
  /** Sends what waits and follows its receipts for as long as the page lives; a second call changes nothing. */
  start(): void
  /** Looks whether an unreachable computer is back, at most every half minute. Never fails. */
  probe(now?: number): Promise<boolean>
}

type Deps = Pick<
  HubServices,
  'surroundings' | 'epochs' | 'pairs' | 'connection' | 'config' | 'flush' | 'refresh'
>

export function createAutoLoop(env: Pick<Env, 'clock' | 'page'>, hub: Deps): AutoLoop {
  let started = false
  let probedAt = Number.NEGATIVE_INFINITY

  const tick = ({ probe }: { probe: boolean }) => {
    void hub.flush.flushQueue()
    if (!hub.epochs.verified) return
    hub.refresh.refreshKnown().catch(() => undefined)
    if (probe) void loop.probe()
  }

  const paired = () =>
    hub.surroundings.insideApp() ? hub.pairs.computer() !== null : hub.pairs.token() !== ''

  const loop: AutoLoop = {
    start() {
      if (started) return
      started = true
      env.clock.every(TICK_MS, () => tick({ probe: true }))
      env.page.on('visibilitychange', () => {
        if (env.page.visible()) tick({ probe: false })
      })
    },

    async probe(now = env.clock.now()) {
      // A phone whose clock was set back must not wait until it has caught up.
      const resting = now >= probedAt && now - probedAt < PROBE_REST_MS
      if (!OUT_OF_REACH.includes(hub.connection.now().mode) || !paired() || resting) return false
      probedAt = now
      try {
        await hub.config.getConfig()
        return hub.connection.now().mode === 'connected'
      } catch {
        return false
      }
    },
  }
  return loop
}
