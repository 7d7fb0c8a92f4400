import { clamp } from '../../../../kit/numbers.ts'

/** The home page's panels in the order of its bottom bar. Others cannot be swiped to or from. */
const TABS: readonly string[] = ['home', 'register', 'training', 'records', 'me']

export interface Travel {
  dx: number
  dy: number
}

/** A finger nearer to the edge means the phone's own way back. */
export const EDGE_PX = 28
const DECIDED_PX = 12
const LEVEL = 1.6

/** The panel that a finger moving this way brings in; nothing at either end of the bar. */
export function neighbourOf(panel: string, dx: number): string | undefined {
  const at = TABS.indexOf(panel)
  return at < 0 ? undefined : TABS[dx > 0 ? at - 1 : at + 1]
}

export const isTab = (panel: string): boolean => TABS.includes(panel)

/** What the finger is up to: changing tabs, scrolling the page, or too early to say. */
export function kindOf({ dx, dy }: Travel): 'swipe' | 'scroll' | undefined {
  if (Math.max(Math.abs(dx), Math.abs(dy)) < DECIDED_PX) return undefined
  return Math.abs(dx) < LEVEL * Math.abs(dy) ? 'scroll' : 'swipe'
}

/** How far the panel follows the finger. */
export function shiftOf(dx: number, hasNeighbour: boolean): number {
  return Math.sign(dx) * Math.min(48, Math.abs(dx) * (hasNeighbour ? 0.26 : 0.08))
}

export function isFarEnough({ dx, dy }: Travel, viewWidth: number): boolean {
  const [across, down] = [Math.abs(dx), Math.abs(dy)]
  return across >= clamp(0.16 * viewWidth, 54, 100) && across > LEVEL * down
}

/** The side that a new panel comes from: 1 the right, -1 the left. */
export function sideOf(from: string, to: string): number {
  if (to === 'tools') return 1
  if (from === 'tools') return -1
  return Math.sign(TABS.indexOf(to) - TABS.indexOf(from))
}
