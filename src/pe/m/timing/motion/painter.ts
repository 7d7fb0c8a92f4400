/*
 * Renders a scene on demand rather than in a constant loop. Changes of size, sight, page
 * visibility or motion preference request a frame, and a paint requests the next one only while
 * the hand runs or an entrance is under way. The scene's data is read afresh from the shared
 * `shown` object at each paint, so whoever changes it must ask for a paint afterwards.
 */
import type { Env, Stop } from '../../../../kit/env/env.ts'
import { reducedMotion } from '../../../../kit/env/reduced-motion.ts'
import { handOf } from './parts.ts'
import type { Picture } from './picture.ts'
import type { Content } from './scenes/content.ts'
import { handTurns, type Shown } from './shown.ts'

/** Draws a built scene when there is something new to see and somebody who can see it. */
export interface Painter {
  /** Draws at once, unless nobody would see it. */
  paint(): void
  /** Draws with the next frame. */
  request(): void
  /** Starts the entrance animation. */
  play(): void
  /** The teacher wants reduced motion. */
  isCalm(): boolean
  stop(): void
}

interface PainterDeps {
  env: Pick<Env, 'clock' | 'page'>
  element: HTMLElement
  picture: Picture
  content: Content
  shown: Shown
  entranceMs: number
}

export function startPainter({ env, element, picture, content, shown, entranceMs }: PainterDeps): Painter {
  const { clock, page } = env
  const stillness = reducedMotion()
  const hand = handOf(content.root)
  let size = sizeOf(element)
  let inView = true
  let stopped = false
  // Undefined means that no entrance was started, and the scene is drawn complete.
  let enteredAt: number | undefined
  let cancelFrame: Stop | undefined

  // Requests made while unseen are dropped, not queued; the observer or the visibility event asks
  // again when the scene returns.
  const isSeen = () => !stopped && inView && page.visible()
  const request = () => {
    if (!isSeen()) return
    // Several requests before the next frame share one callback. It clears the field before
    // painting, or the paint could not request its successor.
    cancelFrame ??= clock.frame(() => {
      cancelFrame = undefined
      paint()
    })
  }
  const paint = () => {
    if (!isSeen()) return
    const now = clock.monotonic()
    const calm = stillness.matches
    // From 0 to 1: 90 ms into an entrance of 450 ms gives 0.2.
    const entrance = enteredAt === undefined ? 1 : Math.min(1, (now - enteredAt) / entranceMs)
    // Negative because a positive turn about z runs anticlockwise; 0.25 turns become −π/2.
    if (hand) hand.rotation.z = -2 * Math.PI * handTurns(shown, now, calm)
    content.arrange?.(shown, entrance)
    picture.render(shown.view, size.width, size.height)
    const handMoves = hand !== undefined && shown.running && shown.progress === null && !calm
    if (handMoves || entrance < 1) request()
  }
  const settle = () => {
    // A changed motion preference cuts a running entrance short and shows its end.
    enteredAt = undefined
    request()
  }

  const resizes = new ResizeObserver(() => {
    size = sizeOf(element)
    request()
  })
  const sightings = new IntersectionObserver((entries) => {
    // Entries come in order of time, so the last one holds the present state.
    inView = entries.at(-1)?.isIntersecting ?? inView
    request()
  })
  resizes.observe(element)
  sightings.observe(element)
  stillness.addEventListener('change', settle)
  const stopListening = page.on('visibilitychange', request)

  return {
    paint,
    request,
    play() {
      if (stillness.matches) return
      enteredAt = clock.monotonic()
      request()
    },
    isCalm: () => stillness.matches,
    stop() {
      // Also silences later calls to `paint` or `request` by anyone still holding the painter.
      stopped = true
      cancelFrame?.()
      resizes.disconnect()
      sightings.disconnect()
      stillness.removeEventListener('change', settle)
      stopListening()
    },
  }
}

function sizeOf({ clientWidth, clientHeight }: HTMLElement) {
  // A collapsed element measures 0; at least 1 keeps a ratio of width to height finite.
  return { width: Math.max(1, clientWidth), height: Math.max(1, clientHeight) }
}
