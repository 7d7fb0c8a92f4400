/*
 * Defines the zones of the court and turns the cloud's untyped heatmap into figures the page can
 * rely on. `readHeatmap` walks the known zones, not the reply, and `figuresOf` checks each figure,
 * so odd data ends up as undefined instead of reaching the display.
 */
import { entryOf, fieldsOf, isMap } from '../../../../kit/plain-data.ts'

/** A figure that the cloud left out is missing here too. */
export interface ShotFigures {
  att: number | undefined
  made: number | undefined
  pct: number | undefined
  points: number | undefined
}

export interface Heatmap {
  /**
   * Keyed by the zone's number as text, which indexing with the number itself also finds.
   */
  zones: Record<string, ShotFigures>
  total: ShotFigures
}

export interface Shooter {
  athleteId: string
  name: string
  mainEvent?: string | undefined
}

/** In reading order: the three-point line, the mid-range, and the basket at the bottom. */
export const SHOT_ZONES = [
  [6, '左底角3'],
  [7, '左45°3'],
  [8, '弧顶3'],
  [9, '右45°3'],
  [10, '右底角3'],
  [4, '左底中投'],
  [1, '左中距'],
  [2, '弧顶中距'],
  [3, '右中距'],
  [5, '右底中投'],
  [0, '篮下'],
] as const

/**
 * A reply without a map of zones gives undefined as a whole. Otherwise each known zone gets an
 * entry, if need be with every figure missing, and unknown zones are dropped.
 */
export function readHeatmap(data: unknown): Heatmap | undefined {
  const { zones, total } = fieldsOf(data)
  if (!isMap(zones)) return undefined
  const known = SHOT_ZONES.map(([zone]) => [zone, figuresOf(entryOf(zones, String(zone)))])
  return { zones: Object.fromEntries(known), total: figuresOf(total) }
}

/**
 * The lower bounds belong to the better band: 50 is hot, 49.9 and 35 are fair, 34.9 is cold. A
 * missing percentage gets no band, whereas 0 is cold.
 */
export function heatBand(pct: number | undefined): 'hot' | 'fair' | 'cold' | undefined {
  if (pct === undefined) return undefined
  return pct >= 50 ? 'hot' : pct >= 35 ? 'fair' : 'cold'
}

/**
 * Sorts a copy, and the sort is stable: players of each group keep their order, so A (football), B
 * (basketball), C (basketball) becomes B, C, A.
 */
export function basketballFirst(shooters: readonly Shooter[]): Shooter[] {
  const plays = ({ mainEvent }: Shooter) => Number(mainEvent === 'basketball')
  return [...shooters].sort((one, other) => plays(other) - plays(one))
}

function figuresOf(told: unknown): ShotFigures {
  const { att, made, pct, points } = fieldsOf(told)
  // Text such as "5" counts as missing and is not converted.
  const figure = (value: unknown) => (typeof value === 'number' ? value : undefined)
  return { att: figure(att), made: figure(made), pct: figure(pct), points: figure(points) }
}
