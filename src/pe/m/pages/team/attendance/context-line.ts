import type { Desk } from '../desk.ts'
import { hasInput } from '../work/state.ts'
import { halfDayLabel, sessionsForDate, standingAt } from './sessions.ts'

type Standing = Pick<Desk, 'channel' | 'sheet' | 'work' | 'today' | 'seen' | 'held' | 'timedEvent'>

/** The day and the session that the shown tab records for. */
export function contextLine({ channel, sheet, work, today }: Standing): string {
  const { tab, date, sessionId, attDay, attSession } = work.value
  if (channel.byHalfDay) {
    if (tab === 'record') return `${today.value} · 按记录时间登记`
    return `${attDay || today.value} · ${halfDayLabel(attSession)}`
  }
  const choices = sessionsForDate(sheet.value.team, date)
  const [chosen, twin] = choices.filter(({ id }) => id === sessionId)
  if (sessionId) return `${date} · ${chosen && !twin ? chosen.label : '原课次待核对'}`
  return `${date} · ${choices.length > 0 && tab === 'attend' ? '请选择训练课次' : '未关联课次，按日登记'}`
}

/** Says where the thumb is that the page records for an earlier day, or for another session than is on; else empty. */
export function elsewhereLine(desk: Standing): string {
  const { task } = desk.sheet.value
  if (task) return ''
  const isBusy = hasInput(desk.work.value) || desk.timedEvent() !== undefined
  const day = !desk.channel.byHalfDay && earlierDay(desk, isBusy)
  if (day) return `这里登记的是 ${day}，不是今天${isBusy ? '' : '；登记今天的请改上方日期'}`
  const session = sessionNotOn(desk)
  return session && `这里登记的是 ${session}，不是现在的课次${isBusy ? '' : '；登记现在的请改选课次'}`
}

/** The day that somebody has chosen, or that work keeps. Without either the next tap turns the page. */
function earlierDay({ sheet, work, today, held }: Standing, isBusy: boolean): string {
  const { date } = work.value
  const { opened, date: asked } = sheet.value
  const stays = date !== opened.date || date === asked || isBusy || held.value
  return stays && date < today.value ? date : ''
}

function sessionNotOn({ channel, sheet, work, today, seen }: Standing): string {
  const { tab, attDay } = work.value
  // The cloud takes results as they come, and marks of an earlier day have a line of their own.
  if (channel.byHalfDay && (tab === 'record' || (attDay && attDay !== today.value))) return ''
  const { shown, on } = standingAt(seen.value, work.value, sheet.value.team, channel.byHalfDay)
  if (!shown || on.length === 0 || on.includes(shown)) return ''
  const times = [shown.start, shown.end].filter(Boolean).join('–')
  return channel.byHalfDay || !times ? shown.label : times
}
