import { describeSecondsInput, formatScore, gradeOf, parseScoreInput, predictEvent } from './scores.ts'
import { sportPositions } from './sport-positions.ts'
import {
  DEFAULT_INITIAL_SCORE,
  EVENT_HIGHER_BETTER,
  EVENT_LABELS,
  EVENT_OPTIONS,
  EVENT_SPORT,
  EVENT_UNITS,
  EventOrder,
  GROUP_SPREAD_LIMIT,
  SPORT_EVENTS,
  SPORT_LABELS,
  SPORTS,
  THRESHOLD_REFERENCE_ITEMS,
} from './sports.ts'
import {
  eventLabel,
  findSubEvent,
  getSubEvents,
  inputTypeOfUnit,
  RUNNING_DISTANCES,
  SUB_EVENTS,
  setEventUniverse,
} from './sub-events.ts'

/** A sport has events, an event has sub-events: their names, units and directions, and the rules of a score. */
export const EventUniverse = {
  SPORTS,
  SPORT_LABELS,
  SPORT_EVENTS,
  EventOrder,
  EVENT_LABELS,
  EVENT_SPORT,
  EVENT_UNITS,
  EVENT_HIGHER_BETTER,
  EVENT_OPTIONS,
  GROUP_SPREAD_LIMIT,
  DEFAULT_INITIAL_SCORE,
  THRESHOLD_REFERENCE_ITEMS,
  SUB_EVENTS,
  RUNNING_DISTANCES,
  sportPositions,
  getSubEvents,
  findSubEvent,
  eventLabel,
  setEventUniverse,
  inputTypeOfUnit,
  parseScoreInput,
  gradeOf,
  formatScore,
  describeSecondsInput,
  predictEvent,
}
