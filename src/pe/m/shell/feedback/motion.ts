/** One animation a slot and element: the next one takes the place of the one that still runs. */
export type MotionSlot = 'badge' | 'badge-out' | 'depth' | 'switch' | 'float' | 'shutter'

/**
 * `ms` is the length of one run. `hold` keeps the last frame in force once the run is over;
 * without it the element falls back to its own style.
 */
interface Motion {
  frames: Keyframe[]
  ms: number
  easing?: string
  hold?: true
}

const rest = 'none'
/**
 * A property named in only one frame, such as `boxShadow` in `depth`, starts from and returns to
 * the element's own value. `offset` is a share of `ms`: in `depth` the lift peaks at 0.42 × 380,
 * about 160 ms.
 */
const motions: Readonly<Record<MotionSlot, Motion>> = {
  switch: {
    frames: [
      { opacity: 0.72, transform: 'perspective(720px) translateX(8px) rotateY(-1deg)' },
      { opacity: 1, transform: 'perspective(720px) translateX(0) rotateY(0deg)' },
    ],
    ms: 260,
  },
  depth: {
    frames: [
      { transform: rest },
      {
        transform: 'perspective(720px) translateY(-3px) rotateX(0.7deg)',
        boxShadow: 'var(--float)',
        offset: 0.42,
      },
      { transform: rest },
    ],
    ms: 380,
  },
  float: {
    frames: [
      { transform: 'translateY(2px)' },
      { transform: 'translateY(-3px)', boxShadow: 'var(--float)', offset: 0.5 },
      { transform: 'translateY(0)' },
    ],
    ms: 460,
  },
  shutter: {
    frames: [
      { filter: 'brightness(1)', transform: 'scale(1)' },
      { filter: 'brightness(1.24)', transform: 'scale(1.012)', offset: 0.22 },
      { filter: 'brightness(1)', transform: 'scale(1)' },
    ],
    ms: 240,
    easing: 'ease-out',
  },
  badge: {
    frames: [
      { opacity: 0, transform: 'translateY(5px) scale(0.94)' },
      { opacity: 1, transform: 'translateY(0) scale(1)', offset: 0.35 },
      { opacity: 1, transform: 'translateY(0) scale(1)' },
    ],
    ms: 650,
  },
  'badge-out': {
    frames: [
      { opacity: 1, transform: 'translateY(0) scale(1)' },
      { opacity: 0, transform: 'translateY(-3px) scale(0.96)' },
    ],
    ms: 180,
    easing: 'ease-out',
    hold: true,
  },
}

/**
 * Weak keys let an element that has left the page be collected together with its slots.
 */
const running = new WeakMap<Element, Map<MotionSlot, Animation>>()

/** Moves the element, if the platform can. */
export function play(element: Element, slot: MotionSlot): void {
  const slots = running.get(element) ?? new Map<MotionSlot, Animation>()
  running.set(element, slots)
  // Only the same slot is cut short; animations in the element's other slots run on.
  slots.get(slot)?.cancel()
  const { frames, ms, easing = 'cubic-bezier(0.16, 1, 0.3, 1)', hold } = motions[slot]
  try {
    const animation = element.animate(frames, { duration: ms, easing, ...(hold && { fill: 'forwards' }) })
    slots.set(slot, animation)
    // A cancelled animation reports back later, when its successor may already hold the slot.
    // Comparing the two keeps that late event from deleting the newer entry, which the next `play`
    // must find to cancel it.
    const free = () => {
      if (slots.get(slot) === animation) slots.delete(slot)
    }
    animation.onfinish = free
    animation.oncancel = free
  } catch {
    // The step has succeeded; only its sign is missing.
  }
}
