import type { Clock, Stop } from '../../kit/env/env.ts'
import { mayMove } from '../../kit/env/reduced-motion.ts'
import { fillCard } from './card.ts'
import type { TourDefinition, TourStep } from './definition.ts'
import { createOverlay } from './overlay.ts'
import { watchDialogs } from './page-dialogs.ts'
import { holdPlace } from './return-point.ts'

/** A target that has not come by then is not waited for. */
const WAIT_MS = 6000
/** The page answers a click first. */
const AFTER_CLICK_MS = 60
/** Two clicks so close are a double click. */
const DOUBLE_CLICK_MS = 400
/** Enter has a meaning of its own there. */
const CONTROL = 'input, textarea, select, button, a[href], [contenteditable]:not([contenteditable="false"])'

export interface TourRun {
  /** The overlay stays out of sight until it is told that its styles are there. */
  appear(): void
  end(seen: boolean): void
}

interface Stand {
  step: TourStep
  at: number
  since: number
  /** The target of a click step did not come: the card leads on. */
  givenUp: boolean
  scrolledTo?: Element
}

/** Leads through the steps; nothing starts without one. `onEnd` is told whether the teacher ended it. */
export function runTour(
  clock: Clock,
  definition: TourDefinition,
  onEnd: (seen: boolean) => void,
): TourRun | undefined {
  const [first] = definition.steps
  if (!first) return undefined
  let returnToPlace: (() => void) | undefined = holdPlace()
  const { root, card, draw } = createOverlay()
  root.style.visibility = 'hidden'
  let stand = arrive(first, 0)
  let revealed: Element | undefined
  let clickedAt = Number.NEGATIVE_INFINITY
  let paused = false
  let owesAdvance = false
  let ended = false
  let stopReading: Stop = () => undefined
  let stopFollowing: Stop = () => undefined
  const isByClick = () => stand.step.kind === 'click' && !stand.givenUp

  document.addEventListener('click', onClick, true)
  document.addEventListener('keydown', onKey)
  showCard()
  follow()
  const stopWatching = watchDialogs(root, (open) => {
    if (open && !paused) pause()
    else if (!open && paused) resume()
  })

  function arrive(step: TourStep, at: number): Stand {
    return { step, at, since: clock.monotonic(), givenUp: false }
  }

  function showCard(): void {
    stopReading()
    const hadFocus = document.activeElement
    const face = { definition, ...stand, byClick: isByClick() }
    stopReading = fillCard(
      card,
      face,
      { finish: () => end(true), back: () => goTo(stand.at - 1), forward },
      clock,
    )
    if (!hadFocus?.isConnected || hadFocus === document.body) card.focus({ preventScroll: true })
  }

  function goTo(at: number): void {
    const step = definition.steps[at]
    if (!step) return
    stand = arrive(step, at)
    showCard()
  }

  function forward(): void {
    if (stand.at + 1 < definition.steps.length) goTo(stand.at + 1)
    else end(true)
  }

  function follow(): void {
    stopFollowing = clock.frame(follow)
    const { step } = stand
    const target = find(step.sel)
    if (target && target !== revealed) {
      revealed = target
      // A page may keep it folded away, and opens it now.
      target.dispatchEvent(new CustomEvent('pe-ui-reveal', { bubbles: true }))
    }
    const box = target?.getBoundingClientRect()
    if (target && box && (box.width > 0 || box.height > 0)) {
      stand.givenUp = false
      if (stand.scrolledTo !== target) {
        stand.scrolledTo = target
        target.scrollIntoView({ block: 'center', behavior: mayMove() ? 'smooth' : 'instant' })
      }
      draw(box, step.place)
      return
    }
    if (isByClick() && clock.monotonic() - stand.since > WAIT_MS) {
      stand.givenUp = true
      showCard()
    }
    draw(undefined, step.place)
  }

  function onClick({ target }: MouseEvent): void {
    if (paused || !(target instanceof Element) || root.contains(target)) return
    // From now on the teacher is where the click has led.
    returnToPlace = undefined
    const { sel } = stand.step
    const now = clock.monotonic()
    if (!isByClick() || !sel || !target.closest(sel) || now - clickedAt < DOUBLE_CLICK_MS) return
    clickedAt = now
    clock.after(AFTER_CLICK_MS, () => {
      if (ended) return
      if (paused) owesAdvance = true
      else forward()
    })
  }

  function onKey({ key, isComposing, target }: KeyboardEvent): void {
    if (paused || isComposing) return
    if (key === 'Escape') end(true)
    const inControl = target instanceof Element && target.closest(CONTROL) !== null
    if (key === 'Enter' && !inControl && !isByClick() && card.querySelector('.pt-forward:enabled')) forward()
  }

  function pause(): void {
    paused = true
    stopFollowing()
    stopReading()
    root.style.display = 'none'
  }

  function resume(): void {
    paused = false
    root.style.display = ''
    if (owesAdvance) forward()
    else showCard()
    owesAdvance = false
    if (!ended) follow()
  }

  function end(seen: boolean): void {
    if (ended) return
    ended = true
    stopFollowing()
    stopReading()
    stopWatching()
    document.removeEventListener('click', onClick, true)
    document.removeEventListener('keydown', onKey)
    root.remove()
    onEnd(seen)
    returnToPlace?.()
  }

  return {
    end,
    appear() {
      root.style.visibility = ''
      card.focus({ preventScroll: true })
    },
  }
}

function find(selector: string | undefined): Element | undefined {
  try {
    return (selector && document.querySelector(selector)) || undefined
  } catch {
    // A selector that cannot be read points at nothing.
    return undefined
  }
}
