import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'

const FIXED_VIEWPORT =
  'width=device-width, initial-scale=1.0, maximum-scale=1.0, user-scalable=no, viewport-fit=cover'

/** Two fingers on a page for entries mean two runners, not a zoom. */
export function fixViewport(page: Document | undefined): void {
  page?.querySelector('meta[name="viewport"]')?.setAttribute('content', FIXED_VIEWPORT)
}

/** Inside the app the pairing code has no business in an address, which histories and pictures keep. */
export function hidePairingCode(env: Pick<Env, 'page'>, hub: Pick<HubServices, 'surroundings'>): void {
  if (!hub.surroundings.insideApp()) return
  const address = env.page.address()
  if (!address.searchParams.has('t')) return
  address.searchParams.delete('t')
  try {
    env.page.rewriteAddress(address.href)
  } catch {
    // A page without a history of its own keeps its address.
  }
}

type Deps = Pick<HubServices, 'connection' | 'pairs' | 'config'>

/** The system's word on the network: losing it is believed at once, having it back is checked first. */
export function followNetwork(env: Pick<Env, 'page'>, hub: Deps): void {
  env.page.on('offline', () => {
    if (hub.connection.now().mode === 'connected') hub.connection.set('offline')
  })
  env.page.on('online', () => {
    if (hub.connection.now().mode !== 'offline' || !hub.pairs.token()) return
    hub.config.getConfig().catch(() => undefined)
  })
}
