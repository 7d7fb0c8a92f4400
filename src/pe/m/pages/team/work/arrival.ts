import { localDate } from '../../../../../kit/time/local-date.ts'
import { isDate } from '../../../shell/schedule/times.ts'
import { defaultSessionId } from '../attendance/sessions.ts'
import type { Channel } from '../channel.ts'
import { type Place, taskSession } from '../opening/place.ts'
import { eventLabel } from '../scores/values.ts'
import {
  type EventList,
  eventsWithInput,
  freshWork,
  hasWork,
  shownList,
  type TeamWork,
  withdrawnEvents,
} from './state.ts'

export interface Circumstances {
  now: number
  channel: Pick<Channel, 'byHalfDay' | 'events'>
  recentEvents: readonly string[]
  /** The event that is being timed for the team. */
  timedEvent: string | undefined
}

/** The work as the page opens with it, and what the teacher should know about it. */
export function arrive(
  restored: TeamWork | undefined,
  place: Place,
  circumstances: Circumstances,
): { work: TeamWork; notice: string } {
  const { now, channel } = circumstances
  const today = localDate({ now: () => now })
  const asked = isDate(place.date) ? place.date : undefined
  const isRacing = circumstances.timedEvent !== undefined && restored?.date === today
  const kept = restored && (hasWork(restored) || isRacing) ? restored : undefined
  // Only work and a race belong to a day: an empty draft must not book next week's training on it.
  const { event, eventChosen, tab, cloudRetry, sentCalls } = restored ?? freshWork(today)
  const work = kept ?? { ...freshWork(asked ?? today), event, eventChosen, tab, cloudRetry, sentCalls }
  if (place.task) return { work: underTask(work, place.task, circumstances.timedEvent), notice: '' }

  const date = channel.byHalfDay ? today : work.date || today
  const sessionId = kept || channel.byHalfDay ? work.sessionId : defaultSessionId(place.team, date, now)
  const opened = { ...work, date, sessionId, event: firstEvent(work, circumstances) }
  const withdrawn = withdrawnEvents(opened, channel.events).map(eventLabel).join('、')
  if (withdrawn) {
    return { work: opened, notice: `${withdrawn}暂不能提交，已录的成绩仍在本机；可在项目里选它核对或撤销` }
  }
  const heldBack = kept && asked && asked !== kept.date
  return { work: opened, notice: heldBack ? '原日期还有考勤或成绩草稿，请先提交后再打开其他日期' : '' }
}

function underTask(work: TeamWork, task: NonNullable<Place['task']>, timedEvent?: string): TeamWork {
  const first = shownList(work).pending.length > 0 ? work.event : (task.projects[0]?.key ?? work.event)
  return {
    ...work,
    date: task.date ?? '',
    sessionId: taskSession(task),
    event: timedEvent ?? first,
    eventChosen: true,
    tab: 'record',
  }
}

/**
 * A race under way comes first, or nobody could end it. Then results of an earlier day, and what was typed there: out of
 * sight they would keep the page on it, and others would join them. On the day itself the event stays, and so does one
 * that holds something.
 */
function firstEvent(work: TeamWork, { now, channel, recentEvents, timedEvent }: Circumstances): string {
  if (timedEvent) return timedEvent
  const isOffered = (key: string) => channel.events.includes(key)
  const midnight = new Date(now).setHours(0, 0, 0, 0)
  const isLeft = ({ pending, rawValue }: EventList) =>
    rawValue.trim() !== '' || pending.some(({ at }) => at < midnight)
  const leftBehind = () => [...work.lists].find(([key, list]) => isOffered(key) && isLeft(list))?.[0]
  const isFree = !eventsWithInput(work).includes(work.event)
  const isEarlier = work.date < localDate({ now: () => now })
  const event =
    (isFree && isEarlier && leftBehind()) ||
    (isFree && !work.eventChosen && recentEvents.find(isOffered)) ||
    work.event
  return isOffered(event) ? event : (channel.events[0] ?? '100m')
}
