import type { Stop } from '../../../kit/env/env.ts'

export interface Stillness {
  /** Makes a change to the page, under which the element keeps its place on the screen. */
  during(change: () => void): void
  /** Lets everything on the page return to where it would be. */
  stop: Stop
}

/**
 * Keeps the element where it is on the screen from the moment a finger touches it until one touches something
 * else, whatever comes and goes above it: a key that moves between two presses types the wrong digit.
 */
export function keepStill(element: HTMLElement): Stillness {
  const { body } = document
  let place: number | undefined
  let gap = 0

  /** Distance from the start of the page: scrolling does not change it, so nobody's scrolling is undone. */
  const placeNow = () =>
    element.getClientRects().length ? element.getBoundingClientRect().top + scrollY : undefined

  function setGap(size: number): void {
    gap = size
    blockOf(element).style.marginBlockStart = size ? `${size}px` : ''
  }

  function putBack(before: number | undefined): void {
    const shift = () => (placeNow() ?? 0) - (before ?? 0)
    if (before === undefined || placeNow() === undefined || shift() === 0) return
    // What an earlier change left open is filled first.
    if (gap) setGap(Math.max(0, gap - Math.max(0, shift())))
    const by = Math.ceil(shift())
    makeRoom(by)
    const from = scrollY
    scrollBy(0, by)
    // At the top of the page nothing can be scrolled back, and no page scrolls by parts of a pixel.
    const rest = scrollY - from - shift()
    if (rest > 0) setGap(gap + rest)
  }

  const changes = new MutationObserver(() => {
    putBack(place)
    place = placeNow()
  })
  const onTouch = ({ target }: Event) => {
    changes.disconnect()
    place = undefined
    if (!element.contains(target as Node)) return
    place = placeNow()
    changes.observe(body, { subtree: true, childList: true, characterData: true, attributes: true })
  }
  document.addEventListener('pointerdown', onTouch, true)

  return {
    during(change) {
      const before = placeNow()
      change()
      putBack(before)
      changes.takeRecords()
      if (place !== undefined) place = placeNow()
    },
    stop() {
      changes.disconnect()
      document.removeEventListener('pointerdown', onTouch, true)
      setGap(0)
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
