/*
 * Starts training sessions and opens the field tools. startTraining picks or builds a session,
 * stores it as the active one and leads to score entry. Inside a host, openFieldTool reads that
 * active session back and stores a handoff for the tool before it navigates, so a session has to
 * be started first; elsewhere a tool opens directly.
 */
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { TrainingPlan } from '../../../api/endpoints/plans.ts'
import { getSubEvents } from '../../../catalogue/sub-events.ts'
import type { PlannedSession } from '../../../catalogue/team-plans.ts'
import { dayRangeUtc8, todayStrUtc8 } from '../../../catalogue/utc8-dates.ts'
import type { ActiveTrainingSession } from '../../../page-kit/navigation/view-state.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { makeRecordHandoff, RECORD_HANDOFF_KEY } from '../../../records/handoff.ts'
import type { TrainingStore } from '../../../store/store.ts'
import type { FieldTool } from '../../../widgets/field-tools.ts'

export type TodaySession = PlannedSession<TrainingPlan>

/** What score entry finds as the team's active session. */
interface StartedSession extends ActiveTrainingSession {
  sport: string
  date: string
  /**
   * Null marks a temporary session, and startTraining goes by this when it decides whether the
   * active one may go on.
   */
  planId: string | null
  title: string
  /**
   * In epoch milliseconds; null for a temporary session and for a plan without a readable time.
   */
  startAt: number | null
  endAt: number | null
  status: 'active' | 'draft'
}

type Deps = Pick<PageServices, 'env' | 'identity' | 'store' | 'navigation' | 'overlays'>

/**
 * A tool without an entry has no page to open, and openFieldTool answers it with a toast that
 * points to score entry.
 */
const TOOL_ROUTES: Partial<Record<FieldTool['id'], string>> = {
  stopwatch: '/packages/stopwatch/index',
  shotchart: '/packages/shotchart/index',
  interval: '/packages/intervalTimer/index',
}

/** The sport, and the item that the field tools are offered for. */
export function fieldItemOf({ currentTeam }: TrainingStore): { sport: string; event: string } {
  // A missing or empty sport counts as track. Track gets 100m; another sport gets its first
  // sub-event, or 100m as well if the catalogue has none for it.
  const sport = currentTeam.value?.sport || 'track'
  return { sport, event: (sport !== 'track' && getSubEvents(sport)[0]?.key) || '100m' }
}

/** Makes it the active session and leads to score entry. Without one, today's temporary session goes on or begins. */
export async function startTraining(
  { env, store, navigation, overlays }: Deps,
  planned?: TodaySession,
): Promise<void> {
  // Read once, so that the date and the temporary id come from the same instant.
  const now = env.clock.now()
  const team = {
    teamId: store.currentTeamId.peek(),
    sport: fieldItemOf(store).sport,
    date: todayStrUtc8(now),
  }
  const active = navigation.readActiveTrainingSession()
  // Only an active session of the same day and without a plan goes on, and it keeps its id. One
  // from another day, or one begun from a plan, gives way to a new temporary session.
  const goesOn = active?.['date'] === team.date && !active['planId'] ? active : undefined
  const temporary: StartedSession = {
    id: `tmp-${now}-${env.random.fraction().toString(36).slice(2, 10)}`,
    ...team,
    planId: null,
    title: '临时训练',
    startAt: null,
    endAt: null,
    status: 'draft',
  }
  const session = planned ? fromPlan(planned, team) : (goesOn ?? temporary)
  // Storing comes first, because score entry looks for the active session. If it is not stored,
  // the coach stays here and is told.
  if (navigation.setActiveTrainingSession(session)) await navigation.navigateTraining('/pages/scores/index')
  else overlays.toast('本次课次尚未保存，请核对后重试')
}

/** Inside a host a tool works for the active session, and does not open without one. */
export async function openFieldTool(deps: Deps, tool: FieldTool['id']): Promise<unknown> {
  const { identity, store, navigation, overlays } = deps
  const route = TOOL_ROUTES[tool]
  if (!route) return overlays.toast('次数类项目请进入记录页，在名单中直接录入')
  if (!navigation.isIntegratedTraining()) return navigation.navigateTraining(route)
  const active = navigation.readActiveTrainingSession()
  if (!active) return overlays.toast('请先开始一次训练，到记录页选好小项再用现场工具')
  // A throw while the handoff is built or stored ends in a toast without navigation, so the tool
  // does not open on a handoff left from before.
  try {
    const handoff = makeRecordHandoff({
      schoolId: store.currentSchoolId.peek() ?? '',
      teamId: store.currentTeamId.peek(),
      sessionId: active.id,
      ...fieldItemOf(store),
      rosterIds: store.teamMemberIds.peek(),
    })
    identity.appStorage.set(RECORD_HANDOFF_KEY, handoff)
  } catch (error) {
    return overlays.toast(failureText(error, '请先选择队员'))
  }
  return navigation.navigateTraining(route)
}

/** The same session always gets the same id. */
function fromPlan(
  { plan, session }: TodaySession,
  team: Pick<StartedSession, 'teamId' | 'sport' | 'date'>,
): StartedSession {
  // As text, so that a number and the same digits in a string lead to one id.
  const planId = String(plan.id)
  // The id joins plan, day and sequence number, with the start time standing in for a missing
  // number. A sequence number of 0 still counts. The JSON form keeps the parts apart, so number 2
  // and a time such as 08:00 cannot be mixed up.
  return {
    id: `plan:${JSON.stringify([planId, team.date, session.seq ?? session.timeStart ?? null])}`,
    ...team,
    planId,
    title: [session.sessionType, session.planFocus].filter(Boolean).join(' · ').trim() || '计划训练',
    startAt: timeToEpoch(team.date, session.timeStart),
    endAt: timeToEpoch(team.date, session.timeEnd),
    status: 'active',
  }
}

function timeToEpoch(date: string, time: string | null | undefined): number | null {
  // Takes only two digits, a colon and two digits; 8:30, an empty string or null gives null. For
  // 08:30, 510 minutes or 30,600,000 ms are added to the start of the day.
  const parts = /^(\d{2}):(\d{2})$/.exec(time ?? '')
  return parts && dayRangeUtc8(date).start + (Number(parts[1]) * 60 + Number(parts[2])) * 60_000
}
