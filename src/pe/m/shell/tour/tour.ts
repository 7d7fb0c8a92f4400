import { browserEnv } from '../../../../kit/env/browser-env.ts'
import type { Stop } from '../../../../kit/env/env.ts'
import { publish } from '../../../../kit/publish.ts'
import { hasOpenLayer } from '../../../../kit/ui/layers/open-layers.ts'
import { isSeen, runTour } from './run.ts'
import { type TabTour, tabTours } from './steps.ts'

/** A panel that slides in has come to rest by then. */
const SETTLE_MS = 260
const LOOK_AGAIN_MS = 120
const LONGEST_WAIT_MS = 20_000

const { clock, local, page } = browserEnv()
/** Tours whose targets went away: they come back with the next load of the page. */
const brokenOff = new Set<string>()
let finish: Stop | undefined
let looking = false

/** Shows the tour of the open tab when this phone has not seen it, as soon as the tab is drawn. */
function auto(): void {
  if (looking) return
  looking = true
  const begun = clock.monotonic()
  const look = () => {
    const panel = document.querySelector('[data-panel]:not([hidden])')
    const drawn = panel?.firstElementChild && !panel.querySelector('.m-wait')
    if (!drawn && clock.monotonic() - begun < LONGEST_WAIT_MS) {
      clock.after(LOOK_AGAIN_MS, look)
      return
    }
    looking = false
    if (drawn) offer(panel)
  }
  clock.after(SETTLE_MS, look)
}

function offer(panel: Element): void {
  const tour = tabTours.find((other) => other.panel === panel.getAttribute('data-panel'))
  if (!tour || brokenOff.has(tour.key) || local.get(flagOf(tour)) === '1') return
  if (page.visible() && !hasOpenLayer() && !isDriven()) start(tour.key)
}

/** Shows a tour, whether it was seen or not. False when there is nothing to show, or one is under way. */
function start(key: string): boolean {
  const tour = tabTours.find((other) => other.key === key)
  const panel = tour && document.querySelector(`[data-panel="${tour.panel}"]:not([hidden])`)
  if (finish || !panel) return false
  const stops = tour.steps.flatMap(({ find, title, text }) => {
    const target = find(panel)
    return target && isSeen(target) ? [{ target, title, text }] : []
  })
  if (stops.length === 0) return false
  finish = runTour(tour.label, stops, (seen) => {
    finish = undefined
    if (seen) markSeen(tour)
    else brokenOff.add(key)
  })
  return true
}

const flagOf = ({ key }: TabTour) => `pe-m-tour.${key}`

function markSeen(tour: TabTour): void {
  try {
    local.set(flagOf(tour), '1')
  } catch {
    // It is offered once more.
  }
}

/** A script at the controls came for something else, unless it says that it wants to see the tours. */
function isDriven(): boolean {
  const { PE_MT_FORCE_AUTOPLAY } = globalThis as { PE_MT_FORCE_AUTOPLAY?: unknown }
  return navigator.webdriver && PE_MT_FORCE_AUTOPLAY !== true
}

/** Shows teachers around the tabs of the home page, each on its first visit. */
export const PE_MT = publish('PE_MT', {
  version: '1.0',
  auto,
  start,
  close: () => finish?.(),
  isOpen: () => finish !== undefined,
  keys: () => tabTours.map(({ key }) => key),
})
