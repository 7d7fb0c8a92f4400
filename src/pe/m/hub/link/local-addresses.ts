/*
 * Asks the app's plugin or, without it, the bridge. Silence for 1500 ms, a refusal or a reply that
 * is no array becomes an empty list, and whichever answer comes first settles the promise.
 */
import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'

const ANSWER_MS = 1500

/** The phone's own addresses in its networks, as the app knows them; none when it can't say. */
export function localAddresses(
  env: Pick<Env, 'app' | 'clock'>,
  hub: Pick<HubServices, 'bridge'>,
): Promise<readonly unknown[]> {
  return new Promise((resolve) => {
    const answer = (addresses: unknown) => {
      late()
      resolve(Array.isArray(addresses) ? addresses : [])
    }
    const late = env.clock.after(ANSWER_MS, () => answer([]))
    const plugin = env.app()?.plugins.PeLocalNetwork
    if (plugin) {
      plugin.getAddresses().then(
        (reply) => answer(reply?.addresses),
        () => answer([]),
      )
      return
    }
    if (!hub.bridge.available()) return answer([])
    const slot = hub.bridge.open((reply) => {
      slot.close()
      answer(reply['ok'] === true ? reply['addresses'] : [])
    })
    // The answer timer leaves the slot open, so a silent bridge needs this one. It also runs after
    // a reply, when close is called again.
    env.clock.after(ANSWER_MS, slot.close)
    try {
      slot.post('getLocalNetworkAddresses')
    } catch {
      answer([])
    }
  })
}
