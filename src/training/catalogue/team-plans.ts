import { listOf } from '../../kit/plain-data.ts'

interface PlanOwner {
  teamId?: string | null
  teamName?: string | null
}

interface NamedTeam {
  id: string
  name: string
}

interface DatedSession {
  date: string
  timeStart?: string | null
}

export interface PlannedSession<Plan extends { sessions?: readonly DatedSession[] }> {
  plan: Plan
  session: NonNullable<Plan['sessions']>[number]
}

export type SessionOutcome = 'done' | 'canceled' | 'skipped'

const OUTCOMES = new Map<unknown, SessionOutcome>([
  ['done', 'done'],
  ['已执行', 'done'],
  ['canceled', 'canceled'],
  ['cancelled', 'canceled'],
  ['取消', 'canceled'],
  ['skipped', 'skipped'],
  ['跳过', 'skipped'],
])

/** Older plans know their team only by name; a name that two teams bear means neither. */
export function plansForTeam<Plan extends PlanOwner>(
  plans: readonly Plan[],
  teamId: string | null | undefined,
  teams: readonly NamedTeam[],
): Plan[] {
  if (!teamId) return []
  const name = teams.find(({ id }) => id === teamId)?.name
  const isOnlyBearer = teams.filter((team) => team.name === name).length === 1
  return plans.filter((plan) =>
    plan.teamId ? plan.teamId === teamId : isOnlyBearer && plan.teamName === name,
  )
}

/** What became of a plan's session, however its status is spelt; nothing while it is still to be held. */
export function outcomeOfSession(status: string | null | undefined): SessionOutcome | undefined {
  return OUTCOMES.get(status)
}

/** The sessions of these plans on one day, by their start; one without a start comes first. */
export function sessionsOfDay<Plan extends { sessions?: readonly DatedSession[] }>(
  plans: readonly Plan[],
  day: string,
): PlannedSession<Plan>[] {
  const startOf = ({ session }: PlannedSession<Plan>) => session.timeStart ?? ''
  return plans
    .flatMap((plan) =>
      listOf(plan.sessions).flatMap((session) => (session.date === day ? { plan, session } : [])),
    )
    .sort((one, other) => Number(startOf(one) > startOf(other)) - Number(startOf(one) < startOf(other)))
}

export function todaySessionsForTeam<Plan extends PlanOwner & { sessions?: readonly DatedSession[] }>(
  plans: readonly Plan[],
  teamId: string | null | undefined,
  teams: readonly NamedTeam[],
  today: string,
): PlannedSession<Plan>[] {
  return sessionsOfDay(plansForTeam(plans, teamId, teams), today)
}
