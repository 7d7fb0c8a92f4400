import type { Stop } from '../../env/env.ts'

export interface Stillness {
  /** Makes a change to the page, under which the element keeps its place on the screen. */
  during(change: () => void): void
  /** The page was scrolled on purpose. Its event comes a frame later, and a change before it would undo the scroll. */
  follow(): void
  stop: Stop
}

export interface StillOptions {
  /** Selector of what is pressed in turn with the element, such as its save button: a touch there holds it on. */
  partner?: string | undefined
  /** Holds it untouched as well, wherever the teacher's last tap has left it on the screen. */
  always?: boolean | undefined
}

/** Styles and layout each round in their own way: who mends so little has to mend again, without end. */
const ROUNDING_PX = 0.1

/** One at a time, the one touched last: two that both keep their place would push each other about without end. */
let held: HTMLElement | undefined

/**
 * Keeps the element where it is on the screen from the moment a finger touches it until one touches something
 * else, whatever comes and goes above it: a key that moves between two presses types the wrong digit.
 */
export function keepStill(element: HTMLElement, { partner, always }: StillOptions = {}): Stillness {
  /** Where the element has to stay while it is held. */
  let place = 0
  /** Where it stood in the page when it was last looked after. */
  let seat = 0
  let height = 0
  /** Of the window, when the place was taken. */
  let width = 0
  let frame = 0
  let wasTouched = false

  const isHeld = () => held === element
  const mayHold = () => isHeld() || held === undefined || !isOnScreen(held)
  const placeNow = () => (element.getClientRects().length ? element.getBoundingClientRect().top : undefined)
  const seatNow = () => (placeNow() ?? 0) + scrollY

  /** Keys that nobody has touched are not held where part of them is off the screen. */
  const isWorthAGap = (top: number) => wasTouched || top + element.offsetHeight <= innerHeight

  /** Its block may hold another element still, such as the keys under a stopwatch: there is one gap for both. */
  const gapNow = () => Number.parseFloat(blockOf(element).style.marginBlockStart) || 0

  function setGap(size: number): void {
    blockOf(element).style.marginBlockStart = size ? `${size}px` : ''
  }

  /** `lost`: how much shorter the element has become. */
  function putBack(to: number | undefined, lost = 0): void {
    const tooLow = () => {
      const by = to === undefined ? 0 : (placeNow() ?? to) - to
      return Math.abs(by) < ROUNDING_PX ? 0 : by
    }
    if (!tooLow()) return
    // What an earlier change left open is filled first.
    if (gapNow() && tooLow() > 0) setGap(Math.max(0, gapNow() - tooLow()))
    const by = Math.ceil(tooLow())
    // A list that has gone from the element takes its part of the page along: no empty screen is kept for it.
    makeRoom(by - lost)
    scrollBy(0, by)
    // At its top the page cannot be scrolled back any more, and no page scrolls by parts of a pixel.
    if (tooLow() < 0 && isWorthAGap(to ?? 0)) setGap(gapNow() - tooLow())
  }

  /** What was left open at the head of the page is needed no more once the page has been scrolled. */
  function closeGap(): void {
    if (!gapNow() || scrollY <= 0) return
    const before = placeNow()
    setGap(0)
    putBack(before)
  }

  function afterChange(): void {
    // The page may change before it hears that the phone was turned.
    followTurn()
    if (!isHeld()) return
    const lost = Math.max(0, height - element.offsetHeight)
    // In its old seat only a scroll can have moved it, whose event is still to come, or a page that has got too short.
    if (Math.abs(seatNow() - seat) > 0.01 || isScrolledToEnd()) putBack(place, lost)
    if (lost) hold(true)
    else seat = seatNow()
  }

  /** What changes in the element or below it does not move it, and is not worth a look at each key. */
  const canMove = ({ target }: MutationRecord) =>
    !element.contains(target) && !(element.compareDocumentPosition(target) & Node.DOCUMENT_POSITION_FOLLOWING)
  const changes = new MutationObserver((records) => {
    // After the page has drawn itself for the same key: then its layout is worked out once, not twice.
    if (records.some(canMove)) queueMicrotask(afterChange)
  })
  function hold(wanted: boolean): void {
    cancelAnimationFrame(frame)
    if (!wanted || !isOnScreen(element)) {
      if (isHeld()) held = undefined
      changes.disconnect()
      return
    }
    held = element
    place = placeNow() ?? 0
    seat = seatNow()
    height = element.offsetHeight
    width = innerWidth
    changes.observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true })
  }
  const follow = () => {
    if (isHeld()) hold(true)
  }
  /** A phone that is turned lays its page out anew. The keyboard and the browser's own bar take height alone. */
  const followTurn = () => {
    if (innerWidth !== width) follow()
  }
  const onTouch = ({ target }: Event) => {
    const touched = target as Element
    const isInside = element.contains(touched)
    wasTouched ||= isInside
    const isPartner = !!partner && touched.closest(partner) !== null
    if (isInside) closeGap()
    hold(isInside || (isPartner && (always ? mayHold() : isHeld())))
  }
  /** What a tap elsewhere opens or closes may move it, and what was left open closes; the teacher is looking then. */
  const holdSoon = (tap?: Event) => {
    if (isHeld()) return
    const isOutside = tap?.composedPath().includes(blockOf(element)) === false
    frame = requestAnimationFrame(() => {
      if (!mayHold()) return
      if (isOutside) setGap(0)
      hold(true)
    })
  }
  document.addEventListener('pointerdown', onTouch, true)
  document.addEventListener('scroll', follow, { passive: true })
  addEventListener('resize', followTurn)
  if (always) {
    document.addEventListener('click', holdSoon, true)
    holdSoon()
  }

  return {
    during(change) {
      // While a teacher types, all changes are looked after.
      const before = isHeld() ? undefined : placeNow()
      change()
      putBack(before)
    },
    follow,
    stop() {
      hold(false)
      document.removeEventListener('pointerdown', onTouch, true)
      document.removeEventListener('click', holdSoon, true)
      document.removeEventListener('scroll', follow)
      removeEventListener('resize', followTurn)
      setGap(0)
      document.body.style.marginBlockEnd = ''
    },
  }
}

function isOnScreen(element: HTMLElement): boolean {
  const { top, bottom } = element.getBoundingClientRect()
  return bottom > 0 && top < innerHeight
}

function isScrolledToEnd(): boolean {
  const { scrollHeight, clientHeight } = document.documentElement
  return scrollY + clientHeight >= scrollHeight - 1
}

/** The block of the page that holds the element. */
function blockOf(element: HTMLElement): HTMLElement {
  let block = element
  while (block.parentElement && !block.parentElement.matches('main, body')) block = block.parentElement
  return block
}

/**
 * A page that ends too soon could not be scrolled as far. The room comes after its end, not into its height: when a
 * list has gone, nobody is left looking at where it was.
 */
function makeRoom(by: number): void {
  const { scrollHeight, clientHeight } = document.documentElement
  const { style } = document.body
  const missing = scrollY + by + clientHeight - scrollHeight
  if (by > 0 && missing > 0)
    style.marginBlockEnd = `${(Number.parseFloat(style.marginBlockEnd) || 0) + missing}px`
}
