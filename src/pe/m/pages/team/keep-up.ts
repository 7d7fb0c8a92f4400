import { cloudDay } from '../../../../kit/time/cloud-days.ts'
import { onReturn } from '../../recording/on-return.ts'
import { contextLine } from './attendance/context-line.ts'
import type { Desk } from './desk.ts'
import { openSheet } from './work/open-sheet.ts'
import { hasInput, hasWork } from './work/state.ts'

const TOLD_MS = 6000

/**
 * A page that was left open without work turns to the day and session of an opening now: when it is shown again, and
 * before the first thing that is done on it. What the teacher has chosen stays.
 */
export function keepUpWithTime(desk: Desk): Desk {
  const { env, life, sheet, work } = desk

  const turn = () => {
    const now = work.peek()
    const { opened, task } = sheet.peek()
    const isIdle = !hasWork(now) && !hasInput(now) && !desk.leaveOf.peek() && !desk.stopwatch.isOpen()
    if (task || !isIdle || now.date !== opened.date) return
    const next = openSheet(desk, sheet.peek())
    const { date, sessionId, attSession } = next.opened
    const isSame = sessionId === now.sessionId && attSession === now.attSession
    const isChosen = now.sessionId !== opened.sessionId || now.attSession !== opened.attSession
    if (date === now.date && (isSame || isChosen)) return
    sheet.value = next
    desk.say('warn', `已换到 ${contextLine(desk)}`, { ms: TOLD_MS })
  }
  const ready = () => {
    if (!desk.ready()) return false
    desk.today.value = cloudDay(env.clock.now())
    turn()
    return true
  }

  onReturn(env.page, life, ready)
  return { ...desk, ready }
}
