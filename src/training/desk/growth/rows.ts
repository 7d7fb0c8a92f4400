/*
 * Turns the cloud's score series and attendance statistics into the rows that the growth cards and
 * the report show. Series are matched with the team's members, tidied by growthRowOf, filtered and
 * ranked; the averages and texts are then worked out from those rows. Missing names, classes and
 * numbers are replaced here, so the cards need few checks of their own.
 */
import { sumOf } from '../../../kit/numbers.ts'
import { listOf } from '../../../kit/plain-data.ts'
import type { AttendanceStats } from '../../api/endpoints/attendance.ts'
import type { ScoreSeries } from '../../records/records-api.ts'
import { NO_VALUE } from '../formats.ts'
import { type MemberMap, NO_CLASS, NO_NAME } from '../team.ts'

export interface GrowthRow {
  athleteId: string
  name: string
  className: string
  event: string
  count: number
  first: number | null | undefined
  last: number | null | undefined
  best: number | null | undefined
  /** The cloud's own figure; null where it could not compare. */
  improvementPct: number | null
  /**
   * Both numbers come from Number(), in the order of the cloud; trendLineOf sorts its own copy by
   * date.
   */
  points: { date: number; score: number }[]
}

export type AttendanceClassRow = NonNullable<AttendanceStats['classSummary']>[number]

/**
 * Ranks rows without a comparison below real percentages. It serves sorting only and never reaches
 * a row.
 */
const UNKNOWN_RANK = -9999

/** The team's members who have results, the most improved first. */
export function growthRowsOf(
  series: readonly ScoreSeries[],
  memberIds: readonly string[],
  members: MemberMap,
): GrowthRow[] {
  // Rates of 5, null and 8 give the order 8, 5, null. Two nulls differ by zero, so the one with
  // more results comes first.
  const rankOf = (row: GrowthRow) => row.improvementPct ?? UNKNOWN_RANK
  return series
    .map((entry) => growthRowOf(entry, members))
    .filter(({ athleteId, points }) => memberIds.includes(athleteId) && points.length > 0)
    .sort((one, other) => rankOf(other) - rankOf(one) || other.count - one.count)
}

export function averageImprovement(rows: readonly GrowthRow[]): number | null {
  // Null becomes an empty list and vanishes in flatMap, then NaN is filtered out. Rates of 10,
  // null and -4 average to 3, not 2; with none known the result is null rather than a division by
  // zero.
  const known = rows.flatMap(({ improvementPct }) => improvementPct ?? []).filter(Number.isFinite)
  return known.length > 0 ? sumOf(known) / known.length : null
}

/** With a plus before a gain. */
export function improvementText(percent: number | null): string {
  // 3.2 gives +3.2%, -1.5 keeps its own minus, and 0 gives 0.0% without a sign.
  return percent === null ? NO_VALUE : `${percent > 0 ? '+' : ''}${percent.toFixed(1)}%`
}

/** The classes that have marks, the best attended first. */
export function attendanceClassRows(statistics: AttendanceStats | undefined): AttendanceClassRow[] {
  // Anything that is no number counts as 0, so a class with an unreadable total drops out in the
  // filter below.
  return listOf(statistics?.classSummary)
    .map(({ className, rate, total, late, absent }) => ({
      className: className || NO_CLASS,
      rate: Number(rate) || 0,
      total: Number(total) || 0,
      late: Number(late) || 0,
      absent: Number(absent) || 0,
    }))
    .filter(({ total }) => total > 0)
    .sort((one, other) => other.rate - one.rate)
}

function growthRowOf(entry: ScoreSeries, members: MemberMap): GrowthRow {
  const { first, last, best, improvementPct } = entry
  // Made a string before the lookup, because both the member map and memberIds are searched with
  // string ids.
  const athleteId = String(entry.athleteId)
  const points = listOf(entry.points).map(({ date, score }) => ({ date: Number(date), score: Number(score) }))
  // The team's own entry wins over the name and class in the series. The series serves when the
  // athlete isn't in the map, though growthRowsOf then keeps the row only if memberIds has the id.
  const { name, className } = members.get(athleteId) ?? entry
  return {
    athleteId,
    name: name || NO_NAME,
    className: className || NO_CLASS,
    event: entry.event ?? '',
    count: entry.count ?? points.length,
    first,
    last,
    best,
    improvementPct: improvementPct == null ? null : Number(improvementPct),
    points,
  }
}
