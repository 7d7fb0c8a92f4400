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
}

/** The work as the page opens with it, and what the teacher should know about it. */
export function arrive(
  restored: TeamWork | undefined,
  place: Place,
  { now, channel, recentEvents }: Circumstances,
): { work: TeamWork; notice: string } {
  const today = localDate({ now: () => now })
  const asked = isDate(place.date) ? place.date : undefined
  const kept = restored && hasWork(restored) ? restored : undefined
  // Only work belongs to a day: an empty draft must not book next week's training on it.
  const { event, eventChosen, tab, sentCalls } = restored ?? freshWork(today)
  const work = kept ?? { ...freshWork(asked ?? today), event, eventChosen, tab, sentCalls }
  if (place.task) return { work: underTask(work, place.task), notice: '' }

  const date = channel.byHalfDay ? today : work.date || today
  const sessionId = kept || channel.byHalfDay ? work.sessionId : defaultSessionId(place.team, date, now)
  const opened = { ...work, date, sessionId, event: firstEvent(work, channel.events, recentEvents) }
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

/** What waits is shown first: out of sight it would keep the page on its day, and other results would join it there. */
function firstEvent(work: TeamWork, offered: readonly string[], recent: readonly string[]): string {
  const waiting = eventsWithInput(work).filter((key) => offered.includes(key))
  if (waiting[0]) return waiting.includes(work.event) ? work.event : waiting[0]
  const { pending, rawValue } = shownList(work)
  const isOpen = !work.eventChosen && pending.length === 0 && rawValue === ''
  const event = (isOpen && recent.find((key) => offered.includes(key))) || work.event
  return offered.includes(event) ? event : (offered[0] ?? '100m')
}
