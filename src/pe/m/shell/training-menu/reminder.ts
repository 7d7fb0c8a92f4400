import type { Env } from '../../../../kit/env/env.ts'
import { isRestricted } from '../account-routing.ts'
import { isDate } from '../schedule/times.ts'

const TITLE = '澜跃训练提醒'
const ATTENDANCE = '/training/index.html#/pages/attendance/index'

interface NotificationPlugin {
  addListener?(
    event: 'localNotificationActionPerformed',
    listener: (action: { notification?: unknown }) => void,
  ): Promise<unknown>
}

/** Where a tapped reminder of an earlier version leads; empty for every other notification. */
export function reminderTarget(notification: unknown): string {
  const { title, extra, data } = Object(notification) as Readonly<Record<string, unknown>>
  const { team_id, date } = Object(extra ?? data) as Readonly<Record<string, unknown>>
  const known = title === TITLE && typeof team_id === 'string' && team_id.trim() !== '' && isDate(date)
  return known ? ATTENDANCE : ''
}

/** Follows tapped reminders for a teacher. False where the app shows no notifications. */
export function followReminders(env: Pick<Env, 'app' | 'local' | 'page'>): boolean {
  const plugin = env.app()?.plugins['LocalNotifications'] as NotificationPlugin | undefined
  if (!plugin?.addListener) return false
  const listening = plugin.addListener('localNotificationActionPerformed', ({ notification }) => {
    const target = isRestricted(env) ? '' : reminderTarget(notification)
    if (target) env.page.open(target)
  })
  listening.catch(() => undefined)
  return true
}
