/*
 * Opens the smart entry for the shown team and event, and adds what the teacher accepts there to
 * the pending list in one save. The sheet works beside a session that can change meanwhile, so it
 * gets functions that read the current state with `peek`, and `apply` checks everything again
 * before it writes.
 */
import { isInjured } from '../../../../team/statuses.ts'
import { openSmartEntry } from '../../../score-entry/text/open.ts'
import { memberById, teamName } from '../opening/teams.ts'
import type { TeamSession } from '../session.ts'
import { hasUnappliedScore, withList } from '../work/state.ts'
import { INJURED, rowIndexOf } from './editor.ts'
import { eventLabel, isTimed, scoreEditorInput, scoreOf, scoreUnit } from './values.ts'

/** Lets the teacher dictate or paste the results of several members into the shown list. */
export function openTeamScores(session: TeamSession): void {
  const { env, work, editor, showBlocked } = session
  // False while something is in the way; otherwise a text of team, event, date and session, which
  // differs as soon as one of them does.
  const scope = () => {
    const isReady = session.ready() && session.channel.isCurrent()
    const { cloudRetry, tab, event, date, sessionId } = work.peek()
    const isBusy = cloudRetry || session.timedEvent() || hasUnappliedScore(editor.list.peek())
    const isFree = isReady && tab === 'record' && !isBusy
    return isFree && JSON.stringify([session.sheet.peek().team.id, event, date, sessionId])
  }
  if (!scope()) {
    showBlocked('请先完成当前输入、计时或未确认的提交，再核对队伍与项目。')
    return
  }

  const { team, stored, keep } = session.sheet.peek()
  const { event, date } = work.peek()
  const unit = scoreUnit(event)
  let known = stored()
  openSmartEntry({
    title: `${teamName(team)} · ${eventLabel(event)} · ${date}`,
    unit,
    action: '加入待提交',
    note: '只在本机整理，核对完清单再提交。',
    example: isTimed(event) ? '张三 14.8秒，李四 15.2秒' : '张三 1.82米，李四 1.75米',
    warn: showBlocked,
    scope,
    // `existing` is looked up at each call. For a member without a row the index is negative,
    // which finds no row and leaves it undefined.
    roster: () =>
      team.members.map((member) => ({
        key: member.member_id,
        name: member.name,
        number: member.number,
        detail: member.class_text,
        blocked: isInjured(member) ? INJURED : '',
        existing: editor.list.peek().pending[rowIndexOf(editor.list.peek(), member.member_id)]?.rawInput,
      })),
    // The value kept is the text in its unit form and not the number: for an event measured in cm,
    // '1.82' becomes '1.82m'.
    validate(text) {
      const value = scoreEditorInput(text, event)
      const score = scoreOf(value, event)
      return score ? { value, preview: `${score} ${unit}` } : { issue: '请核对成绩和单位' }
    },
    // All or nothing: each check throws before a row is added, and the lines are reported as
    // accepted after the draft has been kept.
    apply(selected, accepted) {
      const isListed = selected.every(({ person }) => memberById(session.sheet.peek().team, person.key))
      if (!scope() || stored() !== known || !isListed) throw new Error('队伍或草稿已变化，请返回核对。')
      const at = env.clock.now()
      const rows = selected.map(({ person, value }) => ({
        member_id: person.key,
        name: person.name,
        rawInput: value,
        at,
      }))
      // Marks the event as chosen by hand, so that a later stopwatch time can't switch it.
      const next = withList(
        { ...work.peek(), eventChosen: true },
        { pending: [...editor.list.peek().pending, ...rows] },
      )
      if (!keep(next)) throw new Error('本机草稿保存失败，未加入清单，请保留原文再试。')
      for (const line of selected) accepted(line)
      // Read again after this save; a second batch would otherwise be compared with the draft from
      // before it, and be refused.
      known = stored()
      editor.reviewed.value = event
    },
  })
}
