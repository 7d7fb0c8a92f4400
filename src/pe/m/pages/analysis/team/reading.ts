/*
 * Reads the team part of a feed under the current picks and gives back the filters to offer, the
 * warnings and the findings. The team filter is settled first, the dates are then drawn from the
 * rows it keeps, and only the feed narrowed by both is analysed. The full roster still goes to the
 * findings beside the narrowed analysis, since namesakes are told apart among the members of all
 * teams.
 */
import { groupBy } from '../../../../../kit/group-by.ts'
import { textOf } from '../../../../../kit/plain-data.ts'
import type { AnalysisFeed, FeedTeam, FeedTeamMember } from '../../../../analysis/feed/feed.ts'
import { ENGINES } from '../../../../analysis/rules/engines.ts'
import { PE_M_ANALYSIS_EVIDENCE } from '../../../../analysis/rules/evidence/pe-m-analysis-evidence.ts'
import { PE_M_ANALYSIS } from '../../../../analysis/rules/pe-m-analysis.ts'
import { byValue, kept, type Narrowed, type Picks } from '../filters.ts'
import { DUPLICATE_STUDENT, joined, type Reading } from '../findings.ts'
import { teamFindings } from './findings.ts'

/** A row of any of the lists. Stored rows and waiting messages name their team differently. */
interface TeamRow {
  team_id?: string
  teamId?: string
  date?: string
}

export function readTeam({ team }: AnalysisFeed, picks: Picks): Reading {
  const payloads = [...team.recordPayloads, ...team.attendPayloads]
  // Later entries win in a Map, so the name in the team list replaces the one that a waiting
  // message carries for the same id.
  const names = new Map([
    ...payloads.map(({ teamId, teamName }) => [teamId, teamName] as const),
    ...team.teams.map(({ team_id, name }) => [team_id, name] as const),
  ])
  // The teams themselves are added only to the team filter below, so a team without a single
  // record can still be picked there.
  const dated: TeamRow[] = [...team.records, ...team.attendance, ...payloads]
  const teams = byValue<TeamRow>(
    [...team.teams, ...dated],
    {
      key: 'team',
      label: '队伍',
      of: (row) => textOf(row.team_id ?? row.teamId),
      words: (id) => textOf(names.get(id)) || id,
    },
    picks,
  )
  // Needs the team filter to be settled: a date on which only other teams have rows is not
  // offered.
  const dates = byValue(
    kept(dated, [teams]),
    { key: 'date', label: '日期', of: (row) => textOf(row.date) },
    picks,
  )
  const narrowed = narrow(team, teams, dates)
  const analysis = PE_M_ANALYSIS.analyzeTeam(narrowed, ENGINES)
  const filters = [teams.filter, dates.filter]
  if (analysis.teams.length + analysis.persons.length === 0) return { filters, warnings: [] }

  // Grouped by team so that the duplicate check looks at one roster at a time; being in two teams
  // does not by itself make a student a duplicate.
  const rosters = [...groupBy(narrowed.members, ({ team_id }) => team_id).values()]
  const warnings = [
    analysis.pendingMode && '含有手机上待传的成绩或考勤：它们没有完整的队员名单，也未经电脑入账。',
    rosters.some(PE_M_ANALYSIS_EVIDENCE.duplicateStudent) && DUPLICATE_STUDENT,
  ].filter((warning) => typeof warning === 'string')
  // The title names the team only when exactly one is left in the analysis, followed by the chosen
  // date.
  const title = joined(analysis.teams.length === 1 ? analysis.teams[0]?.name : '全部队伍', dates.chosen)
  return { filters, warnings, findings: teamFindings(title, analysis, withNamesOfMessages(team)) }
}

/**
 * Teams and members are kept by team alone, so picking a date leaves the roster whole. Everything
 * else must pass both filters.
 */
function narrow(team: FeedTeam, teams: Narrowed<TeamRow>, dates: Narrowed<TeamRow>): FeedTeam {
  const keeps = (row: TeamRow) => teams.keeps(row) && dates.keeps(row)
  const narrowed = {
    teams: team.teams.filter(teams.keeps),
    members: team.members.filter(teams.keeps),
    records: team.records.filter(keeps),
    attendance: team.attendance.filter(keeps),
    recordPayloads: team.recordPayloads.filter(keeps),
    attendPayloads: team.attendPayloads.filter(keeps),
  }
  // Names are added after the narrowing, so messages that were filtered out bring no members in.
  return { ...narrowed, members: withNamesOfMessages(narrowed) }
}

/** Waiting messages come without a roster: without their names, boards would show bare ids. */
function withNamesOfMessages({ members, recordPayloads, attendPayloads }: FeedTeam): FeedTeamMember[] {
  const named = [
    ...recordPayloads.flatMap(({ teamId, rows }) => rows.map((row) => ({ teamId, row }))),
    ...attendPayloads.flatMap(({ teamId, absent, late, leave }) =>
      [...absent, ...late, ...leave].map((row) => ({ teamId, row })),
    ),
  ]
  // A name already on the roster is never replaced, and among messages the first one with a name
  // counts. A row without a name adds nobody. The member is copied, so the feed keeps its own
  // objects unchanged.
  const known = new Map(members.map((member) => [member.member_id, member]))
  for (const { teamId, row } of named) {
    const member = known.get(row.member_id) ?? { member_id: row.member_id, team_id: teamId }
    if (!member.name && row.name) known.set(row.member_id, { ...member, name: row.name })
  }
  return [...known.values()]
}
