/*
 * Builds the tour's elements once, appends them to the body and hands back the functions that
 * refill and move them. `say` changes the words for a stop, `draw` places hole and card in pixels,
 * and `view` gives the size of the area they lie in. The buttons only call the given actions;
 * taking the overlay away is left to the caller.
 */
import './tour.css'
import type { Box, Size } from '../../../../kit/box.ts'
import { make } from '../../../../kit/make-element.ts'

export interface TourTexts {
  line: string
  title: string
  text: string
  next: string
}

/** What a tour lays over the page: everything dark but one place, and a card beside it. */
export interface TourOverlay {
  card: HTMLElement
  view(): Size
  say(texts: TourTexts): void
  draw(hole: Box, card: { left: number; top: number }): void
  remove(): void
}

export function createOverlay(actions: { skip: () => void; next: () => void }): TourOverlay {
  const hole = make('div', 'm-tour-hole')
  const line = make('small', 'm-tour-line')
  const title = make('h2', 'm-tour-title')
  const text = make('p', 'm-tour-text')
  const skip = make('button', 'm-tour-skip')
  const next = make('button', 'm-tour-next')
  const card = make('div', 'm-tour-card', line, title, text, make('div', 'm-tour-ways', skip, next))
  const overlay = make('div', 'm-tour', hole, card)

  // These ids are fixed, so the card's name and description resolve properly only while a single
  // overlay is in the page.
  title.id = 'm-tour-title'
  text.id = 'm-tour-text'
  // Lets a script focus the card without making it a stop for the Tab key.
  card.tabIndex = -1
  card.setAttribute('role', 'dialog')
  card.setAttribute('aria-modal', 'true')
  card.setAttribute('aria-labelledby', title.id)
  card.setAttribute('aria-describedby', text.id)
  skip.textContent = '跳过本页'
  skip.addEventListener('click', actions.skip)
  next.addEventListener('click', actions.next)
  document.body.append(overlay)

  return {
    card,
    view: () => ({ width: overlay.clientWidth, height: overlay.clientHeight }),
    say(texts) {
      line.textContent = texts.line
      title.textContent = texts.title
      text.textContent = texts.text
      next.textContent = texts.next
      // Otherwise a card scrolled down at one stop would show the next text from its middle.
      card.scrollTop = 0
    },
    draw({ left, top, width, height }, place) {
      Object.assign(hole.style, {
        left: `${left}px`,
        top: `${top}px`,
        width: `${width}px`,
        height: `${height}px`,
      })
      Object.assign(card.style, { left: `${place.left}px`, top: `${place.top}px` })
    },
    remove: () => overlay.remove(),
  }
}
