import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish } from '../../../../kit/publish.ts'
import type { PanelMotion } from '../tab-swipe/motion.ts'
import { startSwipes } from '../tab-swipe/tab-swipe.ts'
import { followBackKey } from './back-key.ts'
import { browserFront, browserHistory } from './browser.ts'
import { followLinks } from './links.ts'
import { createMoves, type TabRenderer } from './moves.ts'
import { pageAddress } from './pages.ts'
import { fadeIn, followScroll } from './scenery.ts'
import { createTrail } from './trail.ts'

/** The pages' own way back. It leads through pages and tabs that the teacher came by, and never out of the app. */
export interface Navigation {
  /** One step back: closes a sheet, or leaves the tab or page; `fallback` where it is not known what came before. */
  back(fallback?: string): void
  /** Call it right before the page opens another one by script. Links do so by themselves. */
  forward(address: string): void
  /** Notes that the home page now shows this panel. */
  tab(panel: string): void
  /**
   * Hands over how the home page shows its panels, and shows the one that this visit stands at. A panel that
   * leads out of the page is no place to return to: hand in `home` first, and leave then.
   */
  home(render: TabRenderer, initialTab: string): void
  /** Plays the change from one panel to the next. */
  transition(from: string, to: string): void
}

/** Nothing on pages that keep no history of their own. */
export const PE_M_NAV = startNavigation()

function startNavigation(): Navigation | undefined {
  const env = browserEnv()
  const { page } = env
  const isOurs = (address: string) => pageAddress(address, page.address()) !== undefined
  if (!isOurs(page.address().href)) return undefined

  const trail = createTrail(env, browserHistory)
  trail.arrive()
  const moves = createMoves({
    clock: env.clock,
    page,
    history: browserHistory,
    trail,
    front: browserFront,
  })
  let motion: PanelMotion | undefined

  const navigation = publish<Navigation>('PE_M_NAV', {
    back: (fallback) => moves.back(fallback),
    forward: trail.forward,
    tab: moves.tab,
    home(render, initialTab) {
      motion ??= startSwipes({ page, busy: moves.moving, change: moves.show })
      moves.home(render, initialTab)
    },
    transition: (from, to) => motion?.enter(from, to),
  })
  followLinks({ forward: trail.forward, back: (address) => moves.back(address, true) })
  page.on('pageshow', ({ restored }) => fadeIn(isOurs(document.referrer), restored))
  followScroll(page)
  page.emit('pe-m-navigation-ready')
  followBackKey(env, () => moves.back())
  return navigation
}
