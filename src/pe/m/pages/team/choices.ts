import { normalizeAttendanceSession } from '../../../../kit/time/cloud-days.ts'
import { cameFromGone, defaultSessionId, isSessionGone } from './attendance/sessions.ts'
import type { Desk } from './desk.ts'
import { addressOfTeam } from './opening/address.ts'
import type { Editor } from './scores/editor.ts'
import { eventLabel } from './scores/values.ts'
import { openSheet } from './work/open-sheet.ts'
import { inSession, yieldingToSent } from './work/sent-calls.ts'
import { eventsWithInput, hasInput, type Tab, type TeamWork } from './work/state.ts'

const UNSAVED = '训练队草稿保存失败，请勿关闭页面'

/** Team, tab, date and session. None of them changes under work that belongs to it. */
export function createChoices(desk: Desk, editor: Pick<Editor, 'startOver'>) {
  const { env, sheet, work, found, edit, showBlocked } = desk
  const isFree = () => desk.ready() && !sheet.peek().task
  const hasAnyDraft = () => hasInput(work.peek()) || desk.timedEvent() !== undefined
  /** Other events' lists are out of sight. */
  const waiting = () => {
    const events = eventsWithInput(work.peek()).map(eventLabel).join('、')
    return events && `（${events}）`
  }
  const turnTo = (choice: Partial<TeamWork>, unsaved?: string) => {
    found.value = ''
    edit({ ...work.peek(), ...choice }, unsaved)
  }

  return {
    chooseTeam(id: string) {
      const team = desk.channel.teams.find((one) => one.id === id)
      if (!isFree() || !team || id === sheet.peek().team.id) return
      if (hasAnyDraft())
        return showBlocked(`当前队伍还有计时、考勤或成绩草稿${waiting()}，请先提交后再切换队伍`)
      // An unconfirmed request waits among its own team's.
      if (work.peek().attRetry) edit({ ...work.peek(), attRetry: null })
      sheet.value = openSheet(desk, { team })
      found.value = sheet.peek().notice
      editor.startOver()
      env.page.rewriteAddress(addressOfTeam(env.page.address(), id))
    },

    chooseTab(tab: Tab) {
      if (!isFree() || tab === work.peek().tab) return
      // The stopwatch stands on the score tab: a timing must not bar the way to itself.
      const isHeld = tab === 'record' ? hasInput(work.peek()) : hasAnyDraft()
      if (isHeld) return showBlocked(`当前页面还有计时、考勤或成绩草稿${waiting()}，请先提交后再切换页面`)
      if (tab === 'attend') editor.startOver()
      turnTo({ tab })
    },

    chooseDate(date: string) {
      if (!isFree() || date === work.peek().date) return
      if (!date) return showBlocked('日期不能为空，已保留原训练日期')
      if (hasAnyDraft()) return showBlocked(`当前还有考勤或成绩草稿${waiting()}，请先提交后再切换日期`)
      turnTo({ date, sessionId: defaultSessionId(sheet.peek().team, date, env.clock.now()) }, UNSAVED)
      // From today the page goes on with the days, as after an opening.
      if (date !== desk.today.peek()) return
      sheet.value = { ...sheet.peek(), date: '', opened: work.peek(), openedAt: env.clock.now() }
    },

    chooseSession(sessionId: string) {
      if (!isFree() || sessionId === work.peek().sessionId) return
      const { team } = sheet.peek()
      // The page has just turned to another day than the list was opened for.
      if (isSessionGone(team, { ...work.peek(), sessionId })) return
      // To a session that the computer has deleted, nothing can be sent any more.
      const isGone = isSessionGone(team, work.peek())
      if (work.peek().sessionId && !isGone && hasAnyDraft()) {
        return showBlocked(`当前还有考勤或成绩草稿${waiting()}，请先提交后再切换课次`)
      }
      if (work.peek().marks.size === 0) return turnTo({ sessionId }, UNSAVED)
      found.value = ''
      // In one step: marks that come from elsewhere would replace what the session was sent.
      const moved = inSession(work.peek(), sessionId)
      // Also by way of no session.
      const wasGone = cameFromGone(sheet.peek(), moved.date)
      desk.editMarks((now) => now, wasGone ? yieldingToSent(moved, team) : moved)
    },

    chooseHalfDay(value: string) {
      const attSession = normalizeAttendanceSession(value)
      if (!isFree() || !attSession || attSession === work.peek().attSession) return
      if (hasAnyDraft() || work.peek().attRetry)
        return showBlocked('原考勤草稿或操作待确认，请先核对后再切换课次')
      turnTo({ attSession })
    },
  }
}
