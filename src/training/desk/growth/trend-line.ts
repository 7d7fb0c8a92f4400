import type { GrowthRow } from './rows.ts'

type Point = GrowthRow['points'][number]

/** The edges of the line within a drawing of 760 × 250. */
export const PLOT = { left: 36, right: 724, top: 28, bottom: 222 }

export interface TrendLine {
  /** Oldest first. */
  dots: (Point & { x: number; y: number })[]
  min: number
  max: number
  /** The first, the middle one where there is one, and the last. */
  labelled: Point[]
}

/** The largest value is at the top, whichever direction is the better one. */
export function trendLineOf(points: readonly Point[]): TrendLine {
  const sorted = [...points].sort((one, other) => one.date - other.date)
  const scores = sorted.map(({ score }) => score)
  const [min, max, last] = [Math.min(...scores), Math.max(...scores), sorted.length - 1]
  const dots = sorted.map((point, at) => ({
    ...point,
    x: PLOT.left + (last === 0 ? 0.5 : at / last) * (PLOT.right - PLOT.left),
    y: PLOT.bottom - ((point.score - min) / (max - min || 1)) * (PLOT.bottom - PLOT.top),
  }))
  const places = [0, Math.floor(last / 2), last]
  return { dots, min, max, labelled: sorted.filter((_, at) => places.includes(at)) }
}
