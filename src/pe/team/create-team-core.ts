/*
 * Assembles the team rules, catalogues and storage into one object for callers. Functions that
 * need nothing from outside are handed on unchanged; those that need the clock, storage or ids are
 * bound here to the given `world`, so callers do not pass it themselves. Each call creates its own
 * store.
 */
import { localDate } from '../../kit/time/local-date.ts'
import { GRADE_CN } from '../class-key.ts'
import { growthCurve, pbBoard } from './boards.ts'
import { EVENT_ALIAS, EVENT_GROUPS, EVENTS, eventLabel, isBetter } from './events.ts'
import { CN_NUM, classKeyOf } from './leave-link/class-key.ts'
import { isLinkableLeave } from './leave-link/leaves.ts'
import { applyLeaveLink, LEAVE_LINK_SOURCE, type LeaveLinkInput, planLeaveLink } from './leave-link/plan.ts'
import { bestOf, judgePB, recomputePB } from './personal-bests.ts'
import { invalidTimeRecords, pbEligible, recordTimeError } from './results.ts'
import { DEFAULT_SPORT, PENDING_EVENTS, SPORTS, sportLabel } from './sports.ts'
import { canTransition, STATUS, TRANSITIONS } from './statuses.ts'
import { createTeamStore, type TeamWorld, uid } from './store/store.ts'
import { DOW_CN, teamToday } from './today.ts'
import { fmtVal, normalizeInput, parseTimeToMs } from './values.ts'

type TodayOf = Parameters<typeof teamToday>

export function createTeamCore(world: TeamWorld) {
  const { clock } = world
  return {
    version: '0.2.0',

    EVENTS,
    EVENT_ALIAS,
    EVENT_GROUPS,
    SPORTS,
    DEFAULT_SPORT,
    sportLabel,
    PENDING_EVENTS,
    eventLabel,
    STATUS,
    TRANSITIONS,
    canTransition,
    normalizeInput,
    parseTimeToMs,
    fmtVal,
    isBetter,
    pbEligible,
    invalidTimeRecords,
    recordTimeError,

    bestOf,
    judgePB,
    recomputePB,
    growthCurve,
    pbBoard,
    // An empty `date` counts as missing too, and today is worked out from the clock on each call,
    // not once at creation.
    teamToday: (team: TodayOf[0], members: TodayOf[1], date?: string) =>
      teamToday(team, members, date || localDate(clock)),
    DOW_CN,
    localDate: (time?: number | string | Date) => localDate(clock, time),

    STORE: createTeamStore(world),
    uid: () => uid(world),

    GRADE_CN,
    CN_NUM,
    classKeyOf,
    LEAVE_LINK_SOURCE,
    isLinkableLeave,
    // The time given here is only the fallback: `planLeaveLink` prefers a `nowIso` in the input.
    planLeaveLink: (input?: LeaveLinkInput) =>
      planLeaveLink(input ?? {}, new Date(clock.now()).toISOString()),
    applyLeaveLink,
  }
}
