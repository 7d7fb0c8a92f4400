import type { Env } from '../../../../kit/env/env.ts'
import { createCourier } from './courier.ts'

const TICK_MS = 300_000
/** The last steps of a pairing still change its counters, and would stop a request made at once. */
const AFTER_CONNECTING_MS = 1500

export interface SyncLoop {
  /** Carries boxes between the teacher's computers, as far as there is anything to do. Never fails. */
  tick(): Promise<unknown>
}

type Deps = Parameters<typeof createCourier>[1]

/** Ticks from the first connection on for as long as the page lives. */
export function createSyncLoop(env: Pick<Env, 'clock' | 'page' | 'local'>, hub: Deps): SyncLoop {
  const courier = createCourier(env, hub)
  let installed = false

  const loop: SyncLoop = {
    async tick() {
      try {
        await hub.account.settled()
        return await courier.tick()
      } catch {
        return undefined
      }
    },
  }
  const tick = () => void loop.tick()

  hub.bus.on('connected', ({ fresh }) => {
    if (fresh) env.clock.after(AFTER_CONNECTING_MS, tick)
    if (installed) return
    installed = true
    env.clock.every(TICK_MS, tick)
    env.page.on('visibilitychange', () => {
      if (env.page.visible()) tick()
    })
  })
  return loop
}
