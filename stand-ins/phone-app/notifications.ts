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
  /** The system loses one of the reminders that are scheduled next, and says nothing. */
  dropsOne: boolean
  pending(): Reminder[]
  /** What pages reach as the plugin `LocalNotifications`. */
  calls: Record<string, (argument: unknown) => object>
}

/** `cover` lays the system's question over the page, and resolves when it is gone. */
export function createNotifications(cover: () => Promise<void>): Notifications {
  let reminders: Reminder[] = []
  const notifications: Notifications = {
    allowed: true,
    dropsOne: false,
    pending: () => reminders.filter(({ at }) => at > Date.now()),
    calls: {
      async requestPermission() {
        await cover()
        return { display: notifications.allowed ? 'granted' : 'denied' }
      },
      pending: () => ({ notifications: notifications.pending() }),
      schedule(argument) {
        const wished = v.parse(schedule, argument).notifications
        reminders = [...reminders, ...wished.slice(notifications.dropsOne ? 1 : 0)]
        notifications.dropsOne = false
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
