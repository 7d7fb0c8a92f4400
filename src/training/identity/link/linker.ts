/*
 * Runs one link attempt at a time, through the desktop host if there is one and otherwise through
 * the phone app, and turns the outcome into the shared link state. Callers who arrive during an
 * attempt get its promise. An outcome is published only if no sign-out has begun since the attempt
 * started. A transient failure or an offline session starts the recovery, which calls the same
 * link function with `force`.
 */
import type { DesktopHost } from '../desktop-link.ts'
import type { Current } from '../people.ts'
import { type Attempt, failed, type Link, type LinkDeps, type LinkResult } from './deps.ts'
import type { OfflineGrant } from './offline-grant.ts'
import { createRecovery, type Recovery } from './recovery.ts'
import { isOfflineRoute, isTransient } from './status.ts'
import { linkThroughApp } from './through-app.ts'

/**
 * After a failure, calls without `force` get 'network' at once for this long. With a failure at
 * 50_000, a call at 59_999 is turned away and one at 60_000 links.
 */
const REST_MS = 10_000

/** One link at a time, through whichever host there is, and what its outcome means for the link state. */
export function createLinker(deps: LinkDeps, grant: OfflineGrant): { link: Link; recovery: Recovery } {
  const { env, desktop, appLink, app, status } = deps
  let inFlight: Promise<LinkResult> | undefined
  let failedAt = Number.NEGATIVE_INFINITY

  const link: Link = async (force = false, returnTo) => {
    const workbench = desktop.desktopTrainingHost()
    if (!workbench && !app.available()) return failed('no_bridge')
    if (status.signedOut) return failed('signed_out')
    if (returnTo) remember(returnTo)
    // The destination was remembered just before, so a caller who joins a running attempt can
    // still change it. `force` skips the rest, not this.
    if (inFlight) return inFlight
    if (!force && env.clock.now() - failedAt < REST_MS) return failed('network')

    const current = status.watch()
    inFlight = (workbench ? linkThroughDesktop(deps, workbench, current) : throughApp(current))
      .catch(() => failed('exchange_failed'))
      .then((result) => {
        // Cleared before publishing, because status listeners run synchronously: one that links
        // again must start a new attempt, not receive the finished one.
        inFlight = undefined
        if (!result.ok) failedAt = env.clock.now()
        if (current()) publish(result)
        return result
      })
    const { phase, returnTo: remembered } = status.state.peek()
    if (!remembered) remember(appLink.currentInternalRoute())
    // An offline or retrying phase stays as it is, so repeated attempts in the background don't
    // flip the views to 'linking' each time.
    if (phase !== 'offline' && phase !== 'retrying') status.set({ phase: 'linking', reason: undefined })
    return inFlight
  }
  const recovery = createRecovery(deps, link)

  function throughApp(current: Current): Promise<LinkResult> {
    // An attempt someone asked for may leave the page at will; one the recovery makes by itself
    // must ask its guard or the route.
    const attempt: Attempt = { current, mayLeave: () => !recovery.stepping() || recovery.mayLeave() }
    return linkThroughApp(deps, grant, attempt).catch(() => {
      // The fallback can come back ok with an offline session, and an ok result does not set this
      // time further up. Setting it here keeps the rest in force in that case too.
      failedAt = env.clock.now()
      return grant.fallBack(attempt)
    })
  }

  /** The stopwatch is where one waits for the link, not where one wanted to go. */
  function remember(route: string): void {
    const { returnTo } = status.state.peek()
    if (route !== returnTo && !(returnTo && isOfflineRoute(route))) status.set({ returnTo: route })
  }

  function publish(result: LinkResult): void {
    if (!result.ok) {
      status.set({ phase: isTransient(result.reason) ? 'retrying' : 'blocked', reason: result.reason })
      if (isTransient(result.reason)) recovery.start()
    } else if (result.offline) {
      status.set({ phase: 'offline', reason: 'network' })
      recovery.start()
    } else if (recovery.stepping()) {
      // `linkAgain` in the recovery is still waiting for this result and decides itself whether to
      // leave the page. The destination and the recovery therefore stay until it has done so.
      status.set({ phase: 'online', reason: undefined })
    } else {
      status.set({ phase: 'online', reason: undefined, returnTo: null })
      recovery.stop()
    }
  }

  return { link, recovery }
}

async function linkThroughDesktop(
  { desktop, api, vault, session }: LinkDeps,
  workbench: DesktopHost,
  current: Current,
): Promise<LinkResult> {
  const exchange = await desktop.exchangeDesktopTraining(workbench, api.appLinkApi.nativeH5Exchange, current)
  // The exchange comes first, so a failed one leaves the vault open. The vault then closes before
  // the new teacher's session is saved.
  await vault.closeTrainingStorage()
  if (!current()) return failed('signed_out')
  await session.persistTeacherExchange(exchange, current)
  return { ok: true }
}
