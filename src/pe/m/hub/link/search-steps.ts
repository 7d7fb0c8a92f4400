/*
 * Decides whether the saved computer may be searched for, runs that search, and words its outcome
 * for the page. The pairing is read once and checked for obstacles; the same record and the epoch
 * snapshot taken with it then go into the search, so both date from the preparation. A search that
 * throws ends as an ordinary refusal. Once the computer is back, the page's config, receipts and
 * queue are brought up to date in turn.
 */
import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import type { DiscoveryResult, DiscoverySettings } from '../mhub-api.ts'
import type { PairCandidate, PairedComputer } from '../records.ts'
import { validIdentity } from './computer-identity.ts'
import { findComputer } from './computer-search.ts'
import { type Obstacle, refusal } from './discovery-results.ts'

export type World = Pick<Env, 'app' | 'clock' | 'page' | 'random'>

export type Deps = Parameters<typeof findComputer>[1] &
  Pick<HubServices, 'scope' | 'config' | 'refresh' | 'flush'>

type Search = (settings: DiscoverySettings) => Promise<DiscoveryResult>

/** The search for the paired computer, or why none may begin. `failed`: the computer whose request failed. */
export function prepareSearch(
  env: World,
  hub: Deps,
  failed: PairCandidate | undefined,
): { search: Search } | { refused: DiscoveryResult } {
  const saved = hub.pairs.computer()
  const reason = obstacle(env, hub, saved, failed)
  // A missing pairing has already produced a reason in `obstacle`, so the fallback is there for
  // the type checker.
  if (reason || !saved) return { refused: refusal(reason ?? 'not-paired') }
  const operation = hub.epochs.snapshot()
  return {
    search: (settings) =>
      findComputer(env, hub, settings, saved, operation).catch(() => refusal('not-found')),
  }
}

function obstacle(
  env: World,
  hub: Deps,
  saved: PairedComputer | null,
  failed: PairCandidate | undefined,
): Obstacle | undefined {
  if (!hub.scope.stored() || !hub.epochs.verified) return 'account'
  if (hub.scope.restrictedRole() || !saved) return 'not-paired'
  // Even a snapshot taken this instant may not hold; that counts as a pairing in the middle of
  // changing.
  if (!hub.epochs.holds(hub.epochs.snapshot())) return 'pair-changing'
  // Origin and token must both match: the same computer under another token is not the saved
  // pairing.
  if (failed && (failed.origin !== saved.origin || failed.token !== saved.token)) return 'not-saved'
  if (!validIdentity(saved.computerIdentity) || !env.random.bytes) return 'no-identity'
  const host = new URL(saved.origin).hostname
  return host === 'localhost' || host.startsWith('127.') ? 'loopback' : undefined
}

/** What stands beside the connection state until the next search. */
export function noteOf(result: DiscoveryResult): string {
  if (result.ok) return ''
  if (result.reason === 'storage-source') return result.message
  return result.reason === 'queue-recovery'
    ? '原电脑已找到，待传核对未完成'
    : '暂时没找到电脑，回到同一 Wi‑Fi/热点后会自动重连'
}

/** With the computer back, the page catches up. */
export async function goOn(hub: Deps): Promise<void> {
  try {
    // Each step waits for the one before, and a failure skips the rest.
    await hub.config.getConfig()
    await hub.refresh.refreshKnown()
    await hub.flush.flushQueue()
  } catch {
    // The loop goes on with it.
  }
}
