import { groupBy } from '../../kit/group-by.ts'
import { listOf, setEntry, textOf } from '../../kit/plain-data.ts'
import { eventOf, isBetter } from './events.ts'
import { dayOf, type Eligible, eligibleIn, inTimeOrder, pbEligible, type TeamResult } from './results.ts'

export interface PbMark {
  /** It was a personal best when it was achieved. */
  is_pb: boolean
  is_day_best: boolean
  /** The member's personal best in the event by now. */
  best: number
}

export interface PbJudgement {
  is_pb: boolean
  prev_best: number | null
  /** Absent when the new result itself does not count. */
  prev_is_comp?: boolean
}

/** Of equal values a competition's is the best, then the later one. */
export function bestOf<Result extends TeamResult>(
  records: readonly Result[],
  eventKey: unknown,
): Eligible<Result> | null {
  const event = eventOf(eventKey)
  if (!event) return null
  let best: Eligible<Result> | null = null
  for (const result of eligibleIn(listOf(records), eventKey)) {
    if (!best || outranks(event.dir, result, best)) best = result
  }
  return best
}

function outranks(dir: string, result: Eligible<TeamResult>, best: Eligible<TeamResult>): boolean {
  if (result.raw_value !== best.raw_value) return isBetter(dir, result.raw_value, best.raw_value)
  if (Boolean(result.comp_id) !== Boolean(best.comp_id)) return Boolean(result.comp_id)
  return textOf(result.date) > textOf(best.date)
}

/** A new result against the member's best alone; it knows nothing of days. */
export function judgePB(existingRecords: readonly TeamResult[], newRecord: TeamResult): PbJudgement {
  const event = eventOf(newRecord?.event)
  if (!event || !pbEligible(newRecord)) return { is_pb: false, prev_best: null }
  const best = bestOf(existingRecords, newRecord.event)
  return {
    is_pb: !best || isBetter(event.dir, newRecord.raw_value, best.raw_value),
    prev_best: best?.raw_value ?? null,
    prev_is_comp: Boolean(best?.comp_id),
  }
}

/** The marks by `record_id`, for any number of members and events. A result that does not count has none. */
export function recomputePB(records: readonly TeamResult[]): Record<string, PbMark> {
  const counting = listOf(records)
    .filter(pbEligible)
    .filter(({ event }) => eventOf(event))
  const marks: Record<string, PbMark> = {}
  for (const group of groupBy(counting, ({ event, member_id }) => `${event}:${textOf(member_id)}`).values()) {
    const dir = eventOf(group[0]?.event)?.dir
    const dayBests = new Set(dayBestsOf(inTimeOrder(group), dir))
    const bests = new Set<TeamResult>()
    let best = Number.NaN
    for (const result of dayBests) {
      if (bests.size > 0 && !isBetter(dir, result.raw_value, best)) continue
      bests.add(result)
      best = result.raw_value
    }
    for (const result of group) {
      setEntry(marks, textOf(result.record_id), {
        is_pb: bests.has(result),
        is_day_best: dayBests.has(result),
        best,
      })
    }
  }
  return marks
}

function dayBestsOf(ordered: readonly Eligible<TeamResult>[], dir: string | undefined) {
  return [...groupBy(ordered, ({ date }) => dayOf(date)).values()].map((day) =>
    day.reduce((best, result) => (isBetter(dir, result.raw_value, best.raw_value) ? result : best)),
  )
}
