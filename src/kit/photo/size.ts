import type { Size } from '../box.ts'

/** The most pixels that a photo may have: on its longer side, or in its width whatever its height. */
export type SizeLimit = { longerSide: number } | { width: number }

/** The size within the limit, in proportion: never larger than it was, and no side thinner than a pixel. */
export function fitted({ width, height }: Size, limit: SizeLimit): Size {
  const room = 'width' in limit ? limit.width / width : limit.longerSide / Math.max(width, height)
  const scaled = (side: number) => Math.max(1, Math.round(side * Math.min(1, room)))
  return { width: scaled(width), height: scaled(height) }
}
