import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import type { Gate } from './account-gate.ts'

const HOME_PATH = '/pe/m/index.html'

/** How the page is hidden until the teacher is confirmed again. */
export interface GuardScreen {
  /** Covers the page; `again` runs when the teacher presses the button. */
  cover(again: () => void): void
  uncover(): void
  /** The page has an embedded report of its own, which may take the focus without anybody leaving. */
  hasOwnReport(): boolean
  focusInOwnReport(): boolean
}

type Deps = Pick<HubServices, 'surroundings' | 'scope' | 'bus'>

/**
 * Whenever the teacher may have left the page, hides it until the app confirms who is there: the same
 * teacher goes on where the page stood, for another one the page starts afresh.
 */
export function guardReturns(
  env: Pick<Env, 'page' | 'clock' | 'app'>,
  hub: Deps,
  gate: Gate,
  screen: GuardScreen,
): void {
  let running = false
  let queued = false
  /** Whose page is covered; empty once that teacher was dropped or replaced, which other checks may do. */
  let coveredFor: string | undefined

  const inApp = (act: () => void) => () => {
    if (hub.surroundings.insideApp()) act()
  }
  const mask = inApp(() => gate.mask())
  const check = inApp(() => void checkReturn())

  const checkReturn = async () => {
    if (!gate.returnPending() || !env.page.visible()) return
    if (running) {
      queued = true
      return
    }
    running = true
    gate.beginReturn()
    try {
      const home = env.page.address().pathname === HOME_PATH && env.app()?.platform() === 'android'
      await gate.verifyNativeAccount(home ? 'navigation' : true)
      if (!coveredFor || hub.scope.stored() !== coveredFor) env.page.reload()
      else if (!gate.returnPending()) {
        coveredFor = undefined
        screen.uncover()
        gate.endReturn()
        hub.bus.send('sameTeacher', {})
      }
    } catch {
      env.page.reload()
    } finally {
      running = false
    }
    if (queued) {
      queued = false
      check()
    }
  }

  hub.bus.on('scopeChanged', ({ reason }) => {
    if (reason !== 'masked') {
      if (coveredFor !== undefined) coveredFor = ''
      return
    }
    coveredFor ??= hub.scope.stored()
    screen.cover(again)
  })
  const again = () => {
    gate.expectReturn()
    check()
  }
  const onNextTurn = (act: () => void) => env.clock.after(0, act)
  env.page.on(
    'blur',
    inApp(() => {
      if (!screen.hasOwnReport()) return mask()
      onNextTurn(() => {
        if (!screen.focusInOwnReport()) mask()
      })
    }),
  )
  env.page.on('focus', () => onNextTurn(check))
  env.page.on('pagehide', mask)
  env.page.on('pageshow', ({ restored }) => {
    if (!restored) return
    // WebKit tells first that the page is visible, and a mask would cancel the check that this began.
    if (!running && !gate.returnPending()) mask()
    check()
  })
  env.page.on('visibilitychange', () => (env.page.visible() ? check() : mask()))
  // Whoever left while the page was loading was never seen to leave.
  if (!env.page.visible()) mask()
}
