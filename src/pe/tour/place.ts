import type { Box, Size } from '../../kit/box.ts'
import { clamp } from '../../kit/numbers.ts'
import type { TourStep } from './definition.ts'

const HOLE_PAD = 6
const HOLE_RADIUS = 10
const CARD_GAP = 14
const MARGIN = 12

/** What is seen of the target and a little around it. */
export function holeAround(target: Box, view: Size): Box {
  const left = clamp(target.left - HOLE_PAD, 0, view.width)
  const top = clamp(target.top - HOLE_PAD, 0, view.height)
  return {
    left,
    top,
    width: clamp(target.left + target.width + HOLE_PAD, 0, view.width) - left,
    height: clamp(target.top + target.height + HOLE_PAD, 0, view.height) - top,
  }
}

/** The outline of everything but the hole, as a clip path. */
export function shadePath({ left, top, width, height }: Box, view: Size): string {
  const r = Math.min(HOLE_RADIUS, width / 2, height / 2)
  const corner = (x: number, y: number) => `a${r} ${r} 0 0 1 ${x * r} ${y * r}`
  const [across, down] = [width - 2 * r, height - 2 * r]
  const hole = [
    `M${left + r} ${top}h${across}${corner(1, 1)}`,
    `v${down}${corner(-1, 1)}`,
    `h${-across}${corner(-1, -1)}`,
    `v${-down}${corner(1, -1)}z`,
  ]
  return `path(evenodd, "M0 0H${view.width}V${view.height}H0z${hole.join('')}")`
}

/** Where the card stands: on its side of the target, pushed back into view; in the middle without a target. */
export function placeCard(
  target: Box | undefined,
  side: TourStep['place'],
  card: Size,
  view: Size,
): { left: number; top: number } {
  const { left, top, width, height } = target ?? { left: 0, top: 0, ...view }
  const centred = { left: left + (width - card.width) / 2, top: top + (height - card.height) / 2 }
  const beside = {
    top: { left: centred.left, top: top - CARD_GAP - card.height },
    bottom: { left: centred.left, top: top + height + CARD_GAP },
    left: { left: left - CARD_GAP - card.width, top: centred.top },
    right: { left: left + width + CARD_GAP, top: centred.top },
  }
  const place = target ? (beside[side ?? 'bottom'] ?? beside.bottom) : centred
  return {
    left: Math.round(clamp(place.left, MARGIN, view.width - card.width - MARGIN)),
    top: Math.round(clamp(place.top, MARGIN, view.height - card.height - MARGIN)),
  }
}
