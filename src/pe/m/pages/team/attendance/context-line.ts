import type { Desk } from '../desk.ts'
import { hasInput } from '../work/state.ts'
import { halfDayLabel, sessionsForDate } from './sessions.ts'

type Standing = Pick<Desk, 'channel' | 'sheet' | 'work' | 'today'>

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

/** Says where the thumb is that the page is kept on an earlier day, which nobody has chosen; else empty. */
export function earlierDayLine(desk: Standing & Pick<Desk, 'held' | 'timedEvent'>): string {
  const work = desk.work.value
  const { task, opened, date: asked } = desk.sheet.value
  const isChosen = work.date !== opened.date || work.date === asked
  const isBusy = hasInput(work) || desk.timedEvent() !== undefined
  const isKept = isBusy || desk.held.value
  if (desk.channel.byHalfDay || task || isChosen || !isKept || work.date >= desk.today.value) return ''
  return `这里登记的是 ${work.date}，不是今天${isBusy ? '' : '；登记今天的请改上方日期'}`
}
