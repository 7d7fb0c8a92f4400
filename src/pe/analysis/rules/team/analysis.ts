/*
 * Builds the team report from stored data and from payloads still waiting to be sent. Waiting
 * results are converted to ordinary records and joined to the stored ones before bests are judged,
 * so either kind can hold a best. The list is then put in date order, which the overall date
 * range, the boards and the progress rely on. Attendance marks are first reduced to one version
 * per record; the teams and the persons both draw on that outcome.
 */
import { groupBy } from '../../../../kit/group-by.ts'
import { entryOf, listOf, textOf } from '../../../../kit/plain-data.ts'
import { byCodeUnits } from '../../../../kit/text/by-code-units.ts'
import { percentOf } from '../../../entrance/scoring/numbers.ts'
import { countOf } from '../../../fitness/analysis/figures.ts'
import type { FeedTeam, FeedTeamAttendance, FeedTeamRecord, FeedTeamRecordPayload } from '../../feed/feed.ts'
import type { Engines } from '../engines.ts'
import { attendanceOf, resolveMarks, type TeamAttendanceSummary } from './attendance.ts'
import { boardsOf, progressOf, type TeamBoard, type TeamProgress } from './boards.ts'

interface DateRange {
  from: string
  to: string
}

export interface TeamPerson {
  memberId: string
  name: string
  /** In percent, from complete attendance only. */
  attendanceRate: number | null
  attendanceText: string | null
  records: FeedTeamRecord[]
  pbs: FeedTeamRecord[]
}

export interface TeamAnalysis {
  /** Some of it still waits in the phone's outbox. */
  pendingMode: boolean
  teams: { id: string; name: string; attendance: TeamAttendanceSummary; dateRange: DateRange }[]
  records: FeedTeamRecord[]
  pbBoards: TeamBoard[]
  progress: TeamProgress[]
  persons: TeamPerson[]
  planCompletion: null
  planNote: string
  dateRange: DateRange
}

type Core = Engines['TC']

const PLAN_NOTE =
  '训练计划与课时数据保存在电脑端训练队页，本机分析暂不含计划完成情况（完整计划分析待主控开通电脑数据通道）。'

/** Results, bests, progress and attendance of the teams, stored and waiting ones together. */
export function analyzeTeam(given: Partial<FeedTeam> | null | undefined, { TC }: { TC: Core }): TeamAnalysis {
  const feed = given ?? {}
  const [recordPayloads, attendPayloads] = [listOf(feed.recordPayloads), listOf(feed.attendPayloads)]
  // Stored results come before waiting ones, and the later sort is stable, so on the same date a
  // stored result still stands first.
  const records = judged(
    [...listOf(feed.records), ...recordPayloads.flatMap((payload) => resultsOf(payload, TC))],
    TC,
  )
  // The first and last records give the range just because `judged` has sorted them. Without
  // results both ends are empty texts.
  const dateRange = { from: textOf(records[0]?.date), to: textOf(records.at(-1)?.date) }
  const marks = resolveMarks(listOf(feed.attendance))
  const names = new Map(listOf(feed.members).map(({ member_id, name }) => [member_id, textOf(name)]))
  // An empty name falls back to the id as well, hence `||` and not `??`.
  const nameOf = (memberId: string) => names.get(memberId) || memberId
  const results = groupBy(records, ({ member_id }) => member_id)
  // Waiting attendance payloads are left out here: they list exceptions, so they cannot show who
  // was present.
  const attended = groupBy(marks.taken, ({ member_id }) => member_id)
  return {
    pendingMode: recordPayloads.length + attendPayloads.length > 0,
    teams: [...teamNamesOf(feed)].map(([id, name]) => {
      const { summary, days } = attendanceOf(id, marks, attendPayloads)
      // A team with no attendance days takes the range of all results, which may include those of
      // other teams.
      return {
        id,
        name,
        attendance: summary,
        dateRange: { from: days[0] ?? dateRange.from, to: days.at(-1) ?? dateRange.to },
      }
    }),
    records,
    pbBoards: boardsOf(records, nameOf, TC),
    progress: progressOf(records, nameOf, TC),
    persons: [...new Set([...results.keys(), ...names.keys()])].map((id) =>
      personOf(id, nameOf(id), results.get(id) ?? [], attended.get(id) ?? []),
    ),
    planCompletion: null,
    planNote: PLAN_NOTE,
    dateRange,
  }
}

/** Converted as the computer will; what it would refuse is dropped. */
function resultsOf({ qid, teamId, event, date, rows }: FeedTeamRecordPayload, core: Core): FeedTeamRecord[] {
  return listOf(rows).flatMap(({ member_id, rawInput }) => {
    // Null marks an input that the event does not accept. Returning an empty list lets `flatMap`
    // drop that row and keep the rest of the payload.
    const raw_value = core.normalizeInput(event, rawInput)
    if (raw_value === null) return []
    // The queue id joined with the member id tells the rows of one payload apart, so that bests
    // can be looked up by record.
    return {
      record_id: `${qid}|${member_id}`,
      team_id: teamId,
      member_id,
      event,
      raw_value,
      date: textOf(date),
      source: '手机待传',
    }
  })
}

/**
 * Bests are worked out afresh over the whole list, and an `is_pb` that came with a record is
 * overwritten. The records are copied, so the input, which may be frozen, is not written to.
 */
function judged(records: readonly FeedTeamRecord[], core: Core): FeedTeamRecord[] {
  const marks = core.recomputePB(records)
  return records
    .map((record) => ({ ...record, is_pb: entryOf(marks, record.record_id)?.is_pb === true }))
    .sort((one, other) => byCodeUnits(textOf(one.date), textOf(other.date)))
}

/**
 * A stored team keeps its own name. Payloads add just the teams that are not stored, and the first
 * payload to mention one names it.
 */
function teamNamesOf({ teams, recordPayloads, attendPayloads }: Partial<FeedTeam>): Map<string, string> {
  const names = new Map(listOf(teams).map(({ team_id, name }) => [team_id, textOf(name) || team_id]))
  for (const { teamId, teamName } of [...listOf(recordPayloads), ...listOf(attendPayloads)]) {
    if (teamId && !names.has(teamId)) names.set(teamId, textOf(teamName) || teamId)
  }
  return names
}

/**
 * Late counts as present, leave and absence do not: marks of on time, late, leave and absent give
 * 2/4. Without marks both figures are null rather than zero, as nothing is known of the member's
 * attendance.
 */
function personOf(
  memberId: string,
  name: string,
  records: FeedTeamRecord[],
  marks: readonly FeedTeamAttendance[],
): TeamPerson {
  const present = countOf(marks, ({ status }) => status === 'on_time' || status === 'late')
  return {
    memberId,
    name,
    attendanceRate: marks.length > 0 ? percentOf(present, marks.length) : null,
    attendanceText: marks.length > 0 ? `${present}/${marks.length}` : null,
    records,
    pbs: records.filter(({ is_pb }) => is_pb),
  }
}
