import { localDate } from '../../../../../kit/time/local-date.ts'
import { isDate } from '../../../shell/schedule/times.ts'
import { defaultSessionId, isSessionGone } from '../attendance/sessions.ts'
import type { Channel } from '../channel.ts'
import { type Place, taskSession } from '../opening/place.ts'
import { eventLabel } from '../scores/values.ts'
import { eventsWithInput, freshWork, hasWork, shownList, type TeamWork, withdrawnEvents } from './state.ts'

export interface Circumstances {
  now: number
  channel: Pick<Channel, 'byHalfDay' | 'events'>
  recentEvents: readonly string[]
  /** A timing of this page is open. */
  isTiming: boolean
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
  const kept = restored && hasWork(restored) ? restored : undefined
  // Only work belongs to a day: an empty draft must not book next week's training on it.
  const { event, eventChosen, tab, cloudRetry, sentCalls } = restored ?? freshWork(today)
  const work = kept ?? { ...freshWork(asked ?? today), event, eventChosen, tab, cloudRetry, sentCalls }
  if (place.task) return { work: underTask(work, place.task), notice: '' }

  const date = channel.byHalfDay ? today : work.date || today
  const sessionId = kept || channel.byHalfDay ? work.sessionId : defaultSessionId(place.team, date, now)
  const opened = { ...work, date, sessionId, event: firstEvent(work, circumstances) }
  if (isSessionGone(place.team, opened)) {
    return { work: opened, notice: '原训练课次已取消或删除，草稿已保留；请在电脑端恢复课次后刷新' }
  }
  const withdrawn = withdrawnEvents(opened, channel.events).map(eventLabel).join('、')
  if (withdrawn) {
    return { work: opened, notice: `${withdrawn}暂不能提交，已录的成绩仍在本机；可在项目里选它核对或撤销` }
  }
  const heldBack = kept && asked && asked !== kept.date
  return { work: opened, notice: heldBack ? '原日期还有考勤或成绩草稿，请先提交后再打开其他日期' : '' }
}

function underTask(work: TeamWork, task: NonNullable<Place['task']>): TeamWork {
  const event = shownList(work).pending.length > 0 ? work.event : (task.projects[0]?.key ?? work.event)
  return {
    ...work,
    date: task.date ?? '',
    sessionId: taskSession(task),
    event,
    eventChosen: true,
    tab: 'record',
  }
}

/**
 * Results of an earlier day are shown first: out of sight they would keep the page there, and others would join them.
 * On the day itself the event stays, and so does one that is timed or holds something.
 */
function firstEvent(work: TeamWork, { now, channel, recentEvents, isTiming }: Circumstances): string {
  const isOffered = (key: string) => channel.events.includes(key)
  const midnight = new Date(now).setHours(0, 0, 0, 0)
  const leftBehind = () =>
    [...work.lists.keys()].find(
      (key) => isOffered(key) && work.lists.get(key)?.pending.some(({ at }) => at < midnight),
    )
  const isFree = !eventsWithInput(work).includes(work.event)
  const isEarlier = work.date < localDate({ now: () => now })
  const event =
    (isFree && isEarlier && !isTiming && leftBehind()) ||
    (isFree && !work.eventChosen && recentEvents.find(isOffered)) ||
    work.event
  return isOffered(event) ? event : (channel.events[0] ?? '100m')
}
