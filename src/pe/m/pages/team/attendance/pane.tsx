/*
 * Draws the attendance tab: a grid of members to tap, with notices around it and the leave dialog.
 * A cell sends clicks to toggleAttend, and presses and keys to statusMenu; the resulting marks
 * come back through the session.work signal. On a channel that counts by half days the pane adds
 * the choice of the half and notes on the day that the marks will be recorded for.
 */
import { useComputed } from '@preact/signals'
import { useLayoutEffect, useMemo, useRef } from 'preact/hooks'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { ChoiceList } from '../../../../../kit/ui/controls/choice-list.tsx'
import { Notice } from '../../../../../kit/ui/status/notice.tsx'
import { isInjured } from '../../../../team/statuses.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Member } from '../opening/teams.ts'
import { RaceLeftHere } from '../scores/left-race.tsx'
import { MemberFace } from '../screen/member-face.tsx'
import type { TeamSession } from '../session.ts'
import { LeaveDialog } from './leave-dialog.tsx'
import { halfDayLabel } from './sessions.ts'

interface Props {
  session: TeamSession
}

type Pressing = Props & Pick<MHub, 'press'>

const FACES = {
  absent: { word: '缺勤', look: 'bad' },
  late: { word: '迟到', look: 'warn' },
  leave: { word: '请假', look: 'warn' },
  injured: { word: '伤病', look: 'off' },
  present: { word: '默认', look: '' },
}

export function AttendancePane({ session, press }: Pressing) {
  const { byHalfDay } = session.channel
  return (
    <>
      <div class="m-head team-call">
        <h2>本次考勤</h2>
        <small>点队员标缺勤，再点登记请假。长按可标迟到或清除。</small>
        {byHalfDay && <HalfDay session={session} />}
      </div>
      {byHalfDay && <EarlierDay session={session} />}
      <div class="m-stus">
        {session.sheet.value.team.members.map((member) => (
          <Cell key={member.member_id} member={member} session={session} press={press} />
        ))}
      </div>
      <Unconfirmed session={session} />
      {byHalfDay && <HalfDayNotes session={session} />}
      <RaceLeftHere session={session} />
      <LeaveDialog session={session} />
    </>
  )
}

function Cell({ member, session, press }: Pressing & { member: Member }) {
  const button = useRef<HTMLButtonElement>(null)
  const { toggleAttend, statusMenu } = session.marking
  // Only the cell whose member changes is drawn again.
  const kind = useComputed(() => session.work.value.marks.get(member.member_id)?.kind).value
  // A mark goes before an injury: an injured member marked late shows 迟到, and 伤病 without a mark.
  const { word, look } = FACES[kind ?? (isInjured(member) ? 'injured' : 'present')]
  // The button exists by the time a layout effect runs. The handler is set again when the member
  // object is replaced, so that the menu opens for the present one.
  useLayoutEffect(() => {
    if (button.current) press(button.current, () => void statusMenu(member))
  }, [press, statusMenu, member])
  const openMenuByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    // Without this the browser would also fire a click for Enter or Space, and toggleAttend would
    // run beside the menu.
    event.preventDefault()
    void statusMenu(member)
  }
  return (
    <button
      type="button"
      class={`m-stu ${look}`}
      ref={button}
      onClick={() => toggleAttend(member)}
      onKeyDown={openMenuByKey}
    >
      <MemberFace member={member} word={word} />
    </button>
  )
}

const HalfDay = ({ session }: Props) => (
  <ChoiceList
    label="选择考勤课次（上午或下午）"
    value={session.work.value.attSession}
    onChoose={session.choices.chooseHalfDay}
  >
    <option value="morning">上午</option>
    <option value="afternoon">下午</option>
  </ChoiceList>
)

function EarlierDay({ session }: Props) {
  const { attDay } = session.work.value
  // An empty attDay means today, so this warning and the note for today in HalfDayNotes exclude
  // each other.
  if (!attDay || attDay === session.today.value) return null
  return (
    <Notice tone="warn">{`这些标记是 ${attDay} 的考勤草稿，提交时会按该日补登（云端只收最近 30 天）；如不是，请长按队员清除标记。`}</Notice>
  )
}

function HalfDayNotes({ session }: Props) {
  const { attDay, attSession } = session.work.value
  const isToday = !attDay || attDay === session.today.value
  return (
    <p class="m-muted">
      {`本次考勤将记入「${halfDayLabel(attSession)}」课次（与青禾练伴打卡页的上午/下午一致）；上午和下午分别登记，互不覆盖。`}
      {isToday && '云端训练考勤按服务端当天入账，日期固定为今天；历史日期请在电脑端核对。'}
    </p>
  )
}

function Unconfirmed({ session }: Props) {
  const sheet = session.sheet.value
  // A channel without unconfirmed yields nothing here. The memo keeps the signal for as long as
  // session and sheet stay the same, instead of asking for one at each drawing, and reading its
  // value redraws the notice when it changes.
  const waiting = useMemo(() => session.channel.unconfirmed?.(sheet), [session, sheet])?.value
  if (!waiting) return null
  const { text, retry } = waiting
  // Without a retry the notice stands with its text alone.
  const again = retry && (
    <Button look="small ghost" onPress={() => void session.sending.retry(retry)}>
      重试原考勤请求
    </Button>
  )
  return (
    <Notice tone="warn" action={again}>
      {text}
    </Notice>
  )
}
