import { browserEnv } from '../../../../kit/env/browser-env.ts'
import type { Stop } from '../../../../kit/env/env.ts'
import { pushLayer } from '../../../../kit/ui/layers/open-layers.ts'
import { createOverlay } from './overlay.ts'
import { holeAround, placeCard, scrollNeeded } from './place.ts'

export interface TourStop {
  target: Element
  title: string
  text: string
}

/**
 * Leads over the stops, of which there must be one at least. `onEnd` is told whether the teacher ended the
 * tour; otherwise what it pointed at has gone. Gives the way to end it as the teacher would.
 */
export function runTour(label: string, stops: readonly TourStop[], onEnd: (seen: boolean) => void): Stop {
  const { clock } = browserEnv()
  const overlay = createOverlay({ skip: () => end(true), next: () => show(at + 1) })
  const { card } = overlay
  // The way back is held up by the card, and leads nowhere from it.
  const releaseFocus = pushLayer(card, () => undefined)
  document.addEventListener('keydown', onKey, true)
  let at = 0
  let ended = false
  let stopFollowing: Stop = () => undefined
  show(0)

  function show(next: number): void {
    const stop = stops[next]
    if (!stop) {
      end(true)
      return
    }
    at = next
    overlay.say({
      line: `${label}引导 · ${at + 1}/${stops.length}`,
      title: stop.title,
      text: stop.text,
      next: at + 1 < stops.length ? '下一步' : '知道了',
    })
    stopFollowing()
    follow(stop.target)
  }

  function follow(target: Element): void {
    stopFollowing = clock.frame(() => {
      const view = overlay.view()
      // Also when the phone was turned, or something grew above it.
      window.scrollBy(0, scrollNeeded(target.getBoundingClientRect(), view))
      const hole = isSeen(target) ? holeAround(target.getBoundingClientRect(), view) : undefined
      if (!hole) {
        end(false)
        return
      }
      overlay.draw(hole, placeCard(hole, card.getBoundingClientRect(), view))
      follow(target)
    })
  }

  function onKey(event: KeyboardEvent): void {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopImmediatePropagation()
    end(true)
  }

  function end(seen: boolean): void {
    if (ended) return
    ended = true
    stopFollowing()
    document.removeEventListener('keydown', onKey, true)
    overlay.remove()
    releaseFocus()
    onEnd(seen)
  }

  return () => end(true)
}

/** Whether there is something of it to point at. */
export function isSeen(element: Element): boolean {
  // Browsers measure what is folded away as if it were there.
  if (element.closest('details:not([open]) > :not(summary)')) return false
  const { width, height } = element.getBoundingClientRect()
  const { visibility, opacity } = getComputedStyle(element)
  return width > 1 && height > 1 && visibility !== 'hidden' && Number(opacity) !== 0
}
