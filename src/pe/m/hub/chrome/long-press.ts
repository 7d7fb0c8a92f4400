import type { Clock, Stop } from '../../../../kit/env/env.ts'

const HOLD_MS = 550
/** A finger that rests is never quite still. */
const SLACK_PX = 12
/** Some phones report one long press twice: by its time and by their own menu. */
const SAME_PRESS_MS = 600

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
    /** What follows when the finger is lifted belongs to the long press, and must not select anything. */
    let held = false
    const hold = createHold(clock, ms, {
      mark: (pressed) => element.classList.toggle('press', pressed),
      fire() {
        held = true
        action(element)
      },
    })
    const down = (at: Point) => {
      held = false
      hold.down(at)
    }
    const on = <K extends keyof HTMLElementEventMap>(
      name: K,
      listener: (event: HTMLElementEventMap[K]) => void,
      options: AddEventListenerOptions = {},
    ) => element.addEventListener(name, listener as (event: Event) => void, options)

    // Scrolling must not wait for either of these.
    const passive = { passive: true }
    on('touchstart', ({ touches }) => touches.length === 1 && touches[0] && down(touches[0]), passive)
    on('touchmove', ({ touches }) => touches[0] && hold.move(touches[0]), passive)
    on('touchcancel', hold.cancel)
    on('touchend', (event) => {
      hold.cancel()
      // The sheet that has opened lies under the finger by now, and would take the click.
      if (held && event.cancelable) event.preventDefault()
      // So no click follows, and the next one is a tap of its own: on a button inside the element, perhaps.
      held = false
    })
    // Fingers come as touches already.
    const mouse = (act: (event: PointerEvent) => void) => (event: PointerEvent) => {
      if (event.pointerType === 'mouse') act(event)
    }
    on('pointerdown', mouse(down))
    on('pointermove', mouse(hold.move))
    on('pointerup', mouse(hold.cancel))
    on('pointercancel', mouse(hold.cancel))
    on('pointerleave', mouse(hold.cancel))
    on('contextmenu', (event) => {
      event.preventDefault()
      hold.recognised()
    })
    on(
      'click',
      (event) => {
        // A keyboard's click has no count.
        if (!held || event.detail === 0) return
        held = false
        event.preventDefault()
        event.stopImmediatePropagation()
      },
      { capture: true },
    )
    return { cancel: hold.cancel }
  }
}
