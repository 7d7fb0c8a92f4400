/*
 * Follows one finger over the home page and changes the tab when its path is level and long
 * enough. A touch starts as a mere candidate, is recognised once the rules tell it from scrolling,
 * and from then on drags the panel a little. Lifting the finger either hands the neighbour's name
 * to `change` or lets the panel spring back. The touch handlers share the one `swipe` variable,
 * which is unset whenever no touch is being followed.
 */
import type { PageWorld } from '../../../../kit/env/env.ts'
import { reducedMotion } from '../../../../kit/env/reduced-motion.ts'
import { hasOpenLayer } from '../../../../kit/ui/layers/open-layers.ts'
import { createPanelMotion, type PanelMotion, shownPanel } from './motion.ts'
import { EDGE_PX, isFarEnough, isTab, kindOf, neighbourOf, shiftOf } from './rules.ts'

interface Deps {
  page: Pick<PageWorld, 'on'>
  /** The page is being left. */
  busy: () => boolean
  change: (panel: string) => void
}

/**
 * `x` and `y` are where the finger came down, and travel is measured from there, not from the last
 * move. `shift` keeps the latest offset, from which the panel springs back.
 */
interface Swipe {
  panel: HTMLElement
  name: string
  x: number
  y: number
  recognised: boolean
  shift: number
}

const TYPING =
  'input:not([type="checkbox"], [type="radio"]), textarea, select, [contenteditable]:not([contenteditable="false"])'
/** Where a finger has something else in mind. Any element can say so with `data-no-swipe`. */
const OWN_TOUCH = `${TYPING}, label, summary, [role="slider"], .m-rail, [data-no-swipe]`

/**
 * Turns level swipes over the home page into tab changes. Panels carry their name in `data-panel`, while
 * they show what was searched for also `data-searching`.
 */
export function startSwipes({ page, busy, change }: Deps): PanelMotion {
  const motion = createPanelMotion()
  let swipe: Swipe | undefined

  function begin(event: TouchEvent): void {
    // Comes before the checks, so that a second finger ends a swipe under way instead of leaving
    // the panel shifted.
    drop()
    const [touch] = event.touches
    const panel = shownPanel()
    const name = panel?.dataset['panel'] ?? ''
    if (!touch || event.touches.length > 1 || event.defaultPrevented || !panel || !isTab(name)) return
    const { clientX: x, clientY: y, target } = touch
    if (x < EDGE_PX || x > window.innerWidth - EDGE_PX || busy() || isBlocked()) return
    if (panel.hasAttribute('data-searching') || !isFree(target, panel)) return
    swipe = { panel, name, x, y, recognised: false, shift: 0 }
  }

  function follow({ touches }: TouchEvent): void {
    if (!swipe) return
    const [touch] = touches
    if (!touch || touches.length > 1 || swipe.panel.hidden) {
      release()
      return
    }
    const travel = { dx: touch.clientX - swipe.x, dy: touch.clientY - swipe.y }
    if (!swipe.recognised) {
      const kind = kindOf(travel)
      // Scrolling is final for this touch, even if the finger moves level later. While the kind is
      // undecided, the candidate stays and the next move asks again.
      if (kind === 'scroll') swipe = undefined
      if (kind !== 'swipe' || !swipe) return
      swipe.recognised = true
      // An animation still running would override the inline transform that `follow` sets.
      motion.settle()
    }
    swipe.shift = shiftOf(travel.dx, neighbourOf(swipe.name, travel.dx) !== undefined)
    motion.follow(swipe.panel, swipe.shift)
  }

  function end(event: TouchEvent): void {
    // Must be worked out before `preventDefault` below, since `nextPanel` gives nothing for an
    // event whose default is already prevented.
    const next = swipe?.recognised ? nextPanel(swipe, event) : undefined
    // Otherwise the browser makes a tap of it.
    if (swipe?.recognised && event.cancelable) event.preventDefault()
    if (!next) {
      release()
      return
    }
    drop()
    change(next)
  }

  function nextPanel({ panel, name, x, y }: Swipe, event: TouchEvent): string | undefined {
    // A lifted finger is no longer in `touches`, only in `changedTouches`.
    const [touch] = event.changedTouches
    if (!touch || event.touches.length > 0 || event.defaultPrevented) return undefined
    if (panel.hidden || busy() || isBlocked()) return undefined
    const travel = { dx: touch.clientX - x, dy: touch.clientY - y }
    return isFarEnough(travel, window.innerWidth) ? neighbourOf(name, travel.dx) : undefined
  }

  function release(): void {
    if (swipe?.shift) motion.springBack(swipe.panel, swipe.shift)
    swipe = undefined
  }

  function drop(): void {
    if (swipe) swipe.panel.style.transform = ''
    swipe = undefined
  }

  function settle(): void {
    drop()
    motion.settle()
  }

  // Browsers that take a swipe for a step in their history would leave the page on top of changing the tab.
  document.documentElement.style.overscrollBehaviorX = 'none'
  document.addEventListener('touchstart', begin, { passive: true })
  document.addEventListener('touchmove', follow, { passive: true })
  // Not passive, unlike the two above, because `end` has to be able to call `preventDefault`.
  document.addEventListener('touchend', end, { passive: false })
  document.addEventListener('touchcancel', release)
  window.addEventListener('resize', settle)
  reducedMotion().addEventListener('change', settle)
  page.on('pagehide', settle)
  return motion
}

function isBlocked(): boolean {
  return (
    hasOpenLayer() ||
    document.querySelector('#register-class-picker[aria-expanded="true"]') !== null ||
    document.activeElement?.matches(TYPING) === true
  )
}

function isFree(target: EventTarget, panel: HTMLElement): boolean {
  if (!(target instanceof Element) || !panel.contains(target)) return false
  // Climbs from the touched element up to the panel, which is itself tested before it ends the
  // walk.
  for (let element: Element | null = target; element; element = element.parentElement) {
    if (element.matches(OWN_TOUCH) || scrollsAcross(element)) return false
    if (element === panel) return true
  }
  return false
}

function scrollsAcross(element: Element): boolean {
  // Two pixels of excess are tolerated. Content that is merely cut off is wider than its box too,
  // hence the look at `overflowX`.
  if (element.scrollWidth <= element.clientWidth + 2) return false
  return /auto|scroll/.test(getComputedStyle(element).overflowX)
}
