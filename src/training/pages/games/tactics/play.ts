/*
 * Holds the data of a play and the functions that change it, with no state of their own. Stored
 * data enters through readPlay, which checks it entry by entry; the other functions take a play
 * and answer with a changed copy. Where a stroke or an erasure has no effect they return the very
 * same object, so a comparison by identity tells whether anything changed.
 */
import * as v from 'valibot'
import { clamp } from '../../../../kit/numbers.ts'
import { fieldsOf, listOf } from '../../../../kit/plain-data.ts'

/**
 * The id and both coordinates are required, and an entry without them is dropped. A bad label or
 * side only falls back to its default. Coordinates are not held to 0–100 here.
 */
const playerForm = v.object({
  id: v.string(),
  x: v.number(),
  y: v.number(),
  label: v.fallback(v.string(), ''),
  /** A is the coach's own team. */
  side: v.fallback(v.picklist(['A', 'B']), 'A'),
})

/** The head is at the second point. */
const arrowForm = v.object({
  x1: v.number(),
  y1: v.number(),
  x2: v.number(),
  y2: v.number(),
  dashed: v.fallback(v.boolean(), false),
})

export type TacticPlayer = v.InferOutput<typeof playerForm>
export type TacticArrow = v.InferOutput<typeof arrowForm>

/** In percent of the board's width and height, so that a play looks the same on every screen. */
export interface Point {
  x: number
  y: number
}

export interface Play {
  players: readonly TacticPlayer[]
  arrows: readonly TacticArrow[]
}

export const BOARD_SPORTS = ['basketball', 'football'] as const

export type BoardSport = (typeof BOARD_SPORTS)[number]

export const EMPTY_PLAY: Play = { players: [], arrows: [] }

/**
 * All three are in percent of the board. At the exact limit a player at 6 is not grabbed, an arrow
 * at 4 is erased, and a stroke of 3 is dropped.
 */
const GRAB_REACH = 6
const ERASER_REACH = 4
const SHORTEST_ARROW = 3

/**
 * Larger y is lower on the screen, so the side stands at the bottom and plays upwards.
 */
export const PRESET_FORMATIONS = {
  basketball: formation('篮球 1-2-2 进攻落位', [
    [50, 78, '1'],
    [30, 58, '2'],
    [70, 58, '3'],
    [40, 38, '4'],
    [60, 38, '5'],
  ]),
  football: formation('足球 4-4-2 本队阵型', [
    [50, 88, 'GK'],
    [18, 74, '2'],
    [39, 77, '5'],
    [61, 77, '4'],
    [82, 74, '3'],
    [18, 52, '6'],
    [39, 55, '8'],
    [61, 55, '10'],
    [82, 52, '7'],
    [40, 30, '9'],
    [60, 30, '11'],
  ]),
}

/** Leaves out what cannot be drawn. */
export function readPlay(data: unknown): Play {
  const { players, arrows } = fieldsOf(data)
  return { players: readEach(playerForm, players), arrows: readEach(arrowForm, arrows) }
}

/**
 * The label is the count on that side plus one: with three players on side A the next is "4".
 * Players are told apart by id, not by label.
 */
export function withPlayer(play: Play, id: string, side: TacticPlayer['side']): Play {
  const label = String(play.players.filter((player) => player.side === side).length + 1)
  return { ...play, players: [...play.players, { id, x: side === 'A' ? 35 : 65, y: 50, label, side }] }
}

/** The nearest within reach; of two alike, the earlier. */
export function playerAt({ players }: Play, { x, y }: Point): TacticPlayer | undefined {
  // Vertical distance weighs more: a player 5 to the side is within reach, one 5 below measures
  // 1.2 × 5 = 6 and is not.
  const distance = (player: Point) => Math.hypot(player.x - x, 1.2 * (player.y - y))
  return players
    .filter((player) => distance(player) < GRAB_REACH)
    .sort((one, other) => distance(one) - distance(other))[0]
}

export const withPlayerAt = (play: Play, id: string, to: Point): Play => ({
  ...play,
  players: play.players.map((player) => (player.id === id ? { ...player, ...to } : player)),
})

/** A stroke too short to be meant adds nothing. */
export function withArrow(play: Play, arrow: TacticArrow): Play {
  const length = Math.hypot(arrow.x2 - arrow.x1, arrow.y2 - arrow.y1)
  return length > SHORTEST_ARROW ? { ...play, arrows: [...play.arrows, arrow] } : play
}

/**
 * Takes every arrow within reach, not just the nearest, and leaves the players alone.
 */
export function erasedAt(play: Play, point: Point): Play {
  const arrows = play.arrows.filter((arrow) => distanceTo(arrow, point) > ERASER_REACH)
  return arrows.length < play.arrows.length ? { ...play, arrows } : play
}

function distanceTo({ x1, y1, x2, y2 }: TacticArrow, { x, y }: Point): number {
  const [dx, dy] = [x2 - x1, y2 - y1]
  // Share of the way along the arrow at which the point lies: for (0,50) to (100,50) and the point
  // (52,52) it is 5200 / 10000 = 0.52, so the distance is 2. An arrow of no length would divide by
  // zero; with 1 instead, its start is measured.
  const along = ((x - x1) * dx + (y - y1) * dy) / (dx * dx + dy * dy || 1)
  // Without the limit, a touch beyond either end would count as on the arrow's extended line.
  const nearest = clamp(along, 0, 1)
  return Math.hypot(x1 + nearest * dx - x, y1 + nearest * dy - y)
}

/**
 * Ids follow the position in the list, a0, a1 and so on, so they are unique within one formation
 * only.
 */
function formation(name: string, places: [x: number, y: number, label: string][]) {
  return {
    name,
    players: places.map(([x, y, label], at): TacticPlayer => ({ id: `a${at}`, x, y, label, side: 'A' })),
  }
}

/**
 * An entry that fails its form is left out without affecting the others, whose order stays.
 */
function readEach<Entry>(form: v.GenericSchema<unknown, Entry>, list: unknown): Entry[] {
  return listOf(list).flatMap((entry) => {
    const read = v.safeParse(form, entry)
    return read.success ? [read.output] : []
  })
}
