import type { Env } from '../../../kit/env/env.ts'
import type { HelloProbe, HubServices, ReceiptRefresh } from './hub-services.ts'
import { later } from './later.ts'

/** A record is safe on the phone by then: whoever has entered it does not wait for code as well. */
const LONGEST_LOAD_MS = 1000

/** Speaking with a computer. A page opens from what the phone has, and asks the computer once it is drawn. */
export function lateLink(
  env: Env,
  hub: HubServices,
): Pick<HubServices, 'requests' | 'hello' | 'trust' | 'live'> {
  const link = later(
    async () => (await import('./link/computer-link.ts')).createComputerLink(env, hub),
    'throughApp',
    'ownOrigin',
    'probe',
    'trustedOwner',
    'verifyPairIdentity',
    'readConfig',
  )
  const probe: HelloProbe['probe'] = (...asked) => link.probe(...asked).catch(() => false)
  return { requests: link, hello: { probe }, trust: link, live: link }
}

/**
 * Sending records and asking after them. Every page does so as soon as it is drawn, and the code comes then:
 * without the computer it could do nothing, and with the computer it can be fetched.
 */
export function lateDelivery(env: Env, hub: HubServices): Pick<HubServices, 'flush' | 'refresh'> {
  const load = () => import('./outbox/delivery.ts')
  const flush = later(async () => (await load()).createFlush(env, hub), 'flushQueue', 'mayGoNow')
  let asking: ReceiptRefresh | undefined
  const refresh = later(
    async () => {
      const { createReceiptRefresh, noteCommitted } = await load()
      noteCommitted(env, hub)
      asking = createReceiptRefresh(env, hub)
      return asking
    },
    'refresh',
    'refreshKnown',
    'knownThere',
  )
  return {
    flush: {
      flushQueue: () => flush.flushQueue().catch(() => 0),
      mayGoNow: (item) =>
        new Promise((resolve) => {
          const stop = env.clock.after(LONGEST_LOAD_MS, () => resolve(false))
          flush
            .mayGoNow(item)
            .then(resolve, () => resolve(false))
            .finally(stop)
        }),
    },
    refresh: { ...refresh, invalidCount: () => asking?.invalidCount() ?? 0 },
  }
}
