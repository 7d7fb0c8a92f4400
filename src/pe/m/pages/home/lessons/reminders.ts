import type { Env } from '../../../../../kit/env/env.ts'
import type { Fields } from '../../../../../kit/plain-data.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { timetableOf } from '../../../shell/schedule/days.ts'
import { type DueLessonPrompt, duePrompt } from '../../../shell/schedule/now.ts'
import type { HomeContext } from '../context.ts'
import { lessonClassOf } from './class.ts'
import type { DayClock } from './day-clock.ts'

const REMINDED_KEY = 'pe-m-lesson-reminded.v1'
const SNOOZED_KEY = 'pe-m-lesson-snooze.v1'
const MOST_KEYS = 30
const SNOOZE_MS = 600_000

/** Of which of today's lessons the teacher was told, and of which again later. Known by their prompt keys. */
export interface LessonReminders {
  /** Told today. */
  told(): ReadonlySet<string>
  /** The teacher wants to hear of it later, and it is not later yet. */
  held(key: string): boolean
  markTold(key: string): void
  hold(key: string): void
}

/** Kept on the phone, so that a reload does not bring a prompt back; each day begins anew. */
export function createLessonReminders({
  env: { clock, local },
  hub,
}: {
  env: Pick<Env, 'clock' | 'local'>
  hub: Pick<MHub, 'localDate' | 'ownedKey'>
}): LessonReminders {
  let day = ''
  let told: string[] = []
  let until: Record<string, number> = {}

  function today(): void {
    const date = hub.localDate()
    if (date === day) return
    day = date
    const { keys } = read(REMINDED_KEY)
    told = Array.isArray(keys) ? keys.map(String) : []
    until = { ...Object(read(SNOOZED_KEY)['until']) }
  }

  function read(key: string): Fields {
    try {
      const record = Object(JSON.parse(local.get(hub.ownedKey(key)) ?? 'null'))
      return record.date === day ? record : {}
    } catch {
      return {}
    }
  }

  function write(key: string, record: object): void {
    try {
      local.set(hub.ownedKey(key), JSON.stringify({ date: day, ...record }))
    } catch {
      // It holds until the page is left.
    }
  }

  return {
    told() {
      today()
      return new Set(told)
    },
    held(key) {
      today()
      return (until[key] ?? 0) > clock.now()
    },
    markTold(key) {
      today()
      told = [...told.filter((other) => other !== key), key].slice(-MOST_KEYS)
      write(REMINDED_KEY, { keys: told })
    },
    hold(key) {
      today()
      until = { ...until, [key]: clock.now() + SNOOZE_MS }
      write(SNOOZED_KEY, { until })
    },
  }
}

/** The lesson that has begun without the teacher having been told; one whose class is unclear has to wait. */
export function dueLesson(
  { config }: Pick<HomeContext, 'config'>,
  reminders: Pick<LessonReminders, 'told' | 'held'>,
  { date, clock }: DayClock,
): DueLessonPrompt | undefined {
  const due = duePrompt(timetableOf(config), date, clock, reminders.told())
  return due && !reminders.held(due.key) && lessonClassOf(config, due.lesson) ? due : undefined
}
