/*
 * Turns stored results into two views of one event: a member's progress over time and a ranking of
 * members. Both drop the results that do not count and take the leading value from `bestOf`, so
 * they agree on who or what comes first. The curve adds the marks of `recomputePB` to each point,
 * while the board keeps one best for each member and ranks by value alone. Neither stores
 * anything.
 */
import { groupBy } from '../../kit/group-by.ts'
import { entryOf, listOf, textOf } from '../../kit/plain-data.ts'
import { eventOf } from './events.ts'
import { bestOf, recomputePB } from './personal-bests.ts'
import { type Eligible, eligibleIn, inTimeOrder, invalidTimeRecords, type TeamResult } from './results.ts'
import { hasLeft } from './statuses.ts'
import { roundHalfUp } from './values.ts'

/** One member's results of one event in time order, and what they come to; `delta` is positive when better. */
export function growthCurve(records: readonly TeamResult[], eventKey: string) {
  const event = eventOf(eventKey)
  const results = event ? inTimeOrder(eligibleIn(listOf(records), eventKey)) : []
  const [first, latest, best] = [results[0], results.at(-1), bestOf(results, eventKey)]
  if (!event || !first || !latest || !best) return { points: [], summary: null }

  // All records go in, since `recomputePB` itself keeps events and members apart; each point then
  // finds its mark by `record_id`.
  const marks = recomputePB(records)
  const points = results.map((result) => {
    const mark = entryOf(marks, textOf(result.record_id))
    return {
      record_id: result.record_id,
      date: result.date,
      value: result.raw_value,
      attempt: result.attempt || 1,
      source: result.source || '手工',
      comp_id: result.comp_id || null,
      comp_name: result.comp_name || null,
      is_pb: mark?.is_pb ?? false,
      is_day_best: mark?.is_day_best ?? false,
    }
  })
  // Times improve downwards, so the subtraction turns round: 14500 ms first and 14100 ms latest
  // give a gain of 400, and a slower latest result gives a negative one.
  const gain = event.dir === 'lower' ? first.raw_value - latest.raw_value : latest.raw_value - first.raw_value
  const summary = {
    n: points.length,
    first: first.raw_value,
    latest: latest.raw_value,
    best: best.raw_value,
    best_date: best.date,
    best_is_comp: Boolean(best.comp_id),
    pb_count: points.filter(({ is_pb }) => is_pb).length,
    invalid_count: invalidTimeRecords(records, eventKey).length,
    delta: roundHalfUp(gain * 100) / 100,
    dir: event.dir,
  }
  return { points, summary }
}

export interface PbBoardRow<Member, Result extends TeamResult> {
  member: Member
  best: Eligible<Result>
  n: number
  rank: number
  /** It shares the rank of the row before it. */
  tie: boolean
}

/** The members' bests in one event, ranked 1, 2, 2, 4; equal ones keep the members' order. */
export function pbBoard<Member extends { member_id: string; status?: unknown }, Result extends TeamResult>(
  records: readonly Result[],
  members: readonly Member[],
  eventKey: string,
  options?: { excludeExited?: boolean },
): PbBoardRow<Member, Result>[] {
  const byMember = groupBy(eligibleIn(listOf(records), eventKey), ({ member_id }) => member_id)
  // A repeated `member_id` yields one row, with the data of its last entry at the place of its
  // first.
  const listed = new Map(listOf(members).map((member) => [member.member_id, member]))
  const sign = eventOf(eventKey)?.dir === 'lower' ? 1 : -1
  const rows = [...listed.values()]
    .filter((member) => options?.excludeExited === false || !hasLeft(member))
    .flatMap((member) => {
      const results = byMember.get(member.member_id) ?? []
      const best = bestOf<Result>(results, eventKey)
      return best ? [{ member, best, n: results.length }] : []
    })
    .sort((a, b) => sign * (a.best.raw_value - b.best.raw_value))

  let rank = 0
  return rows.map((row, index) => {
    // The first row is compared with undefined and so is never a tie. Bests of 12000, 12000 and
    // 12300 ms get ranks 1, 1 and 3, because a new value takes its index plus one.
    const tie = row.best.raw_value === rows[index - 1]?.best.raw_value
    if (!tie) rank = index + 1
    return { ...row, rank, tie }
  })
}
