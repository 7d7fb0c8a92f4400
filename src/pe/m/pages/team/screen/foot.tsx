/*
 * Draws the foot of the page: a message, the undo button for results, and the one button that
 * sends either results or attendance, depending on the open tab. All of it is derived from the
 * session's signals at each render, so label, count and disabled state change together.
 */
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { elsewhereLine } from '../attendance/context-line.ts'
import type { TeamSession } from '../session.ts'
import { shownList, type TeamWork } from '../work/state.ts'

/** The message stands on the button: whatever it says, nothing moves in the list. */
export function Foot({ session }: { session: TeamSession }) {
  const work = session.work.value
  const elsewhere = elsewhereLine(session)
  // The session's own message comes first; the line about work elsewhere fills in when there is
  // none.
  const message = session.message.value ?? (elsewhere && { tone: 'warn' as const, text: elsewhere })
  const submitting = session.submitting.value
  const { members } = session.sheet.value.team
  const { label, hint } = buttonText(work, members.length)
  // An empty list stops results, but attendance without marks can be sent, as it means that
  // everybody is present. An empty team stops both.
  const nothingToSend =
    members.length === 0 || (work.tab === 'record' && shownList(work).pending.length === 0)
  return (
    <>
      <div class="team-message">{message && <Notice tone={message.tone}>{message.text}</Notice>}</div>
      {work.tab === 'record' && (
        <button
          type="button"
          class="m-btn ghost team-undo"
          aria-label="撤销最近一条待提交成绩"
          disabled={submitting || nothingToSend}
          onClick={session.editor.undoRecent}
        >
          撤销
        </button>
      )}
      <Button
        id="sub"
        hint={hint}
        busy={submitting}
        disabled={nothingToSend || session.life.ended.value !== ''}
        onPress={() => void session.sending.submitAll()}
      >
        {label}
      </Button>
    </>
  )
}

/**
 * The tab is asked before the marks, so marks don't show on the results button. In attendance, two
 * marks give '异常 2 人', and none gives the text for full attendance.
 */
function buttonText(work: TeamWork, members: number): { label: string; hint: string } {
  const rows = shownList(work).pending.length
  if (work.tab === 'record') return { label: `提交训练成绩 ${rows} 条`, hint: `待提交 ${rows} 条 · 成绩速记` }
  if (work.marks.size > 0)
    return { label: `提交考勤 · 异常 ${work.marks.size} 人`, hint: `全队 ${members} 人` }
  return { label: '全员到齐，一键提交', hint: `全队 ${members} 人 · 默认全勤` }
}
