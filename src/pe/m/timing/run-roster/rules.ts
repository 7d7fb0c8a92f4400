import { type Ladder, scoreByTable } from '../../../fitness/scoring/ladder-score.ts'

/** One result of a heat. A list of them stands in finish order. */
export interface RunRosterLap {
  /** The time as the page shows it. */
  text: string
  /** The student whose time it is; empty while nobody has been found for it. */
  key: string
}

/** A gap in a list counts as a time that belongs to nobody yet. */
type Laps = readonly (Partial<Pick<RunRosterLap, 'key'>> | null | undefined)[] | null | undefined

/** What a tap on a student does to the times. */
export interface TapPlan {
  kind: 'assign' | 'unassign' | 'empty' | 'full'
  /** -1 where no time is concerned. */
  index: number
}

/** The time is there and belongs to nobody yet. */
export function isOpen(lap: RunRosterLap | undefined): boolean {
  return lap !== undefined && !lap.key
}

/** The first time that belongs to nobody yet, or -1. */
export function nextOpen(laps: Laps): number {
  return (laps ?? []).findIndex((lap) => !lap?.key)
}

/** The time of this student, or -1. */
export function indexOfKey(laps: Laps, key: string): number {
  return key ? (laps ?? []).findIndex((lap) => lap?.key === key) : -1
}

/** A student who has a time always gives it back first: nobody ever has two. */
export function planTap(laps: Laps, key: string): TapPlan {
  const own = indexOfKey(laps, key)
  if (own >= 0) return { kind: 'unassign', index: own }
  if (!laps?.length) return { kind: 'empty', index: -1 }
  const open = nextOpen(laps)
  return { kind: open >= 0 ? 'assign' : 'full', index: open }
}

/** Finds a student by the last digits of the number; `many` when several fit, null when nobody does. */
export function matchNumber<T extends { no: string }>(
  entries: readonly T[] | null | undefined,
  digits: string,
): T | { many: number } | null {
  const typed = String(digits ?? '')
  if (!typed) return null
  const hits = (entries ?? []).filter(
    ({ no }) => String(no).slice(-typed.length).padStart(typed.length, '0') === typed,
  )
  return hits.length > 1 ? { many: hits.length } : (hits[0] ?? null)
}

/** By number; students without one come last, in the order in which they were given. */
export function sortStudents<T extends { number?: string | undefined }>(
  students: readonly T[] | null | undefined,
): T[] {
  return [...(students ?? [])].sort(({ number: a = '' }, { number: b = '' }) => {
    if (!a || !b) return Number(!a) - Number(!b)
    const [first, second] = [Number(a), Number(b)]
    const differ = Number.isFinite(first) && Number.isFinite(second) && first !== second
    return differ ? first - second : a === b ? 0 : a.localeCompare(b)
  })
}

/** The score of a time; null for tables in which more is better, and without a table or a time. */
export function scoreTimingTable(
  points: Ladder | null | undefined,
  raw: number | null | undefined,
): number | null {
  const [first] = points ?? []
  if (!points || !first || !Number.isFinite(raw)) return null
  const time = Number(raw)
  const fastest = points.reduce((best, point) => (point[0] < best[0] ? point : best), first)
  const slowest = points.reduce((worst, point) => (point[0] > worst[0] ? point : worst), first)
  if (fastest[1] <= slowest[1]) return null
  if (fastest[0] > 0 && time < fastest[0]) return Math.max(...points.map(([, score]) => score))
  return scoreByTable(points, time)?.score ?? null
}
