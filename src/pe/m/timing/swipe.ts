import { clamp } from '../../../kit/numbers.ts'

/** A finger's width. A contact that travels less is a hurried tap, however crooked. */
const FINGER_PX = 40
/** How long a flick would go on at the speed with which it left the glass. */
const GLIDE_MS = 220
const LONGEST_GLIDE_PX = 600
/** A finger that has rested this long lets go of the page where it is. */
const RESTED_MS = 100

type Contact = Pick<PointerEvent, 'pointerId' | 'clientX' | 'clientY' | 'timeStamp'>

export const isSwipe = (dx: number, dy: number): boolean => Math.hypot(dx, dy) > FINGER_PX

/**
 * Scrolls the page under fingers that swipe. The browser would do so after a few pixels, and take a hurried tap
 * and the second thumb away with it.
 */
export interface Swipes {
  down(contact: Contact): void
  /** True once this finger swipes. */
  move(contact: Contact): boolean
  up(contact: Contact): void
}

interface Finger {
  first: Contact
  /** Where it had the page last; nothing while it may still be a tap. */
  last?: Contact
  /** Upwards, in pixels a millisecond. */
  speed: number
}

export function createSwipes(scroll: (by: ScrollToOptions) => void): Swipes {
  const fingers = new Map<number, Finger>()
  return {
    down: (first) => void fingers.set(first.pointerId, { first, speed: 0 }),
    move(now) {
      const finger = fingers.get(now.pointerId)
      if (!finger) return false
      const { first, last = first } = finger
      if (!finger.last && !isSwipe(now.clientX - first.clientX, now.clientY - first.clientY)) return false
      const top = last.clientY - now.clientY
      finger.speed = top / Math.max(1, now.timeStamp - last.timeStamp)
      finger.last = now
      scroll({ top })
      return true
    },
    up({ pointerId, timeStamp }) {
      const { last, speed = 0 } = fingers.get(pointerId) ?? {}
      fingers.delete(pointerId)
      if (!last || timeStamp - last.timeStamp > RESTED_MS) return
      const top = clamp(speed * GLIDE_MS, -LONGEST_GLIDE_PX, LONGEST_GLIDE_PX)
      scroll({ top, behavior: 'smooth' })
    },
  }
}
