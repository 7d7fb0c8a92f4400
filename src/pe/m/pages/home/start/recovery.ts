import type { Stop } from '../../../../../kit/env/env.ts'
import { hasOpenLayer } from '../../../../../kit/ui/layers/open-layers.ts'
import type { HomeContext } from '../context.ts'
import { configVersion } from './config-version.ts'

export interface Recovery {
  /** Reloads the page for a newer configuration as soon as that disturbs nobody. */
  check(): void
  stop: Stop
}

/** What the page was last reloaded for in this tab. */
const RELOADED_KEY = 'pe-m-home-config-reloaded.v1'

const REST_MS = 60_000
/** Looks that the teacher causes by moving about the page. */
const LEAST_REST_MS = 10_000
const RETRY_MS = 1000

/** Keeps asking whether the computer's configuration has changed, and draws the page anew when it has. */
export function startRecovery(home: HomeContext, busy = () => isBusy(home)): Recovery {
  const { env, hub, panel } = home
  let askedAt = Number.NEGATIVE_INFINITY
  let pending = true
  let checking = false
  let ended = false
  let stopRetry: Stop = () => undefined

  /** Whatever the hub reads it also announces: the answer is dealt with there. */
  function ask(): void {
    if (!env.page.visible()) return
    askedAt = env.clock.monotonic()
    hub.getConfig(true).catch(() => undefined)
  }

  /** Where nothing depends on the computer's news, the phone's battery is worth more. */
  function askWhereItMatters(): void {
    const shown = panel.peek()
    if (shown === 'home' || (shown === 'register' && !busy())) ask()
  }

  function askSoon(): void {
    if (env.clock.monotonic() - askedAt >= LEAST_REST_MS) askWhereItMatters()
  }

  async function check(): Promise<void> {
    stopRetry()
    if (ended || !pending || checking || !env.page.visible()) return
    if (busy()) {
      stopRetry = env.clock.after(RETRY_MS, check)
      return
    }
    pending = false
    checking = true
    try {
      const reason = await reasonToReload(home)
      if (reason && busy()) pending = true
      else if (ended) return
      else if (reason && env.session.get(RELOADED_KEY) !== reason) {
        env.session.set(RELOADED_KEY, reason)
        home.reload()
      }
    } catch {
      // Whoever cannot be confirmed now is asked again after the next look at the computer.
    }
    checking = false
    if (pending) void check()
  }

  function newsAtHand(): void {
    pending = true
    void check()
  }

  const stops = [
    env.clock.every(REST_MS, askWhereItMatters),
    env.page.listen('pe-m-config', newsAtHand),
    env.page.on('visibilitychange', () => {
      askSoon()
      void check()
    }),
    env.page.on('focus', askSoon),
    env.page.on('pageshow', askSoon),
    home.onTab((_, fromHistory) => {
      if (!fromHistory) askSoon()
    }),
  ]
  if (home.fromCopy || home.android) ask()
  void check()
  return {
    check: newsAtHand,
    stop() {
      ended = true
      stopRetry()
      for (const stop of stops) stop()
    },
  }
}

/**
 * Names the configuration that the page should be drawn from instead; nothing when there is none, or when it
 * belongs to another teacher or computer.
 */
async function reasonToReload(home: HomeContext): Promise<string | undefined> {
  const { hub, account, config, destination } = home
  await hub.verifyNativeAccount()
  const pair = await hub.stablePairBinding()
  if (JSON.stringify(pair) !== JSON.stringify(home.pairBinding) || (account && !pair)) return undefined
  const owner = account && hub.verifiedOwner()
  if (owner?.accountId !== account?.accountId || owner?.workspaceId !== account?.workspaceId) return undefined

  const now = account ? hub.draftScope() : ''
  const newest = hub.cachedConfig()
  if (!newest || newest.__local) return undefined
  const version = configVersion(newest)
  if (!config.__local && now === destination && version === configVersion(config)) return undefined
  const missing = home.selected.peek() ? '' : home.unresolvedClass
  return JSON.stringify([owner?.accountId ?? '', owner?.workspaceId ?? '', now, version, missing])
}

/** Whether the teacher is in the middle of something that a new drawing of the page would take away. */
function isBusy({ panel, classListOpen }: Pick<HomeContext, 'panel' | 'classListOpen'>): boolean {
  if (hasOpenLayer() || (panel.peek() === 'register' && classListOpen.peek())) return true
  if (document.activeElement?.matches('input, textarea, select, [contenteditable]')) return true
  const searches = document.querySelectorAll<HTMLInputElement>('.m-search input')
  return [...searches].some((field) => field.value.trim() !== '' && field.getClientRects().length > 0)
}
