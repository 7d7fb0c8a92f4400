/** One finish of a heat. */
export interface RoundLap {
  seconds: number
  /** The student whose time it is; empty while it is nobody's. */
  key: string
}

/** The finishes of one heat, in their order, until they are somebody's scores. */
export type Round = readonly RoundLap[]

/** A time of the stopwatch in seconds, rounded to hundredths as the stopwatch itself shows its laps. */
export const lapSeconds = (ms: number): number => Math.round(Math.round(ms) / 10) / 100

export const withLap = (round: Round, seconds: number): Round => [...round, { seconds, key: '' }]

/** A missed finish in its place by time, after those that are as fast. */
export function withMissedLap(round: Round, seconds: number): Round {
  const at = round.filter((lap) => lap.seconds <= seconds).length
  return [...round.slice(0, at), { seconds, key: '' }, ...round.slice(at)]
}

export const withoutLap = (round: Round, at: number): Round => round.filter((_, place) => place !== at)

/** Nothing when the lap is taken or the student has another one: nobody ever has two. */
export function withRunner(round: Round, at: number, key: string): Round | undefined {
  const isFree = round[at]?.key === '' && !round.some((lap) => lap.key === key)
  return isFree ? withKey(round, at, key) : undefined
}

export const withoutRunner = (round: Round, at: number): Round => withKey(round, at, '')

/** The runners of this lap and the next change places; the times stay. Nothing for the last lap. */
export function withRunnersSwapped(round: Round, at: number): Round | undefined {
  const [first, second] = [round[at], round[at + 1]]
  return first && second && withKey(withKey(round, at, second.key), at + 1, first.key)
}

export const boundLaps = (round: Round): Round => round.filter(({ key }) => key)

const withKey = (round: Round, at: number, key: string): Round =>
  round.map((lap, place) => (place === at ? { ...lap, key } : lap))
