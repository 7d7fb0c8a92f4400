/*
 * Lays a shade, a ring and a card over the page and moves them to the target's box. The caller may
 * draw on every frame: the geometry is worked out anew each time, but styles are written only when
 * it differs from the last one drawn.
 */
import type { Box } from '../../kit/box.ts'
import { make } from '../../kit/make-element.ts'
import type { TourStep } from './definition.ts'
import { holeAround, placeCard, shadePath } from './place.ts'

/** What a tour lays over the page. Clicks reach the page through the hole alone. */
export interface TourOverlay {
  root: HTMLElement
  card: HTMLElement
  /** Points at the target, or darkens the whole page when there is none. */
  draw(target: Box | undefined, side: TourStep['place']): void
}

export function createOverlay(): TourOverlay {
  const shade = make('div', 'pt-shade')
  const ring = make('div', 'pt-ring')
  const card = make('div', 'pt-card')
  const root = make('div', 'pt-root', shade, ring, card)
  // Lets script focus the card without making it a tab stop.
  card.tabIndex = -1
  card.setAttribute('role', 'dialog')
  card.setAttribute('aria-labelledby', 'pe-tour-title')
  document.body.append(root)
  let drawn = ''

  return {
    root,
    card,
    draw(target, side) {
      const view = { width: root.clientWidth, height: root.clientHeight }
      // The card is measured at each draw because its height changes with the step's text.
      const place = placeCard(target, side, card.getBoundingClientRect(), view)
      const hole = target && holeAround(target, view)
      const next = JSON.stringify([view, place, hole])
      if (next === drawn) return
      drawn = next
      Object.assign(card.style, { left: `${place.left}px`, top: `${place.top}px` })
      // Without a hole the clip is taken off, so the shade covers everything.
      shade.style.clipPath = hole ? shadePath(hole, view) : ''
      ring.hidden = !hole
      if (!hole) return
      Object.assign(ring.style, {
        left: `${hole.left}px`,
        top: `${hole.top}px`,
        width: `${hole.width}px`,
        height: `${hole.height}px`,
      })
    },
  }
}
