import type { Clock, PageWorld, Stop } from '../../../../kit/env/env.ts'
import { HOME, isHome, pageAddress } from './pages.ts'
import type { HistoryWorld, Trail } from './trail.ts'

/** Shows a panel of the home page. `fromHistory`: the entry is there already, none must be added. */
export type TabRenderer = (panel: string, fromHistory?: boolean) => void

/** What the way back meets on the page before it leaves it. */
export interface PageFront {
  /** Closes the topmost sheet or dialog; false when there is none. */
  closeTop(): boolean
  /** The page's own back link. */
  backLink(): BackLink | undefined
}

export interface BackLink {
  address: string
  /** Lets the page take the step for itself, as when it goes from one view to another. */
  takesStep(): boolean
}

export interface Moves {
  /** `linkTapped`: the page's back link was tapped and has let the step pass. */
  back(fallback?: string, linkTapped?: boolean): void
  tab(panel: string): void
  home(render: TabRenderer, initialTab: string): void
  /** Has the home page change to a panel, as a tap on its tab does. */
  show(panel: string): void
  /** A step back is under way: nothing else moves until the page has changed. */
  moving(): boolean
}

/** A step that led nowhere, because somebody kept the page open, must not block the way back for good. */
const STEP_MS = 3000

interface Deps {
  clock: Pick<Clock, 'after'>
  page: Pick<PageWorld, 'address' | 'on' | 'open'>
  history: Pick<HistoryWorld, 'goBack' | 'onMove'>
  trail: Trail
  front: PageFront
}

export function createMoves({ clock, page, history, trail, front }: Deps): Moves {
  let render: TabRenderer | undefined
  let step: Stop | undefined

  function beginStep(): void {
    step = clock.after(STEP_MS, endStep)
  }

  function endStep(): void {
    step?.()
    step = undefined
  }

  function backOnHome(): void {
    if (!render || trail.tab() === 'home') return
    trail.markTab('home', false)
    render('home', true)
  }

  page.on('pageshow', endStep)
  history.onMove(() => {
    endStep()
    const tab = trail.tab()
    if (tab) render?.(tab, true)
  })

  return {
    back(fallback, linkTapped = false) {
      if (step || front.closeTop()) return
      const link = front.backLink()
      if (!linkTapped && link?.takesStep()) return
      if (trail.leadsBack()) {
        beginStep()
        history.goBack()
      } else if (isHome(page.address())) backOnHome()
      else {
        const address = fallback || link?.address || HOME
        beginStep()
        page.open(pageAddress(address, page.address()) ? address : HOME, 'replace')
      }
    },
    tab(panel) {
      if (trail.tab() !== panel) trail.pushTab(panel)
    },
    home(renderer, initialTab) {
      render = renderer
      const panel = trail.tab() || initialTab
      if (!trail.tab()) {
        trail.markTab('home', true)
        if (panel !== 'home') trail.pushTab(panel)
      }
      renderer(panel, true)
    },
    show: (panel) => render?.(panel),
    moving: () => step !== undefined,
  }
}
