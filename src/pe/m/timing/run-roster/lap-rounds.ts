import type { StopwatchLap } from '../stopwatch/record.ts'

/** The laps of one run of the stopwatch on the timer page. */
export interface TimerLapRound {
  /** The stopwatch's own record carries the same id. */
  id: string
  /** The class that the page was opened for. */
  source: string
  owner: string | null
  laps: TimerLap[]
  /** It has been handed to the in-class test. */
  handed?: boolean
  /** As the result of what. */
  project?: string
  /** How many of the stopwatch's laps the teacher has cleared away. */
  cleared?: number
}

/** A time in whole milliseconds, and how long after the one before it. */
export interface TimerLap {
  ms: number
  delta: number
  at: number
}

/** A run of the stopwatch, going on or ended. */
export interface RoundTiming {
  kind?: 'stop'
  roundId: string
  laps: readonly Pick<StopwatchLap, 'ms' | 'at'>[]
}

export interface LapRow {
  place: number
  split: number
  total: number
}

export function newRoundId(now: number, fraction: number): string {
  return `r-${now.toString(36)}-${fraction.toString(36).slice(2, 9)}`
}

/** The last sign of life: the newest lap, or else the start, which the id tells. */
export function roundTime({ id, laps }: TimerLapRound): number {
  const begun = /^r-([0-9a-z]+)/.exec(id)?.[1]
  return Math.max(laps.at(-1)?.at ?? 0, begun ? Number.parseInt(begun, 36) : 0)
}

export function isSameDay(one: number, other: number): boolean {
  return new Date(one).toDateString() === new Date(other).toDateString()
}

/**
 * What the stopwatch holds for a round, in the order of the times: keys and fingers may report out of order.
 * A run that ended without a lap has one, its end.
 */
export function lapsOf(
  timing: RoundTiming & Partial<Pick<StopwatchLap, 'ms' | 'at'>>,
  cleared = 0,
): TimerLap[] {
  const { kind, ms = 0, at = 0, laps } = timing
  const taken = laps.length > 0 || kind !== 'stop' ? laps : [{ ms, at }]
  const times = taken
    .slice(cleared)
    .map((lap) => ({ ms: Math.round(lap.ms), at: lap.at }))
    .sort((a, b) => a.ms - b.ms)
  return times.map(({ ms, at }, place) => ({ ms, delta: ms - (times[place - 1]?.ms ?? 0), at }))
}

/** Newest first. Rounded before they are subtracted, so that the splits add up to the totals shown. */
export function lapRows(laps: readonly TimerLap[]): LapRow[] {
  const totals = laps.map(({ ms }) => Math.round(ms / 10) * 10)
  return totals.map((total, at) => ({ place: at + 1, total, split: total - (totals[at - 1] ?? 0) })).reverse()
}

/** Whom the page is for at this moment. */
interface Viewer {
  /** The run that the stopwatch holds for this page. */
  roundId: string | undefined
  source: string
  owner: string | null
  now: number
}

export interface RoundsOnShow {
  current: TimerLapRound | undefined
  /** Today's other rounds of this teacher. */
  earlier: TimerLapRound[]
  /** The latest round, when it belongs to another class and this page has none. */
  elsewhere: TimerLapRound | undefined
}

export function roundsOnShow(rounds: readonly TimerLapRound[], viewer: Viewer): RoundsOnShow {
  const { roundId, source, owner, now } = viewer
  const current = rounds.find(({ id }) => id === roundId)
  const isListed = (round: TimerLapRound) =>
    round.owner === owner && round.laps.length > 0 && isSameDay(roundTime(round), now)
  const last = rounds.at(-1)
  return {
    current,
    earlier: rounds.filter((round) => round !== current && isListed(round)),
    elsewhere: !current && last && last.source !== source && isListed(last) ? last : undefined,
  }
}
