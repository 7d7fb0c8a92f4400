/*
 * Keeps a short list of entries as JSON in local storage, under a key from the scope, and reads it
 * back by time, newest first. Adding and forgetting read the whole list, change it and write it
 * whole; nothing is held in memory. Trouble with storage or with a spoilt list does not reach the
 * caller: changes are dropped, and a reading comes back empty.
 */
import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import type { LogEntry } from '../records.ts'
import type { ActivityLog } from './services.ts'

const KEY = 'pe-m-log'
const MOST_ENTRIES = 200
const DAY_MS = 86_400_000

type Deps = Pick<HubServices, 'scope'>

/** What the teacher recorded lately: which kind, for which class, how many. Never a student, never a score. */
export function createActivityLog(env: Pick<Env, 'local' | 'clock'>, hub: Deps): ActivityLog {
  const read = (): LogEntry[] => {
    const entries: unknown = JSON.parse(env.local.get(hub.scope.ownedKey(KEY)) ?? '[]')
    if (!Array.isArray(entries)) throw new Error('The activity log is no list')
    return entries
  }
  // Cuts from the front, so the oldest entries go once there are more than 200.
  const write = (entries: readonly LogEntry[]) =>
    env.local.set(hub.scope.ownedKey(KEY), JSON.stringify(entries.slice(-MOST_ENTRIES)))
  return {
    add(type, { cls = '', n, label = '', qid = '', destination = '', day = '' } = {}) {
      try {
        const entry: LogEntry = {
          at: new Date(env.clock.now()).toISOString(),
          type,
          cls,
          n: n || 1,
          label,
          qid,
          destination,
          day: /^\d{4}-\d{2}-\d{2}$/.test(day) ? day : '',
        }
        write([...read(), entry])
      } catch {
        // The record that it tells of is safe; the log is only a reminder.
      }
    },

    forget(qid) {
      try {
        write(read().filter((entry) => entry.qid !== qid))
      } catch {
        // The entry leaves by itself after some days.
      }
    },

    week(type, { calendarWeek = false } = {}) {
      if (hub.scope.restrictedRole()) return []
      const now = env.clock.now()
      const from = calendarWeek ? mondayBefore(now) : now - 6 * DAY_MS
      // The sliding window has no end: after a clock was set back, entries with a later time still
      // show.
      const to = calendarWeek ? now : Number.POSITIVE_INFINITY
      try {
        return read()
          .filter((entry) => {
            const at = Date.parse(entry.at)
            return (!type || entry.type === type) && at >= from && at <= to
          })
          .reverse()
      } catch {
        return []
      }
    },
  }
}

function mondayBefore(now: number): number {
  const day = new Date(now)
  day.setHours(0, 0, 0, 0)
  // getDay counts from Sunday as 0, so Sunday gives (0 + 6) % 7 = 6 days back and Monday gives 0.
  day.setDate(day.getDate() - ((day.getDay() + 6) % 7))
  return day.getTime()
}
