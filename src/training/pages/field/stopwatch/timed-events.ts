import { EVENT_SPORT, EventOrder, SPORT_EVENTS, type SportKey } from '../../../catalogue/sports.ts'
import { findSubEvent, getSubEvents, type SubEvent, withoutRepeats } from '../../../catalogue/sub-events.ts'

const isTimed = (item: SubEvent | undefined) => item?.inputType === 'time'

/** The sub-event, if a stopwatch can measure it. */
export const timedEvent = (key: string): SubEvent | undefined => [findSubEvent(key)].find(isTimed)

/** Built in and the school's own; a sport without any is left out. */
export function timedEventsBySport(): { sport: SportKey; items: SubEvent[] }[] {
  const withTimes = EventOrder.filter((event) => getSubEvents(event).some(isTimed))
  return [...new Set(withTimes.map((event) => EVENT_SPORT[event]))].map((sport) => ({
    sport,
    items: withoutRepeats(SPORT_EVENTS[sport].flatMap((event) => getSubEvents(event).filter(isTimed))),
  }))
}
