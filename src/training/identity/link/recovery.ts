/*
 * Repeats the link on a timer, and at once when the page comes online or into view. An attempt by
 * itself needs a visible page that may be left; otherwise the timer is set again. Each finished
 * attempt arms the next one unless the recovery was stopped, and `running` lets callers share the
 * attempt under way. The attempt count lives in the link status and is reset by stopping.
 */
import type { Stop } from '../../../kit/env/env.ts'
import type { Current } from '../people.ts'
import { type Link, type LinkDeps, outlastsLink } from './deps.ts'
import { isOfflineRoute, isTransient, OFFLINE_ROUTE } from './status.ts'

/** Links again by itself, ever more slowly, until the link is online or the host refuses for good. */
export interface Recovery {
  start(): void
  stop(): void
  retryNow(): Promise<void>
  /** Whether one of its own attempts is under way. */
  stepping(): boolean
  mayLeave(): boolean
  setGuard(mayLeave: Current | null | undefined): void
}

/**
 * Indexed by the attempts already made: 3 s before the first, 20 s before the fourth, and from the
 * fifth on the longest wait.
 */
const BACK_OFF_MS = [3000, 6000, 12_000, 20_000]
const LONGEST_WAIT_MS = 30_000

export function createRecovery(deps: LinkDeps, link: Link): Recovery {
  const { env, identity, appLink, status } = deps
  const onOfflineRoute = () => isOfflineRoute(appLink.currentInternalRoute())
  let guard: Current | null | undefined
  let recovering = false
  let stepping = false
  let running = Promise.resolve()
  let stopTimer: Stop | undefined

  function mayLeave(): boolean {
    try {
      // A guard set by a page decides alone. Without one, any route but the offline one may be
      // left.
      return guard ? guard() : !onOfflineRoute()
    } catch {
      // A guard that throws counts as a no, so that its page is not taken away.
      return false
    }
  }

  function arm(): void {
    if (!recovering) return
    const waitMs = BACK_OFF_MS[status.state.peek().attempt] ?? LONGEST_WAIT_MS
    // The old timer goes first, so there is one at most, however often this is called.
    stopTimer?.()
    stopTimer = env.clock.after(waitMs, stepByItself)
    status.set({ nextRetryAt: env.clock.now() + waitMs })
  }

  function start(): void {
    if (recovering || status.signedOut) return
    recovering = true
    arm()
  }

  function stop(): void {
    recovering = false
    stopTimer?.()
    status.set({ attempt: 0, nextRetryAt: null })
  }

  function stepByItself(): void {
    if (!recovering || stepping) return
    if (env.page.visible() && mayLeave()) void step()
    else arm()
  }

  function step(): Promise<void> {
    // Hands out the running attempt instead of starting a second one beside it.
    if (!recovering || stepping) return running
    stepping = true
    // The catch keeps `running` from ever rejecting, which `retryNow` relies on when it waits for
    // an earlier attempt.
    running = linkAgain()
      .catch((error) => console.warn('An attempt to link again failed:', error))
      .finally(() => {
        stepping = false
        arm()
      })
    return running
  }

  async function linkAgain(): Promise<void> {
    // Read before linking, because `link` fills an empty destination with the current route. Null
    // here means nobody wanted to go elsewhere, and no relaunch follows.
    const { returnTo, attempt } = status.state.peek()
    stopTimer?.()
    status.set({ attempt: attempt + 1, nextRetryAt: null })
    const wasOffline = identity.offline.hasOfflineTrainingSession()
    const result = await link(true)
    if (!recovering) return
    if (!result.ok) {
      if (!isTransient(result.reason)) stop()
    } else if (result.offline) {
      // Goes to the offline route only when the session has just become offline, not again at each
      // later attempt.
      if (!wasOffline && mayLeave() && !onOfflineRoute()) env.router.relaunch(OFFLINE_ROUTE)
    } else if (mayLeave()) {
      stop()
      status.set({ returnTo: null })
      if (returnTo && !outlastsLink(deps, result)) env.router.relaunch(returnTo)
    }
  }

  env.page.on('online', stepByItself)
  env.page.on('visibilitychange', () => env.page.visible() && stepByItself())

  return {
    start,
    stop,
    stepping: () => stepping,
    mayLeave,
    setGuard(next) {
      guard = next
    },
    async retryNow() {
      start()
      // Waits out an attempt under way, since `step` would otherwise return that one and the tap
      // would bring no fresh try.
      await running
      await step()
    },
  }
}
