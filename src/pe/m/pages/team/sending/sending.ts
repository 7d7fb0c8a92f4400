/*
 * Takes a submission from the tap to the words that tell its outcome. `submitAll` checks the desk,
 * an unapplied score and the channel's refusal, in that order, and asks for a confirmation when no
 * one is marked. Both it and `retry` then go through `submit`, which holds the shared `submitting`
 * signal while the channel works.
 */
import { errorText } from '../../../../../kit/text/error-text.ts'
import { PageEnded } from '../../../recording/page-life.ts'
import { contextLine } from '../attendance/context-line.ts'
import type { Outcome } from '../channel.ts'
import type { Desk } from '../desk.ts'
import { teamName } from '../opening/teams.ts'
import { rememberEvent } from '../scores/recent-events.ts'
import { sentMarks } from '../work/sent-calls.ts'
import { hasUnappliedScore, shownList } from '../work/state.ts'

const SUCCESS_MS = 2600

/** Sends what the shown tab holds, one submission at a time. */
export function createSending(desk: Desk) {
  const { env, channel, sheet, work, submitting, say } = desk
  // Asked once at the tap and again after the question, because the desk can change while the
  // sheet is open.
  const maySend = () => desk.ready() && !desk.leaveOf.peek() && sheet.peek().team.members.length > 0
  // The clock in base 36, then up to five digits of a random fraction. `slice(2, 7)` drops the
  // leading "0.": a fraction of 0.5 is "0.i" and adds just "i".
  const newSid = () => env.clock.now().toString(36) + env.random.fraction().toString(36).slice(2, 7)

  async function submit(failed: string, send: () => Promise<Outcome>): Promise<void> {
    submitting.value = true
    try {
      const { tone, text } = await send()
      // Cleared on success only, so a failure leaves them standing with the work that they are
      // about.
      desk.found.value = ''
      desk.held.value = false
      say(tone, text, { ms: SUCCESS_MS })
    } catch (error) {
      if (!(error instanceof PageEnded)) say('bad', failed + errorText(error, '请稍后重试'))
    } finally {
      submitting.value = false
    }
  }

  /** A yes counts only for the work that it was asked for. */
  async function isAllPresent(): Promise<boolean> {
    const asked = work.peek()
    const { team } = sheet.peek()
    // After an attendance with 3 exceptions, saying that all are present would replace those 3, so
    // the question names the number.
    const replaced = sentMarks(asked, team).size
    const warning = replaced > 0 ? `将替换刚才提交的异常 ${replaced} 人。` : ''
    const hint = `${warning}${contextLine(desk)} · ${channel.words.allPresent}`
    const answer = await desk.hub.sheet(`${teamName(team)} · 全队 ${team.members.length} 人都到了吗？`, [
      { k: 'all', label: '确认全员到齐并提交', hint },
    ])
    if (answer !== 'all' || !maySend()) return false
    // Compared by identity: another work object, whatever changed in it, makes the yes void.
    const isSame = work.peek() === asked
    if (!isSame) desk.showBlocked('课次或考勤已变化，还没有提交；请核对后再点一次')
    return isSame
  }

  async function sendResults(): Promise<Outcome> {
    // Read before sending, as the channel may replace the work. The event is remembered only once
    // the sending has succeeded.
    const { event } = work.peek()
    const outcome = await channel.sendResults(sheet.peek(), newSid())
    rememberEvent(env, event)
    return outcome
  }

  return {
    async submitAll(): Promise<void> {
      if (!maySend()) return
      const { tab, marks } = work.peek()
      const list = shownList(work.peek())
      if (tab === 'record' && hasUnappliedScore(list)) {
        return desk.showBlocked('当前成绩尚未加入待提交，请先加入或更正成绩，也可取消本次输入')
      }
      const refusal = channel.refusal(sheet.peek())
      if (refusal) return desk.showBlocked(refusal)
      if (tab === 'record') {
        // With no pending rows nothing is sent and nothing is said.
        if (list.pending.length > 0) await submit('提交失败：', sendResults)
      } else if (marks.size > 0 || (await isAllPresent())) {
        await submit('提交失败：', () => channel.sendAttendance(sheet.peek(), newSid()))
      }
    },

    async retry(send: () => Promise<void>): Promise<void> {
      if (!desk.ready()) return
      await submit('原考勤仍待确认：', async () => {
        await send()
        return { tone: 'ok', text: '原考勤请求已按原操作号确认；请在青禾练伴核对当前考勤' }
      })
    },
  }
}
