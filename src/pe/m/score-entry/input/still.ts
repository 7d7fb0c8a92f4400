import type { Stop } from '../../../../kit/env/env.ts'

export interface Stillness {
  /** Makes a change to the page, under which the element keeps its place on the screen. */
  during(change: () => void): void
  stop: Stop
}

/**
 * Keeps the element where it is on the screen from the moment a finger touches it until one touches something
 * else, whatever comes and goes above it: a key that moves between two presses types the wrong digit.
 */
export function keepStill(element: HTMLElement): Stillness {
  /** Where the element has to stay while a teacher types. */
  let place: number | undefined
  let gap = 0

  const placeNow = () => (element.getClientRects().length ? element.getBoundingClientRect().top : undefined)

  function setGap(size: number): void {
    gap = size
    blockOf(element).style.marginBlockStart = size ? `${size}px` : ''
  }

  function putBack(to: number | undefined): void {
    const tooLow = () => (to === undefined ? 0 : (placeNow() ?? to) - to)
    if (!tooLow()) return
    // What an earlier change left open is filled first.
    if (gap && tooLow() > 0) setGap(Math.max(0, gap - tooLow()))
    const by = Math.ceil(tooLow())
    makeRoom(by)
    scrollBy(0, by)
    // At its top the page cannot be scrolled back any more, and no page scrolls by parts of a pixel.
    if (tooLow() < 0) setGap(gap - tooLow())
  }

  /** What changes in the element or below it does not move it, and is not worth a look at each key. */
  const canMove = ({ target }: MutationRecord) =>
    !element.contains(target) && !(element.compareDocumentPosition(target) & Node.DOCUMENT_POSITION_FOLLOWING)
  const changes = new MutationObserver((records) => {
    // After the page has drawn itself for the same key: then its layout is worked out once, not twice.
    if (records.some(canMove)) queueMicrotask(() => putBack(place))
  })
  const follow = () => {
    if (place !== undefined) place = placeNow()
  }
  const onTouch = ({ target }: Event) => {
    changes.disconnect()
    place = element.contains(target as Node) ? placeNow() : undefined
    if (place === undefined) return
    changes.observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true })
  }
  document.addEventListener('pointerdown', onTouch, true)
  document.addEventListener('scroll', follow, { passive: true })

  return {
    during(change) {
      // While a teacher types, all changes are looked after.
      const before = place === undefined ? placeNow() : undefined
      change()
      putBack(before)
    },
    stop() {
      changes.disconnect()
      document.removeEventListener('pointerdown', onTouch, true)
      document.removeEventListener('scroll', follow)
      setGap(0)
      document.body.style.minBlockSize = ''
    },
  }
}

/** The block of the page that holds the element. */
function blockOf(element: HTMLElement): HTMLElement {
  let block = element
  while (block.parentElement && !block.parentElement.matches('main, body')) block = block.parentElement
  return block
}

/** A page that ends too soon could not be scrolled as far. */
function makeRoom(by: number): void {
  const { scrollHeight, clientHeight } = document.documentElement
  const missing = scrollY + by + clientHeight - scrollHeight
  if (by > 0 && missing > 0) document.body.style.minBlockSize = `${scrollHeight + missing}px`
}
