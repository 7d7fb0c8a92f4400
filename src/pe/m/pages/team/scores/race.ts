import type { Env } from '../../../../../kit/env/env.ts'
import { localDate } from '../../../../../kit/time/local-date.ts'
import { EVENTS } from '../../../../team/events.ts'
import { type OpenTiming, ownTiming, type StopwatchState } from '../../../timing/stopwatch/record.ts'
import type { Place } from '../opening/place.ts'

/** The phone's stopwatch, as far as this page looks at it. */
export interface Stopwatch {
  /**
   * A race is started, and neither stopped nor discarded. With `keys`, one whose key begins so; with `day`, one that was
   * started on that day.
   */
  isOpen(keys?: string, day?: string): boolean
  lastResult(): RaceResult | null
}

export interface RaceResult {
  key: string
  ms: number
  at: number
  /** The day on which the race was started: a result has no other trace of it. */
  roundId?: string
}

export const raceKey = ({ team }: Place, event: string): string => `team:${team.id}:${event}`

export const dayOfRace = ({ actions }: OpenTiming): string => localDate({ now: () => actions[0]?.at ?? 0 })

export function isOpenRace(state: StopwatchState | null, keys = '', day = ''): boolean {
  const race = ownTiming(state)
  return race?.key.startsWith(keys) === true && (!day || dayOfRace(race) === day)
}

/**
 * The event that is being timed for this team. Nothing else on the stopwatch holds the page: neither a timing of another
 * team or page, nor a race that was left on an earlier day, paused or running.
 */
export function timedEvent(
  { env, stopwatch }: { env: Pick<Env, 'clock'>; stopwatch: Pick<Stopwatch, 'isOpen'> },
  place: Place,
): string | undefined {
  const today = localDate(env.clock)
  const events = place.task?.projects.map(({ key }) => key) ?? Object.keys(EVENTS)
  return events.find((event) => stopwatch.isOpen(raceKey(place, event), today))
}
