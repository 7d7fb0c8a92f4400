import type { Box, Size } from '../../../../kit/box.ts'
import { clamp } from '../../../../kit/numbers.ts'

const HOLE_PAD = 8
const CARD_GAP = 10
const MARGIN = 12
/** The home page's tabs stay in sight. */
const TAB_BAR = 86

/** The bright place around a target; nothing when none of it is on the screen. */
export function holeAround(target: Box, view: Size): Box | undefined {
  const left = Math.round(clamp(target.left - HOLE_PAD, 0, view.width))
  const top = Math.round(clamp(target.top - HOLE_PAD, 0, view.height))
  const width = Math.round(clamp(target.left + target.width + HOLE_PAD, 0, view.width)) - left
  const height = Math.round(clamp(target.top + target.height + HOLE_PAD, 0, view.height)) - top
  return width > 0 && height > 0 ? { left, top, width, height } : undefined
}

/** Where the card stands: below the hole, else above it, else over its lower end. */
export function placeCard(hole: Box, card: Size, view: Size): { left: number; top: number } {
  const lowest = view.height - TAB_BAR - card.height
  const below = hole.top + hole.height + CARD_GAP
  const above = hole.top - CARD_GAP - card.height
  const top = below <= lowest ? below : above >= MARGIN ? above : lowest
  const left = hole.left + (hole.width - card.width) / 2
  return {
    left: Math.round(clamp(left, MARGIN, view.width - card.width - MARGIN)),
    top: Math.round(clamp(top, MARGIN, view.height - card.height - MARGIN)),
  }
}

/** How far the page has to scroll to show the target; 0 when it is in sight. */
export function scrollNeeded(target: Box, view: Size): number {
  const inSight = target.top >= HOLE_PAD && target.top + target.height <= view.height - TAB_BAR
  return inSight ? 0 : Math.round(target.top - Math.max(MARGIN, (view.height - target.height) / 2))
}
