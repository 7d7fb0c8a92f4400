import { cloudDay } from '../../../../../kit/time/cloud-days.ts'
import type { Desk } from '../desk.ts'
import { halfDayLabel, sessionsForDate } from './sessions.ts'

/** The day and the session that the shown tab records for. */
export function contextLine({
  env,
  channel,
  sheet,
  work,
}: Pick<Desk, 'env' | 'channel' | 'sheet' | 'work'>): string {
  const { tab, date, sessionId, attDay, attSession } = work.value
  if (channel.byHalfDay) {
    if (tab === 'record') return `${date} · 按记录时间登记`
    return `${attDay || cloudDay(env.clock.now())} · ${halfDayLabel(attSession)}`
  }
  const choices = sessionsForDate(sheet.value.team, date)
  const [chosen, twin] = choices.filter(({ id }) => id === sessionId)
  if (sessionId) return `${date} · ${chosen && !twin ? chosen.label : '原课次待核对'}`
  return `${date} · ${choices.length > 0 && tab === 'attend' ? '请选择训练课次' : '未关联课次，按日登记'}`
}
