/*
 * Asks the phone for its own network addresses, by the app's plugin if there is one and by the
 * bridge otherwise. A failed, late or malformed answer becomes an empty list, so the search can go
 * on with its other candidates.
 */
import type { Env } from '../../../../../kit/env/env.ts'
import type { HubServices } from '../../hub-services.ts'

const ANSWER_MS = 1500

type Deps = Pick<HubServices, 'bridge'>

/** The phone's own addresses in its networks, as the app knows them; none when it can't say. */
export async function localAddresses(
  env: Pick<Env, 'app' | 'clock'>,
  hub: Deps,
): Promise<readonly unknown[]> {
  const plugin = env.app()?.plugins.PeLocalNetwork
  // The plugin call has no time limit of its own here, so this promise bounds it: after 1 500 ms
  // the race yields undefined, and a later answer is ignored.
  const late = new Promise<undefined>((resolve) => env.clock.after(ANSWER_MS, () => resolve(undefined)))
  try {
    const answer = plugin ? plugin.getAddresses().then((reply) => reply?.addresses) : askBridge(hub)
    const addresses = await Promise.race([answer, late])
    return Array.isArray(addresses) ? addresses : []
  } catch {
    return []
  }
}

async function askBridge(hub: Deps): Promise<unknown> {
  const reply = await hub.bridge.ask({ method: 'getLocalNetworkAddresses', waitMs: ANSWER_MS })
  return typeof reply === 'object' && reply['ok'] === true ? reply['addresses'] : []
}
