import type { Box, Size } from '../../../../kit/box.ts'
import { clamp } from '../../../../kit/numbers.ts'

export type Spot = Pick<Box, 'left' | 'top'>

/** What the floating button has to respect. */
export interface Surroundings {
  view: Size
  /** The page's own place for the button, when it has one that is laid out. */
  dock: Box | undefined
  /** The halves of the stopwatch, which it must not cover. */
  halves: readonly Box[]
  /** Foot of the page's header. */
  headerEnd: number | undefined
  /** Top of the page's fixed footer. */
  footerStart: number | undefined
}

const GAP = 8

export function sizeLimits({ width, height }: Size): { smallest: number; largest: number } {
  const side = Math.min(width, height)
  return { smallest: Math.min(120, Math.round(side * 0.22)), largest: Math.round(side * 0.5) }
}

export function fittingSize(size: number, view: Size): number {
  const { smallest, largest } = sizeLimits(view)
  return Math.round(clamp(size, smallest, largest))
}

export function insideView({ left, top }: Spot, size: number, view: Size): Spot {
  return { left: clamp(left, 0, view.width - size), top: clamp(top, 0, view.height - size) }
}

/** A place that the teacher chose holds; any other one keeps off the halves. */
export function placeButton(now: Spot, size: number, chosen: Spot | undefined, around: Surroundings): Spot {
  const { view, dock, halves } = around
  if (chosen) return insideView(chosen, size, view)
  if (dock && dock.top >= 0 && dock.top + dock.height <= view.height) return insideView(dock, size, view)
  const box = { ...now, width: size, height: size }
  return insideView(halves.some((half) => overlap(box, half)) ? besideHalves(size, around) : now, size, view)
}

/** Keeps the gear in reach, so that the panel can be closed where it was opened. */
export function placeSettings(button: Box, gear: Box, { width, height }: Size, view: Size): Spot {
  const farLeft = view.width - width - GAP
  const farTop = view.height - height - GAP
  const left = clamp(button.left + button.width - width, GAP, farLeft)
  const above = button.top - height - GAP
  const below = button.top + button.height + GAP
  if (above >= GAP) return { left, top: clamp(above, GAP, farTop) }
  if (below <= farTop) return { left, top: below }
  const beside = [button, gear]
    .flatMap((box) => [
      { left: box.left + box.width + GAP, top: box.top },
      { left: box.left - width - GAP, top: box.top },
    ])
    .find((spot) => spot.left >= GAP && spot.left <= farLeft)
  const gearEnd = gear.top + gear.height + GAP
  const spot = beside ?? { left, top: gearEnd <= farTop ? gearEnd : gear.top - height - GAP }
  return { left: spot.left, top: clamp(spot.top, GAP, farTop) }
}

function besideHalves(size: number, { view, halves, headerEnd, footerStart }: Surroundings): Spot {
  const above = Math.min(...halves.map((half) => half.top)) - size - GAP
  const below = Math.max(...halves.map((half) => half.top + half.height)) + GAP
  const safeTop = (headerEnd ?? 0) + GAP
  const safeEnd = Math.min(view.height, footerStart ?? view.height) - GAP
  if (above >= safeTop) return { left: 16, top: above }
  if (below + size <= safeEnd) return { left: 16, top: below }
  const top = Math.max(GAP, above)
  return { left: top < safeTop ? (view.width - size) / 2 : 16, top }
}

function overlap(one: Box, other: Box): boolean {
  return (
    one.left < other.left + other.width &&
    other.left < one.left + one.width &&
    one.top < other.top + other.height &&
    other.top < one.top + one.height
  )
}
