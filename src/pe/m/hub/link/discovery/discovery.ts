/*
 * Decides when a search of the local network may begin, keeps its outcome and lets the page catch
 * up after a success. `rediscover` gets either a search or a refusal from `prepareSearch`, and the
 * result passes through `finish`, which sets note, cooldown and connection label. A search starts
 * by a direct call or by an `unreachable` message on the bus.
 */
import type { Env } from '../../../../../kit/env/env.ts'
import type { HubServices } from '../../hub-services.ts'
import type { DiscoveryResult, DiscoverySettings } from '../../mhub-api.ts'
import type { PairCandidate, PairedComputer } from '../../records.ts'
import { validIdentity } from '../proof/computer-identity.ts'
import type { Discovery } from '../services.ts'
import { findComputer } from './computer-search.ts'
import { type Obstacle, refusal } from './results.ts'

const LIMITS: Readonly<Record<keyof DiscoverySettings, readonly [number, number]>> = {
  concurrency: [1, 64],
  probeTimeoutMs: [20, 5000],
  budgetMs: [100, 60_000],
  cooldownMs: [0, 3_600_000],
}

type World = Pick<Env, 'app' | 'clock' | 'page' | 'random'>

type Deps = Parameters<typeof findComputer>[1] &
  Pick<HubServices, 'scope' | 'config' | 'refresh' | 'flush' | 'connection' | 'pill' | 'bus'>

type Search = (settings: DiscoverySettings) => Promise<DiscoveryResult>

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
  /** On the clock that nobody can set back. */
  let missedAt = Number.NEGATIVE_INFINITY
  let lastResult: DiscoveryResult | undefined
  let note = ''

  // Negative infinity stands for no miss, as the difference is then infinite and never below the
  // cooldown. After a miss at 5 000 and with a cooldown of 60 000, the rest ends at 65 000.
  const resting = () => env.clock.monotonic() - missedAt < settings.cooldownMs
  const repaint = () => hub.connection.set(hub.connection.now().mode)

  const finish = (result: DiscoveryResult, says: string) => {
    // Emptied before the repaint, because the label depends on it; otherwise the text of a running
    // search would stay on the pill.
    running = undefined
    lastResult = result
    // This wall-clock time is only reported by `state`; the cooldown counts with `missedAt`.
    lastAt = result.ok ? 0 : env.clock.now()
    missedAt = result.ok ? Number.NEGATIVE_INFINITY : env.clock.monotonic()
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
        // Both bounds are allowed values. Anything else, NaN included, leaves the setting as it
        // was without an error: `probeTimeoutMs: 10` changes nothing, 20 is taken.
        if (typeof value === 'number' && value >= least && value <= most) settings[name] = value
      }
      return { ...settings }
    },
    async rediscover({ manual = false, computer } = {}) {
      // No await lies between this line and the assignment of `running`, so two calls in a row
      // share one search. Keep it so, or both could start one.
      if (running) return running
      const start = prepareSearch(env, hub, computer)
      // Refusals come before the cooldown and are not stored. They start no rest and don't replace
      // the last result.
      if ('refused' in start) return start.refused
      if (!manual && resting() && lastResult) return lastResult
      note = ''
      // The settings object itself is passed, not a copy, so a `configure` call still reaches a
      // search that is busy preparing.
      running = start.search(settings).then((result) => {
        finish(result, noteOf(result))
        // Not awaited: the caller gets the result while the page is still catching up.
        if (result.ok) void goOn(hub)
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

/** The search for the paired computer, or why none may begin. `failed`: the computer whose request failed. */
function prepareSearch(
  env: World,
  hub: Deps,
  failed: PairCandidate | undefined,
): { search: Search } | { refused: DiscoveryResult } {
  const saved = hub.pairs.computer()
  const reason = obstacle(env, hub, saved, failed)
  if (reason || !saved) return { refused: refusal(reason ?? 'not-paired') }
  const operation = hub.epochs.snapshot()
  // A rejection becomes `not-found` so that `finish` runs in any case. If the promise could
  // reject, `running` would stay set and every later call would get the same failed search.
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
  // The first obstacle that applies is the one reported, so the order sets which message the user
  // sees.
  if (!hub.scope.stored() || !hub.epochs.verified) return 'account'
  if (hub.scope.restrictedRole() || !saved) return 'not-paired'
  // A snapshot that doesn't hold at the moment it is taken means that a change is under way.
  if (!hub.epochs.holds(hub.epochs.snapshot())) return 'pair-changing'
  // A failed request to another origin or with another token says nothing about the saved pairing.
  // Calls that name no failed computer skip this test.
  if (failed && (failed.origin !== saved.origin || failed.token !== saved.token)) return 'not-saved'
  if (!validIdentity(saved.computerIdentity) || !env.random.bytes) return 'no-identity'
  const host = new URL(saved.origin).hostname
  // A computer on the loopback address has no other place in the network to be looked for.
  return host === 'localhost' || host.startsWith('127.') ? 'loopback' : undefined
}

/** What stands beside the connection state until the next search. */
function noteOf(result: DiscoveryResult): string {
  if (result.ok) return ''
  // The message of this reason tells what to do about the record, so it is shown as it is. Reasons
  // other than these two share the general text.
  if (result.reason === 'storage-source') return result.message
  return result.reason === 'queue-recovery'
    ? '原电脑已找到，待传核对未完成'
    : '暂时没找到电脑，回到同一 Wi‑Fi/热点后会自动重连'
}

/** With the computer back, the page catches up. */
async function goOn(hub: Deps): Promise<void> {
  // The three steps run one after the other, and the first that fails skips the rest. The error
  // ends here because `rediscover` doesn't wait for this promise.
  try {
    await hub.config.getConfig()
    await hub.refresh.refreshKnown()
    await hub.flush.flushQueue()
  } catch {
    // The loop goes on with it.
  }
}
