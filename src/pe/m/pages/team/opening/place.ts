import { textOf } from '../../../../../kit/plain-data.ts'
import { eventOf } from '../../../../team/events.ts'
import { openTasks, type TaskSource, type TestTask, taskRows } from '../../../score-entry/test-task/rules.ts'
import { sessionsForDate } from '../attendance/sessions.ts'
import { scoreUnit } from '../scores/values.ts'
import { planDeepLink } from './address.ts'
import type { Team } from './teams.ts'

/** What the page is opened for. Under a task the team holds exactly its participants. */
export interface Place {
  team: Team
  task?: TestTask | undefined
  /** The day that the link asks for, as it is written there. */
  date?: string
}

export type Obstacle = 'task blocked' | 'no teams' | 'team missing'

export const taskSession = (task: TestTask): string => textOf(task['session_id'])

export function placeOf(address: URL, teams: readonly Team[], config: TaskSource): Place | Obstacle {
  const taskId = address.searchParams.get('task')
  const task = openTasks(config).find(({ task_id, domain }) => task_id === taskId && domain === 'team_record')
  if (taskId !== null && !task?.projects.every(({ key, unit }) => eventOf(key) && unit === scoreUnit(key))) {
    return 'task blocked'
  }
  if (teams.length === 0) return 'no teams'

  const link = planDeepLink(address)
  const teamId = task ? task.teamId : link.teamId
  const team = teamId === undefined ? teams[0] : teams.find(({ id }) => id === teamId)
  if (!team) return 'team missing'
  if (!task) return { team, date: link.date }

  const members = taskRows(task, team.members, true)
  return members && fitsItsDay(task, team) ? { team: { ...team, members }, task } : 'task blocked'
}

/** On a day with sessions a task names exactly one of them; on any other, none. */
function fitsItsDay(task: TestTask, team: Team): boolean {
  const sessions = sessionsForDate(team, task.date ?? '')
  if (sessions.length === 0) return taskSession(task) === ''
  return sessions.filter(({ id }) => id === taskSession(task)).length === 1
}
