import type { Clock } from '../../../kit/env/env.ts'

/** One moment on the monotonic and on the wall clock. */
export interface Instant {
  m: number
  w: number
}

/** Reads the events of one control. */
export interface TapReader {
  /** The moment of the contact, however late the page hears of it. */
  touched(event: Pick<Event, 'timeStamp'>): Instant
  lifted(event: Pick<Event, 'timeStamp'>): Instant
  /** The moment of a click that no finger made; nothing for one that merely follows a touch. */
  clicked(event: Click): Instant | undefined
  /** The moment of any click: where a finger made it, that of its contact. */
  pressed(event: Click): Instant
}

type Click = Pick<UIEvent, 'detail' | 'timeStamp'>

type Clocks = Pick<Clock, 'monotonic' | 'now'>

/** No page is ever this far behind its input; such a time stamp counts on another clock. */
const LONGEST_DELAY_MS = 10_000
const CLICK_FOLLOWS_MS = 1000

export function instantNow({ monotonic, now }: Clocks): Instant {
  return { m: monotonic(), w: now() }
}

function tapInstant(event: Pick<Event, 'timeStamp'>, clock: Clocks): Instant {
  const { m, w } = instantNow(clock)
  const delay = m - event.timeStamp
  if (!(delay > 0 && delay < LONGEST_DELAY_MS)) return { m, w }
  return { m: event.timeStamp, w: Math.round(w - delay) }
}

export function createTapReader(clock: Clocks): TapReader {
  let lifted = Number.NEGATIVE_INFINITY
  let contact: Instant | undefined
  return {
    touched(event) {
      contact = tapInstant(event, clock)
      return contact
    },
    lifted(event) {
      lifted = clock.monotonic()
      return tapInstant(event, clock)
    },
    clicked(event) {
      // A busy page hears of the click late, but its time stamp is still that of the finger.
      const at = tapInstant(event, clock)
      // Clicks from the keyboard count no presses. Some screen readers do count one, but touch nothing before.
      const follows = event.detail > 0 && at.m - lifted < CLICK_FOLLOWS_MS
      return follows ? undefined : at
    },
    pressed: (event) => (event.detail > 0 && contact) || tapInstant(event, clock),
  }
}
