import type { Clock, Stop } from '../../../../kit/env/env.ts'

const HOLD_MS = 550
/** A finger that rests is never quite still. */
const SLACK_PX = 12
/** Some phones report one long press twice: by its time and by their own menu. */
const SAME_PRESS_MS = 600
const CLICK_FOLLOWS_MS = 900
/** A button inside a pressed row that stays good for a tap of its own. */
const OWN_BUTTON = '.m-attendance-undo'

type Point = Readonly<Record<'clientX' | 'clientY', number>>

export interface Hold {
  down(at: Point): void
  move(to: Point): void
  cancel(): void
  /** Somebody else has already recognised it. */
  recognised(): void
}

/** Tells a long press from a tap and from the beginning of a scroll. */
export function createHold(
  clock: Pick<Clock, 'after' | 'monotonic'>,
  ms: number,
  { mark, fire }: { mark(held: boolean): void; fire(): void },
): Hold {
  let start: Point | undefined
  let timer: Stop | undefined
  let firedAt = Number.NEGATIVE_INFINITY

  const hold: Hold = {
    down(at) {
      hold.cancel()
      start = at
      mark(true)
      timer = clock.after(ms, hold.recognised)
    },
    move(to) {
      if (!start) return
      const moved = Math.max(Math.abs(to.clientX - start.clientX), Math.abs(to.clientY - start.clientY))
      if (moved > SLACK_PX) hold.cancel()
    },
    cancel() {
      timer?.()
      start = undefined
      mark(false)
    },
    recognised() {
      hold.cancel()
      if (clock.monotonic() - firedAt < SAME_PRESS_MS) return
      firedAt = clock.monotonic()
      fire()
    },
  }
  return hold
}

export type Press = (element: Element, action: (element: Element) => void, ms?: number) => { cancel(): void }

/** Calls the action when the element is held with a finger or the mouse, or clicked with the right button. */
export function createPress(clock: Pick<Clock, 'after' | 'monotonic'>): Press {
  return (element, action, ms = HOLD_MS) => {
    const swallowClick = clickCatcher(clock, element)
    let fired = false
    const hold = createHold(clock, ms, {
      mark: (held) => element.classList.toggle('press', held),
      fire() {
        fired = true
        swallowClick()
        action(element)
      },
    })
    const on = <K extends keyof HTMLElementEventMap>(
      names: readonly K[],
      listener: (event: HTMLElementEventMap[K]) => void,
    ) => {
      for (const name of names) {
        element.addEventListener(name, listener as (event: Event) => void, {
          passive: name !== 'contextmenu',
        })
      }
    }

    on(['touchstart'], ({ touches }) => {
      fired = false
      const finger = touches.length === 1 ? touches[0] : undefined
      if (finger) hold.down(finger)
    })
    on(['touchmove'], ({ touches }) => {
      if (touches[0]) hold.move(touches[0])
    })
    on(['touchend'], (event) => {
      hold.cancel()
      // What the action has opened may lie under the finger by now, and would take the click.
      if (fired && event.cancelable) event.preventDefault()
    })
    on(['touchcancel'], hold.cancel)
    // Fingers come as touches already.
    const mouse = (act: (event: PointerEvent) => void) => (event: PointerEvent) => {
      if (event.pointerType === 'mouse') act(event)
    }
    on(['pointerdown'], mouse(hold.down))
    on(['pointermove'], mouse(hold.move))
    on(['pointerup', 'pointercancel', 'pointerleave'], mouse(hold.cancel))
    on(['contextmenu'], (event) => {
      event.preventDefault()
      hold.recognised()
    })
    return { cancel: hold.cancel }
  }
}

/** The click that follows when the finger is lifted must not select what was only held. */
function clickCatcher(clock: Pick<Clock, 'after'>, element: Element): () => void {
  let disarm: Stop | undefined
  const swallow = (event: Event) => {
    disarm?.()
    if (event.target instanceof Element && event.target.closest(OWN_BUTTON)) return
    event.stopImmediatePropagation()
    event.preventDefault()
  }
  return () => {
    disarm?.()
    element.addEventListener('click', swallow, true)
    const late = clock.after(CLICK_FOLLOWS_MS, () => disarm?.())
    disarm = () => {
      late()
      element.removeEventListener('click', swallow, true)
    }
  }
}
