import type { Clock } from '../../../../kit/env/env.ts'
import star from './star.svg?url'

/** As long as its animation in the style sheet. */
const BUBBLE_MS = 650

/** Lets the points just given float up from the element, which must be a positioning container. */
export function showFeedback(clock: Clock, element: Element, delta: number, undo: boolean): void {
  const bubble = document.createElement('span')
  bubble.className = 'pe-motion-feedback'
  bubble.setAttribute('aria-hidden', 'true')
  if (undo) {
    bubble.classList.add('undo')
    bubble.append('已撤销')
  } else if (delta > 0) {
    bubble.append(Object.assign(document.createElement('img'), { src: star, alt: '' }), `+${delta}`)
  } else {
    bubble.classList.toggle('negative', delta < 0)
    bubble.append(String(delta))
  }
  element.append(bubble)
  clock.after(BUBBLE_MS, () => bubble.remove())
}
