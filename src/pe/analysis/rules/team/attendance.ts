/*
 * Settles which version of an attendance mark counts, then sums a team's marks together with the
 * exception lists still waiting to be sent. `resolveMarks` runs once over all teams, and
 * `attendanceOf` filters its result for one. The counts are given in any case, but a rate appears
 * only when complete marks are the sole source and no version is in dispute.
 */
import { groupBy } from '../../../../kit/group-by.ts'
import { isBlank, listOf, textOf } from '../../../../kit/plain-data.ts'
import { byCodeUnits } from '../../../../kit/text/by-code-units.ts'
import { countOf, isNumber } from '../../../fitness/analysis/figures.ts'
import type { FeedTeamAttendance, FeedTeamAttendPayload } from '../../feed/feed.ts'
import { timeOf } from '../../times.ts'

export interface TeamAttendanceSummary
  extends Record<'on_time' | 'late' | 'leave' | 'absent' | 'total', number> {
  /** Present out of all; null where no denominator can be trusted. */
  rateText: string | null
  note: string
  sourcePayloads: FeedTeamAttendPayload[]
  /** Versions of which none can be told to be the last. */
  sourceRecords: FeedTeamAttendance[]
}

/** The marks that count, each record once, and the versions that could not be resolved. */
export interface Marks {
  taken: FeedTeamAttendance[]
  unresolved: FeedTeamAttendance[]
}

const STATUSES = ['on_time', 'late', 'leave', 'absent']

export function resolveMarks(rows: readonly FeedTeamAttendance[]): Marks {
  const marks: Marks = { taken: [], unresolved: [] }
  // A row without a record id is its own key, so such rows are never taken for versions of one
  // another.
  for (const versions of groupBy(rows, (row) => row.record_id || row).values()) {
    const last = lastVersionOf(versions)
    if (last) marks.taken.push(last)
    else marks.unresolved.push(...versions)
  }
  return marks
}

/**
 * Versions with equal content need no ranking, and the first stands for them. Otherwise the
 * revision decides, and the update time is tried only if the revision cannot.
 */
function lastVersionOf(versions: readonly FeedTeamAttendance[]): FeedTeamAttendance | undefined {
  if (versions.length === 1 || new Set(versions.map(contentOf)).size === 1) return versions[0]
  return (
    soleHighest(versions, ({ revision }) => (isBlank(revision) ? null : Number(revision))) ??
    soleHighest(versions, ({ updated_at }) => timeOf(updated_at))
  )
}

/**
 * The names are sorted so that the order of properties makes no difference. Revision and update
 * time are left out, as they may differ between copies of the same mark.
 */
function contentOf(version: FeedTeamAttendance): string {
  const content = Object.entries(version).filter(([name]) => name !== 'revision' && name !== 'updated_at')
  return JSON.stringify(content.sort(([one], [other]) => byCodeUnits(one, other)))
}

/**
 * One version without a rank spoils the whole comparison, and so does a shared top: 1, 3, 3 gives
 * nothing, while 1, 2, 3 gives the third.
 */
function soleHighest<T>(versions: readonly T[], rankOf: (version: T) => number | null): T | undefined {
  const ranks = versions.map(rankOf)
  if (!ranks.every(isNumber)) return undefined
  const top = Math.max(...ranks)
  return ranks.indexOf(top) === ranks.lastIndexOf(top) ? versions[ranks.indexOf(top)] : undefined
}

/** A team's attendance, and the days that it covers in their order. */
export function attendanceOf(
  teamId: string,
  marks: Marks,
  payloads: readonly FeedTeamAttendPayload[],
): { summary: TeamAttendanceSummary; days: string[] } {
  const rows = marks.taken.filter(({ team_id, status }) => team_id === teamId && STATUSES.includes(status))
  const completeDays = new Set(rows.map(({ date }) => textOf(date)))
  const sourceRecords = marks.unresolved.filter(({ team_id }) => team_id === teamId)
  const sourcePayloads = payloads.filter((payload) => payload.teamId === teamId)
  // A waiting list for a day that already has complete marks is not added, since its students
  // would be counted twice. It still raises a conflict below.
  const exceptions = sourcePayloads.filter(({ date }) => !completeDays.has(textOf(date)))
  const marked = (status: string) => countOf(rows, (row) => row.status === status)
  // Suppose ten marks cover one day and a waiting list names two absent on another. Absent grows
  // by 2 and the total is 12, but the rate stays null, because that list does not tell how many
  // were there.
  const count = (status: 'late' | 'leave' | 'absent') =>
    exceptions.reduce((sum, payload) => sum + listOf(payload[status]).length, marked(status))
  const counts = {
    on_time: marked('on_time'),
    late: count('late'),
    leave: count('leave'),
    absent: count('absent'),
  }
  const total = counts.on_time + counts.late + counts.leave + counts.absent
  const conflict = sourceRecords.length > 0 || exceptions.length < sourcePayloads.length
  const doubt = doubtOf(conflict, exceptions.length > 0, rows.length > 0)
  return {
    summary: {
      ...counts,
      total,
      rateText: doubt ? null : `${counts.on_time + counts.late}/${total}`,
      note: doubt ?? '按该队伍完整考勤记录计算。',
      sourcePayloads,
      sourceRecords,
    },
    days: [...completeDays, ...exceptions.map(({ date }) => textOf(date))].filter(Boolean).sort(),
  }
}

/**
 * The order matters: a conflict is reported before a day with exceptions only, and both before the
 * plain lack of complete marks. Null means that the denominator holds.
 */
function doubtOf(conflict: boolean, exceptionsOnly: boolean, complete: boolean): string | null {
  if (conflict) return '同队同日同时存在完整考勤与异常来源，可能是后续更正，需核对来源后才能确定出勤率分母。'
  if (exceptionsOnly) return '含仅异常名单的日期，缺少全名单覆盖，无法确定出勤率分母。'
  return complete ? null : '没有完整考勤记录，无法确定出勤率分母。'
}
