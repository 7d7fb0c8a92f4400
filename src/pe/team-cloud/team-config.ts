/**
 * Reshapes the cloud's teams, members and plans into the flat lists of the local form.
 * `adaptConfig` finds a team for each plan, by id or else by a shortened name, and turns the
 * plan's sessions into rows of that team; the sessions of a plan without a team are just counted.
 * Optional cloud fields that are missing become empty strings. Nothing here sends a request or
 * keeps state between calls.
 */
export interface CloudTeam {
  id: string
  name?: string
}

export interface CloudTeamDetail extends CloudTeam {
  members?: { athleteId: string; teamId: string; name?: string; className?: string; status?: string }[]
}

export interface CloudPlan {
  id?: string
  ref?: string
  /** Older plans name their team only by `teamName`. */
  teamId?: string
  teamName?: string
  sessions?: CloudPlanSession[]
}

interface CloudPlanSession {
  seq: number
  date?: string
  timeStart?: string
  timeEnd?: string
  venue?: string
  sessionType?: string
  status?: string
}

/** Teams in the form in which the teacher's computer has them too. */
export interface TeamConfig {
  teams: { team_id: string; name: string }[]
  members: TeamMember[]
  sessions: TeamSession[]
}

export interface TeamMember {
  member_id: string
  team_id: string
  name: string
  /** The short text under the name. The cloud keeps no student numbers, and gives the class. */
  student_number: string
  status: string
}

export interface TeamSession {
  session_id: string
  team_id: string
  date: string
  time_start: string
  time_end: string
  venue: string
  session_type: string
  status: string
}

export interface CloudConfig {
  ok: true
  cloud: true
  teams: TeamConfig
  /** How many sessions are left out because their plan fits no team. */
  unmatchedPlans: number
}

/** One key for 田径队, 田径训练队 and 田径 训练队（男）. */
export function matchTeamKey(name: unknown): string {
  // Blanks and brackets go first, since the ending is cut at the very end of the text: 篮球队(女)
  // becomes 篮球队, then 篮球. Men's and women's teams can thus share a key, which `teamOfPlan` allows
  // for.
  return String(name ?? '')
    .toLowerCase()
    .replace(/\s/g, '')
    .replace(/[(（][^)）]*[)）]/g, '')
    .replace(/(训练)?队$/, '')
}

export function adaptConfig(
  teams: readonly CloudTeam[],
  details: readonly (CloudTeamDetail | null | undefined)[],
  plans: readonly CloudPlan[],
): CloudConfig {
  const sessions: TeamSession[] = []
  let unmatchedPlans = 0
  for (const plan of plans) {
    const team = teamOfPlan(plan, teams)
    const planned = plan.sessions ?? []
    if (team) sessions.push(...planned.map((session) => adaptSession(session, plan, team)))
    else unmatchedPlans += planned.length
  }
  const config: TeamConfig = {
    teams: teams.map(({ id, name }) => ({ team_id: id, name: name ?? '' })),
    members: details.flatMap((detail) => adaptMembers(detail?.members ?? [])),
    sessions: sessions.sort(byStart),
  }
  return { ok: true, cloud: true, teams: config, unmatchedPlans }
}

function teamOfPlan({ teamId, teamName }: CloudPlan, teams: readonly CloudTeam[]): CloudTeam | undefined {
  // An id decides alone: if no team has it, the name is not tried.
  if (teamId) return teams.find(({ id }) => id === teamId)
  const namesakes = teams.filter(({ name }) => matchTeamKey(name) === matchTeamKey(teamName))
  // When two teams share the key, the plan goes to neither rather than perhaps to the wrong one.
  return namesakes.length === 1 ? namesakes[0] : undefined
}

/**
 * Archived athletes are left out. `injured` gets its Chinese label, and another status such as
 * `leave` passes unchanged.
 */
function adaptMembers(members: NonNullable<CloudTeamDetail['members']>): TeamMember[] {
  return members
    .filter(({ status }) => status !== 'archived')
    .map(({ athleteId, teamId, name, className, status }) => ({
      member_id: athleteId,
      team_id: teamId,
      name: name ?? '',
      student_number: className ?? '',
      status: status === 'injured' ? '伤病' : (status ?? ''),
    }))
}

/**
 * The row's id joins the plan's `ref`, or else its `id`, with the session's number, as in `r2:1`.
 */
function adaptSession(session: CloudPlanSession, plan: CloudPlan, team: CloudTeam): TeamSession {
  return {
    session_id: `${plan.ref || plan.id || ''}:${session.seq}`,
    team_id: team.id,
    date: session.date ?? '',
    time_start: session.timeStart ?? '',
    time_end: session.timeEnd ?? '',
    venue: session.venue ?? '',
    session_type: session.sessionType ?? '',
    status: session.status ?? '',
  }
}

/**
 * Compares date and start time as one text, which follows the calendar as long as both are
 * zero-padded. A session without a start time precedes the timed ones of its day.
 */
function byStart(one: TeamSession, other: TeamSession): number {
  const [first, second] = [one.date + one.time_start, other.date + other.time_start]
  return Number(first > second) - Number(first < second)
}
