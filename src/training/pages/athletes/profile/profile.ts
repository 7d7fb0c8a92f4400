/*
 * Holds the shape of the profile that the API returns and two functions that turn its data into
 * text for the coach. One sums up a series of tests for the trend cards. The other words the
 * question that the session asks when a write meets another device's change.
 */
import { entryOf } from '../../../../kit/plain-data.ts'
import type { HalfDay } from '../../../../kit/time/cloud-days.ts'
import type { AthleteDto } from '../../../api/endpoints/athletes.ts'
import type { AttendanceStatus } from '../../../api/endpoints/attendance.ts'
import { classLabel } from '../../../catalogue/class-labels.ts'
import { formatScore } from '../../../catalogue/scores.ts'
import { findSubEvent } from '../../../catalogue/sub-events.ts'
import { directionPendingLabel, isDirectionUnknown } from '../../../records/records-api.ts'
import { STATUSES } from '../statuses.ts'

export interface ProfileSeries {
  event: string
  count: number
  best?: number | null
  directionKnown?: boolean
  points: { score: number }[]
}

export interface AthleteProfile {
  athlete: AthleteDto
  /** `rate` is a percentage. */
  monthStats: Record<AttendanceStatus | 'rate', number>
  monthAttendance: { date: number; session: HalfDay; status: AttendanceStatus; checkInTime?: number | null }[]
  series: ProfileSeries[]
  recentRecords: { id: number | string; date: number; event: string; score: number }[]
}

/** The best result of an item, and how often it was tested. */
export function seriesSummary(series: ProfileSeries): string {
  const { event, best, count } = series
  // Must come before the line below: while the direction is unknown, a pending label stands in
  // place of any best value.
  if (isDirectionUnknown(series)) return `最好：${directionPendingLabel} · ${count} 次`
  // Compares with null, so a best of 0 is still shown. Three tests without a best give「最好 暂无 · 3
  // 次」.
  return `最好 ${best == null ? '暂无' : formatScore(best, findSubEvent(event)?.unit ?? '')} · ${count} 次`
}

/** `what` is that which the coach was about to write. */
export function conflictQuestion(theirs: AthleteDto | null, what: string): string {
  // A status that the table lacks is shown as its raw value, and an empty comment as「无」, so the
  // coach sees what would be overwritten.
  const inCloud = theirs
    ? `云端当前：状态「${entryOf(STATUSES, theirs.status)?.label ?? theirs.status}」，点评「${theirs.coachComment || '无'}」，班级「${classLabel(theirs)}」。`
    : '暂时读不到云端当前值。'
  return `这位学员在你打开本页之后被其他端改过。${inCloud}\n要用你的${what}覆盖云端吗？`
}
