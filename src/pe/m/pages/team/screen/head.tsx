/*
 * Draws the top of the team page: the team and its size, the day and session, where a submission
 * goes, the two tabs and a standing warning. It keeps no state of its own: it reads the session's
 * signals and hands each choice of team, date, session or tab back to `session.choices`. With a
 * task, or on a channel that goes by half day, the day is plain text; otherwise it can be changed
 * here. While a submission is under way the whole fieldset is disabled.
 */
import { useComputed } from '@preact/signals'
import { ChoiceList } from '../../../../../kit/ui/controls/choice-list.tsx'
import { Icon } from '../../../../../kit/ui/icon.tsx'
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { DateField } from '../../../recording/date-field.tsx'
import { contextLine } from '../attendance/context-line.ts'
import { cameFromGone, isSessionGone, sessionsForDate } from '../attendance/sessions.ts'
import type { Destination } from '../channel.ts'
import { teamName } from '../opening/teams.ts'
import type { TeamSession } from '../session.ts'

interface Props {
  session: TeamSession
}

const TABS = [
  ['attend', '训练考勤'],
  ['record', '成绩速记'],
] as const

const TASK_DESTINATION: Destination = {
  lead: '电脑下发任务',
  text: '：成绩只回传教学电脑，不会进入青禾练伴。',
}

/** Which team, what of it, when, and where it goes. */
export function Head({ session }: Props) {
  const { channel, choices } = session
  const { team, task } = session.sheet.value
  // Drawn again with every mark, the whole head would be laid out anew.
  const tab = useComputed(() => session.work.value.tab).value
  // A task has its own destination, so the channel is asked only without one. `tone` falls back to
  // an empty class because not every destination sets it.
  const { tone = '', lead, text, link } = task ? TASK_DESTINATION : channel.destination(tab)
  // The end of the page's life outranks the notice, and an empty result draws no warning.
  const standing = session.life.ended.value || session.notice.value
  return (
    <fieldset class="m-block score-context team-fields" disabled={session.submitting.value}>
      <SectionHead title={`${teamName(team)} · ${team.members.length} 人`}>
        {!task && channel.teams.length > 1 && <TeamPicker session={session} />}
      </SectionHead>
      {task || channel.byHalfDay ? <DayLine session={session} /> : <When session={session} />}
      <p class={`team-destination ${tone}`}>
        <b>{lead}</b>
        {text} {link && <a href={link.href}>{link.label}</a>}
      </p>
      <div class="m-switch">
        {TABS.map(([key, label]) => (
          <button
            key={key}
            type="button"
            class={key === tab ? 'on' : ''}
            aria-pressed={key === tab}
            disabled={task && key === 'attend'}
            onClick={() => choices.chooseTab(key)}
          >
            {label}
          </button>
        ))}
      </div>
      {standing && <Notice tone="warn">{standing}</Notice>}
    </fieldset>
  )
}

const DayLine = ({ session }: Props) => <p class="team-when">{contextLine(session)}</p>

const TeamPicker = ({ session }: Props) => (
  <div class="m-date team-picker">
    换队
    <Icon name="expand_more" />
    <ChoiceList label="选择训练队" value={session.sheet.value.team.id} onChoose={session.choices.chooseTeam}>
      {session.channel.teams.map((team) => (
        <option key={team.id} value={team.id}>
          {teamName(team)}
        </option>
      ))}
    </ChoiceList>
  </div>
)

/** Date and session say themselves, so no further line repeats them. */
function When({ session }: Props) {
  const sheet = session.sheet.value
  const { team } = sheet
  // These values compare by content, so a new work object with the same date, session and tab does
  // not draw this row again.
  const date = useComputed(() => session.work.value.date).value
  const sessionId = useComputed(() => session.work.value.sessionId).value
  const tab = useComputed(() => session.work.value.tab).value
  const sessions = sessionsForDate(team, date)
  const isGone = isSessionGone(team, { date, sessionId })
  // Matters only on the record tab, where the empty option then offers to log by day. On the
  // attendance tab the same case still shows `none`.
  const wasGone = isGone || cameFromGone(sheet, date)
  // Text of the empty option, which stands only while nothing is chosen or the chosen session is
  // gone. Once a listed session is chosen the option is left out, so the choice cannot be emptied
  // again from here.
  const none = sessions.length > 0 ? '请选择本次训练课次' : '电脑端未下发当日课次（按日登记）'
  return (
    <div class="m-row team-day">
      <DateField label="训练日期" date={date} locked={false} onChoose={session.choices.chooseDate} />
      <ChoiceList label="选择训练课次" value={sessionId} onChoose={session.choices.chooseSession}>
        {isGone && <option value={sessionId}>原课次已取消或删除（不能提交）</option>}
        {(isGone || !sessionId) && (
          <option value="">{wasGone && tab === 'record' ? '不关联课次（按日登记）' : none}</option>
        )}
        {sessions.map(({ id, label }) => (
          <option key={id} value={id}>
            {label}
          </option>
        ))}
      </ChoiceList>
    </div>
  )
}
