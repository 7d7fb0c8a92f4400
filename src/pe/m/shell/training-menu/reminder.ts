import type { Env } from '../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../kit/plain-data.ts'
import { isRestricted } from '../app/account-routing.ts'
import { isDate } from '../schedule/times.ts'

const TITLE = '澜跃训练提醒'
const ATTENDANCE = '/training/index.html#/pages/attendance/index'

interface NotificationPlugin {
  addListener?(event: 'action', listener: (action: { notification?: unknown }) => void): Promise<unknown>
}

/** The training that a reminder of an earlier version tells of. */
interface Reminder {
  team: string
  date: string
}

function readReminder(notification: unknown): Reminder | undefined {
  const { title, extra, data } = fieldsOf(notification)
  const { team_id, date } = fieldsOf(extra ?? data)
  const known = title === TITLE && typeof team_id === 'string' && team_id.trim() !== '' && isDate(date)
  return known ? { team: team_id, date: String(date) } : undefined
}

/** Where a tapped reminder of an earlier version leads; empty for every other notification. */
export const reminderTarget = (notification: unknown): string =>
  readReminder(notification) ? ATTENDANCE : ''

/** Follows tapped reminders for a teacher. False where the app shows no notifications. */
export function followReminders(env: Pick<Env, 'app' | 'local' | 'page'>): boolean {
  return onNotification(env, (notification) => {
    const target = isRestricted(env) ? '' : reminderTarget(notification)
    if (target) env.page.open(target)
  })
}

/** On the team page itself, a tapped reminder opens its team and day. */
export function followRemindersToTeam(env: Pick<Env, 'app' | 'page'>): void {
  onNotification(env, (notification) => {
    const { team, date } = readReminder(notification) ?? {}
    if (team) env.page.open(`team.html?team=${encodeURIComponent(team)}&date=${date}`, 'replace')
  })
}

function onNotification(env: Pick<Env, 'app'>, tapped: (notification: unknown) => void): boolean {
  const plugin = env.app()?.plugins['LocalNotifications'] as NotificationPlugin | undefined
  if (!plugin?.addListener) return false
  const listening = plugin.addListener('action', ({ notification }) => tapped(notification))
  listening.catch(() => undefined)
  return true
}
