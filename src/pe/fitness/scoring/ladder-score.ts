import type { ItemKey } from '../items.ts'

type LadderRow = readonly [threshold: number, score: number]

/** Thresholds in the item's storage unit and the points they earn, in any order. */
export type Ladder = readonly LadderRow[]

/** The ladders of one sex and grade, in the order in which items are listed. */
export type GradeTable = Readonly<Partial<Record<ItemKey, Ladder>>>

/** Sex, then grade, then item. */
export type LookupTables = Readonly<Record<1 | 2, Readonly<Record<number, GradeTable>>>>

export interface TableScore {
  score: number
  /** The threshold that decided; null when the result falls short of the whole ladder. */
  threshold: number | null
}

/** What a version of the rules does; results bound to an older version must score again as they did. */
export interface LadderRules {
  /** A time faster than the fastest row earns full marks. */
  topAnchor: boolean
  /** A time between two rows earns the slower row. */
  timed: boolean
}

const PRESENT_RULES: LadderRules = { topAnchor: true, timed: true }

/** Scores a result by today's rules; null when there is no ladder or no result. */
export function scoreByTable(
  ladder: Ladder | null | undefined,
  raw: number | null | undefined,
): TableScore | null {
  return !ladder?.length || raw == null ? null : scoreOnLadder(ladder, raw, PRESENT_RULES)
}

export function scoreOnLadder(ladder: Ladder, raw: number, rules: LadderRules): TableScore {
  let lowest = ladder[0]
  let highest = lowest
  let top = 0
  // The nearest rows on both sides of the result; a row that it meets exactly is on both.
  let under: LadderRow | undefined
  let over: LadderRow | undefined
  for (const row of ladder) {
    if (lowest && row[0] < lowest[0]) lowest = row
    if (highest && row[0] > highest[0]) highest = row
    if (row[1] > top) top = row[1]
    if (row[0] <= raw && isBetter(row, under, 1)) under = row
    if (row[0] >= raw && isBetter(row, over, -1)) over = row
  }
  if (!lowest || !highest) return { score: 0, threshold: null }
  if (rules.topAnchor && ladder.length > 1 && lowest[1] === top && lowest[0] > 0 && raw < lowest[0]) {
    return { score: top, threshold: lowest[0] }
  }
  const best = rules.timed && lowest[1] > highest[1] ? over : under
  return best ? { score: best[1], threshold: best[0] } : { score: 0, threshold: null }
}

/** Whether a row lies further in a direction than another one, or has the higher score at the same threshold. */
function isBetter(row: LadderRow, other: LadderRow | undefined, direction: 1 | -1): boolean {
  if (!other) return true
  const gain = (row[0] - other[0]) * direction
  return gain > 0 || (gain === 0 && row[1] > other[1])
}

/** The threshold of the 100-point row, or null: the easiest one by the direction in which the ladder is written. */
export function fullLine100(ladder: Ladder | null | undefined): number | null {
  const first = ladder?.[0]
  const last = ladder?.at(-1)
  if (!first || !last) return null
  const direction = first[0] > last[0] ? -1 : 1
  let line: number | null = null
  for (const row of ladder ?? []) {
    if (row[1] === 100 && (line === null || (row[0] - line) * direction > 0)) line = row[0]
  }
  return line
}
