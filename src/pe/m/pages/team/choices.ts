import { normalizeAttendanceSession } from '../../../../kit/cloud-days.ts'
import { defaultSessionId } from './attendance/sessions.ts'
import type { Desk } from './desk.ts'
import { addressOfTeam } from './opening/address.ts'
import { openSheet } from './work/open-sheet.ts'
import { hasInput, type Tab } from './work/state.ts'

/** Team, tab, date and session. None of them changes under work that belongs to it. */
export function createChoices(desk: Desk) {
  const { env, sheet, work, edit, showBlocked } = desk
  const isFree = () => desk.ready() && !sheet.peek().task
  const hasAnyDraft = () => hasInput(work.peek()) || desk.stopwatch.isOpen()

  return {
    chooseTeam(id: string) {
      const team = desk.channel.teams.find((one) => one.id === id)
      if (!isFree() || !team || id === sheet.peek().team.id) return
      if (hasAnyDraft()) return showBlocked('当前队伍还有计时、考勤或成绩草稿，请先提交后再切换队伍')
      // An unconfirmed request waits among its own team's.
      if (work.peek().attRetry) edit({ ...work.peek(), attRetry: null })
      sheet.value = openSheet(desk, { team })
      env.page.rewriteAddress(addressOfTeam(env.page.address(), id))
    },

    chooseTab(tab: Tab) {
      if (!isFree() || tab === work.peek().tab) return
      // The stopwatch stands on the score tab: a timing must not bar the way to itself.
      const isHeld = tab === 'record' ? hasInput(work.peek()) : hasAnyDraft()
      if (isHeld) return showBlocked('当前页面还有计时、考勤或成绩草稿，请先提交后再切换页面')
      edit({ ...work.peek(), tab })
    },

    chooseDate(date: string) {
      if (!isFree() || date === work.peek().date) return
      if (!date) return showBlocked('日期不能为空，已保留原训练日期')
      if (hasAnyDraft()) return showBlocked('当前还有考勤或成绩草稿，请先提交后再切换日期')
      edit({ ...work.peek(), date, sessionId: defaultSessionId(sheet.peek().team, date, env.clock.now()) })
    },

    chooseSession(sessionId: string) {
      const now = work.peek()
      if (!isFree() || sessionId === now.sessionId) return
      if (now.sessionId && hasAnyDraft()) return showBlocked('当前还有考勤或成绩草稿，请先提交后再切换课次')
      edit({ ...now, sessionId })
    },

    chooseHalfDay(value: string) {
      const now = work.peek()
      const attSession = normalizeAttendanceSession(value)
      if (!isFree() || !attSession || attSession === now.attSession) return
      if (hasAnyDraft() || now.attRetry) return showBlocked('原考勤草稿或操作待确认，请先核对后再切换课次')
      edit({ ...now, attSession })
    },
  }
}
