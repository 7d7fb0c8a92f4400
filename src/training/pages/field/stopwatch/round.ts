import {
  lapUnconfirmed,
  type StopwatchLap,
  type StopwatchRound,
  stopwatchScore,
} from '../../../records/stopwatch-round.ts'

export const hasBegun = ({ running, time, laps }: StopwatchRound): boolean =>
  running || time > 0 || laps.length > 0

export const isStoppedWithContent = (round: StopwatchRound): boolean => !round.running && hasBegun(round)

/** Such a lap may be in the cloud: it keeps its athlete and its place, and the round keeps its event. */
export const isSent = (lap: StopwatchLap): boolean => lap.submission !== undefined || lap.saved === true

export const hasLap = ({ laps }: StopwatchRound, athleteId: string): boolean =>
  laps.some((lap) => lap.athleteId === athleteId)

export const mayTakeLap = (round: StopwatchRound, athleteId: string): boolean =>
  round.rosterIds.includes(athleteId) && !hasLap(round, athleteId)

/** The device's clock was set back to before the start. */
export const hasClockFault = ({ running, base }: StopwatchRound, now: number): boolean =>
  running && now < base

export const started = (round: StopwatchRound, at: number): StopwatchRound => ({
  ...round,
  running: true,
  base: at - round.time,
})

export const stopped = (round: StopwatchRound, at: number): StopwatchRound => ({
  ...round,
  running: false,
  time: Math.max(0, at - round.base),
  base: 0,
})

/** A lap without a name can only be bound in finish order. */
export const withLap = (round: StopwatchRound, lap: StopwatchLap): StopwatchRound => ({
  ...round,
  mode: lap.athleteId ? round.mode : 'arrival',
  laps: [...round.laps, lap],
})

export const withLapChanged = (
  round: StopwatchRound,
  lapId: string,
  change: Partial<StopwatchLap>,
): StopwatchRound => ({
  ...round,
  laps: round.laps.map((lap) => (lap.id === lapId ? { ...lap, ...change } : lap)),
})

/** Nobody knows what became of a save that a reload cut off. */
export const withSavesCutOff = (round: StopwatchRound): StopwatchRound => ({
  ...round,
  laps: round.laps.map((lap) => (lap.saveState === 'saving' ? { ...lap, saveState: 'unknown' } : lap)),
})

export function withEvent(round: StopwatchRound, event: { key: string; label: string }): StopwatchRound {
  const { prepared } = round
  return {
    ...round,
    event: event.key,
    ...(prepared && { prepared: { ...prepared, eventLabel: event.label } }),
  }
}

/** After the last group, and for a group that is gone, the choice stays. */
export function groupAfter(groups: readonly { id: string }[], groupId: string | null): string | null {
  const at = groups.findIndex(({ id }) => id === groupId)
  return (at >= 0 && groups[at + 1]?.id) || groupId
}

export function countLaps({ laps, rosterIds }: StopwatchRound) {
  const bound = laps.filter((lap) => lap.athleteId).length
  return {
    bound,
    unbound: laps.length - bound,
    untested: Math.max(0, rosterIds.length - bound),
    unconfirmed: laps.filter(lapUnconfirmed).length,
  }
}

/** What the coach agrees to in a confirmation: it holds while this text is the same. */
export const outlineOf = ({ id, event, laps }: StopwatchRound): string =>
  JSON.stringify([id, event, laps.map((lap) => [lap.id, lap.athleteId, lap.saved])])

export const scoreRecordOf = ({ event, groupId }: StopwatchRound, lap: StopwatchLap, athleteId: string) => ({
  athleteId,
  score: stopwatchScore(lap.ms),
  date: lap.date,
  event,
  ...(groupId && { groupId }),
})
