/*
 * Turns a list of results into a ranking per event and a first-to-last change per member and
 * event. Both keep only results that the core accepts for bests, and leave the direction of each
 * event to its `isBetter`. The input must already be in date order: progress takes the ends of
 * each series as they stand, and a tie for best goes to the earlier result.
 */
import { groupBy } from '../../../../kit/group-by.ts'
import { entryOf } from '../../../../kit/plain-data.ts'
import type { TeamEvent } from '../../../team/events.ts'
import type { FeedTeamRecord } from '../../feed/feed.ts'
import type { Engines } from '../engines.ts'

export interface TeamBoard extends Pick<TeamEvent, 'name' | 'unit' | 'dir'> {
  event: string
  unitLabel: string
  rows: { memberId: string; name: string; best: number; date: string; display: string }[]
}

/** A member's first result in an event against their last. */
export interface TeamProgress {
  memberId: string
  name: string
  event: string
  eventName: string
  first: number
  last: number
  from: string
  to: string
  deltaText: '持平' | '进步' | '退步'
  firstDisplay: string
  lastDisplay: string
}

type Core = Engines['TC']

type NameOf = (memberId: string) => string

/** A board for each event of the catalogue that occurs among the results, which stand in date order. */
export function boardsOf(records: readonly FeedTeamRecord[], nameOf: NameOf, core: Core): TeamBoard[] {
  return [...groupBy(records, ({ event }) => event)].flatMap(([event, results]) => {
    const definition = entryOf(core.EVENTS, event)
    // An event that the catalogue does not know has no direction or unit, so it gets no board.
    if (!definition) return []
    const { name, unit, dir } = definition
    const beats = (one: FeedTeamRecord, other: FeedTeamRecord) =>
      core.isBetter(dir, resultOf(one), resultOf(other))
    // A later result replaces the best only by beating it, so an equalled best keeps its first
    // date. The sort compares both ways: 1 puts the other first, -1 keeps this one ahead, and 0
    // leaves equals in their present order.
    const rows = [...groupBy(eligibleOf(results, core), ({ member_id }) => member_id).values()]
      .map((own) => own.reduce((best, result) => (beats(result, best) ? result : best)))
      .sort((one, other) => Number(beats(other, one)) - Number(beats(one, other)))
      .map((best) => ({
        memberId: best.member_id,
        name: nameOf(best.member_id),
        best: resultOf(best),
        date: best.date,
        display: core.fmtVal(event, resultOf(best)),
      }))
    return { event, name, unit, unitLabel: unitLabelOf(definition), dir, rows }
  })
}

export function progressOf(records: readonly FeedTeamRecord[], nameOf: NameOf, core: Core): TeamProgress[] {
  // The pair is written as JSON so that two different pairs cannot run together into the same key.
  const series = groupBy(eligibleOf(records, core), ({ member_id, event }) =>
    JSON.stringify([member_id, event]),
  )
  return [...series.values()].flatMap(([earliest, ...later]) => {
    const { member_id, event } = earliest
    const [latest, definition] = [later.at(-1), entryOf(core.EVENTS, event)]
    // A single result leaves `later` empty and so shows no progress.
    if (!latest || !definition) return []
    const [first, last] = [resultOf(earliest), resultOf(latest)]
    // Asks only whether the last beats the first, so equal results would read as 退步 here; the
    // check for equality below puts 持平 in its place. Where less is better, 9.4 followed by 9.0 is
    // 进步.
    const change = core.isBetter(definition.dir, last, first) ? '进步' : '退步'
    return {
      memberId: member_id,
      name: nameOf(member_id),
      event,
      eventName: definition.name,
      first,
      last,
      from: earliest.date,
      to: latest.date,
      deltaText: first === last ? '持平' : change,
      firstDisplay: core.fmtVal(event, first),
      lastDisplay: core.fmtVal(event, last),
    }
  })
}

function unitLabelOf({ kind, unit }: TeamEvent): string {
  if (kind === 'time') return '秒'
  return unit === 'cm' ? '厘米' : unit
}

const eligibleOf = (records: readonly FeedTeamRecord[], core: Core) =>
  records.filter((record): boolean => core.pbEligible(record))

/**
 * Boards and progress both compare numbers through this, as text would put "10" before "9".
 */
const resultOf = (record: FeedTeamRecord) => Number(record.raw_value)
