import * as v from 'valibot'

/** A reminder that the phone will show at its time, in milliseconds since the epoch. */
const reminder = v.strictObject({
  id: v.pipe(v.number(), v.integer(), v.minValue(1)),
  title: v.string(),
  body: v.string(),
  at: v.number(),
})
export type Reminder = v.InferOutput<typeof reminder>

const schedule = v.strictObject({ notifications: v.array(reminder) })
const cancel = v.strictObject({ ids: v.array(v.number()) })

export interface Notifications {
  /** Whether the teacher lets the app show notifications. */
  allowed: boolean
  pending(): Reminder[]
  /** What pages reach as the plugin `LocalNotifications`. */
  calls: Record<string, (argument: unknown) => object>
}

export function createNotifications(): Notifications {
  let reminders: Reminder[] = []
  const notifications: Notifications = {
    allowed: true,
    pending: () => reminders.filter(({ at }) => at > Date.now()),
    calls: {
      requestPermission: () => ({ display: notifications.allowed ? 'granted' : 'denied' }),
      pending: () => ({ notifications: notifications.pending() }),
      schedule(argument) {
        reminders = [...reminders, ...v.parse(schedule, argument).notifications]
        return {}
      },
      cancel(argument) {
        const { ids } = v.parse(cancel, argument)
        reminders = reminders.filter(({ id }) => !ids.includes(id))
        return {}
      },
    },
  }
  return notifications
}
