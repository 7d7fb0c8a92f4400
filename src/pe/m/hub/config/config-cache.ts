import { attempt } from '../../../../kit/attempt.ts'
import type { Env } from '../../../../kit/env/env.ts'
import { rememberLast } from '../../../../kit/remember-last.ts'
import type { HubServices } from '../hub-services.ts'
import { PAIR_KEY, readPairing, sameBinding } from '../link/pair-record.ts'
import type { HubConfig, PairBinding, PairCandidate } from '../records.ts'
import { readHubConfig } from './hub-config.ts'
import { offlineCopy } from './offline-copy.ts'

export const SNAPSHOT_KEY = 'pe-m-offline-config.v1'
const BLOCK_KEY = 'pe-m-offline-config-blocked.v1'
const SESSION = {
  config: 'pe-m-config',
  scope: 'pe-m-config-scope',
  owner: 'pe-m-config-owner',
  pair: 'pe-m-config-pair',
} as const

type Deps = Pick<HubServices, 'surroundings' | 'scope' | 'epochs' | 'pairs' | 'witnesses' | 'connection'>

export interface ConfigCache {
  /** The copy that may be shown now, or null; fails only while the pairing's binding is not ready. */
  trusted(): HubConfig | null
  /** Whether the session's copy was read live for this destination and owner. */
  readThisSession(): boolean
  keepForSession(config: HubConfig, scope: string, computer: PairCandidate | null): void
  persistOffline(config: HubConfig, scope: string, computer: PairCandidate): void
  /** The computer refused the phone: neither copy of this pairing counts until a good read. */
  refuse(): void
}

/** Two copies of the configuration: whole for the session, trimmed for the days after. */
export function createConfigCache(env: Pick<Env, 'local' | 'session' | 'page'>, hub: Deps): ConfigCache {
  /** By owner scope; null blocks whatever the pairing. */
  const blocked = new Map<string, PairBinding | null>()
  const readOffline = rememberLast(readSnapshot)
  /** With photos it is megabytes long. Only this page writes it, so it is read once. */
  let session: { config: HubConfig | null } | undefined
  env.page.on('pageshow', ({ restored }) => {
    if (restored) session = undefined
  })

  const bindingNow = (scope: string) =>
    hub.surroundings.insideApp() ? hub.pairs.bindingOf(hub.pairs.computer(), scope) : null

  const isBlocked = (scope: string, binding: PairBinding | null) => {
    const entry = blocked.get(scope)
    if (entry === null || (entry && sameBinding(entry, binding))) return true
    return binding !== null && env.session.get(`${BLOCK_KEY}:${scope}`) === JSON.stringify(binding)
  }

  const readThisSession = () =>
    env.session.get(SESSION.scope) === hub.connection.destination() &&
    (!hub.surroundings.insideApp() || env.session.get(SESSION.owner) === hub.scope.stored())

  const sessionCopy = (binding: PairBinding | null) => {
    const pair = env.session.get(SESSION.pair)
    const samePair = !hub.surroundings.insideApp() || !pair || pair === JSON.stringify(binding)
    if (!samePair || !readThisSession()) return null
    session ??= { config: readHubConfig(JSON.parse(env.session.get(SESSION.config) ?? 'null')) }
    return session.config
  }

  const offlineSnapshot = (binding: PairBinding | null) => {
    if (!binding) return null
    const snapshot = readOffline(env.local.get(hub.scope.ownedKey(SNAPSHOT_KEY)) ?? 'null')
    return sameBinding(snapshot.binding, binding) ? snapshot.config : null
  }

  return {
    readThisSession,
    trusted() {
      hub.witnesses.requireReady()
      try {
        const scope = hub.scope.restrictedRole() ? '' : hub.scope.required()
        const binding = bindingNow(scope)
        if (!scope || isBlocked(scope, binding)) return null
        const copy = sessionCopy(binding) ?? offlineSnapshot(binding)
        if (!copy) return null
        hub.pairs.verifyOwner(copy, scope)
        return copy
      } catch {
        return null
      }
    },

    keepForSession(config, scope, computer) {
      session = undefined
      try {
        env.session.set(SESSION.config, JSON.stringify(config))
        env.session.set(SESSION.scope, hub.connection.destination())
        env.session.set(SESSION.owner, scope)
        if (computer) env.session.set(SESSION.pair, JSON.stringify(hub.pairs.bindingOf(computer, scope)))
        session = { config }
      } catch {
        // Without room for it the next page reads the computer again.
      }
    },

    persistOffline(config, scope, computer) {
      if (!hub.surroundings.insideApp()) return
      try {
        const saved = readPairing(env.local.get(hub.scope.ownedKey(PAIR_KEY)))
        const binding = hub.pairs.bindingOf(saved, scope)
        const copy = offlineCopy(config)
        if (!binding || !copy || !sameBinding(binding, hub.pairs.bindingOf(computer, scope))) return
        const key = hub.scope.ownedKey(SNAPSHOT_KEY)
        const text = JSON.stringify({ binding, config: copy })
        if (env.local.get(key) !== text) env.local.set(key, text)
        if (env.local.get(key) !== text) return
        env.session.remove(`${BLOCK_KEY}:${scope}`)
        const entry = blocked.get(scope)
        if (entry === null || (entry && sameBinding(entry, binding))) blocked.delete(scope)
      } catch {
        // The read has succeeded all the same; only the days without a computer are the poorer.
      }
    },

    refuse() {
      session = undefined
      env.session.remove(SESSION.config)
      if (!hub.surroundings.insideApp()) return
      const scope = hub.scope.stored()
      const binding = bindingNow(scope)
      blocked.set(scope, binding)
      if (scope && binding) attempt(() => env.session.set(`${BLOCK_KEY}:${scope}`, JSON.stringify(binding)))
      attempt(() => {
        const key = hub.scope.ownedKey(SNAPSHOT_KEY)
        attempt(() => env.local.remove(key))
        if (env.local.get(key) !== null) env.local.set(key, '{"invalid":true}')
      })
    },
  }
}

function readSnapshot(text: string): { binding: unknown; config: HubConfig | null } {
  const snapshot = JSON.parse(text) as { binding?: unknown; config?: unknown } | null
  return { binding: snapshot?.binding, config: readHubConfig(snapshot?.config) }
}
