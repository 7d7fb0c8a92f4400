/*
 * Lays out the roll-call page for a class whose list is open. Everything drawn here works on the
 * one session passed in: the list, the search and the leave panel get it whole, while the foot
 * turns its phase, message and flags into a status strip and the main button. State lives in the
 * session and not in these components, so a press goes to the session and comes back as changed
 * signals.
 */
import '../../../../kit/ui/controls/chip.css'
import '../../../../kit/ui/controls/field.css'
import '../../../../kit/ui/scores/student.css'
import './rollcall.css'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { MHub } from '../../hub/mhub-api.ts'
import { type ClassRoster, unassignedNotice } from '../../recording/class/roster.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { pageLink } from '../../score-entry/page-link.ts'
import { EarlierNotices } from './earlier/notices.tsx'
import { WeekList } from './earlier/week-list.tsx'
import { Head } from './head.tsx'
import { LeaveList } from './leave/list.tsx'
import { LeavePanel } from './leave/panel.tsx'
import { NameSearch } from './marking/name-search.tsx'
import { Guide, Students } from './marking/students.tsx'
import { buttonText } from './records/standing.ts'
import type { RollCallSession } from './session.ts'

export interface PageProps {
  session: RollCallSession
  roster: ClassRoster
  hub: MHub
  address: URL
}

export function RollCallPage({ session, roster, hub, address }: PageProps) {
  const token = hub.navigationToken()
  // The place of the session, not the address, supplies the class for the link to the line-up
  // page, so both pages speak of the same class.
  const { className: c, classId: cid, peClassId: pcid } = session.place
  // Only the lesson is taken from the address; it becomes an empty string when the address has
  // none.
  const lesson = address.searchParams.get('lesson') ?? ''
  const unassigned = unassignedNotice(roster)
  return (
    <PageFrame
      page="rollcall"
      title="课堂点名"
      address={address}
      token={token}
      foot={<Foot session={session} />}
    >
      <div class="m-block score-context">
        {unassigned && <Notice tone="warn">{unassigned}</Notice>}
        <EarlierNotices session={session} token={token} />
        <Head session={session} hub={hub} />
        <div class="m-row rollcall-tools">
          <nav class="m-switch">
            <span class="on" aria-current="page">
              列表
            </span>
            <a href={pageLink('queue', { c, cid, pcid, t: token, lesson })}>队列</a>
          </nav>
          <NameSearch session={session} />
        </div>
      </div>
      <Students session={session} press={hub.press} />
      <Guide />
      <WeekList session={session} hub={hub} />
      <LeaveList leaves={session.leaves} />
      <OpenPanel session={session} />
    </PageFrame>
  )
}

/**
 * Reads the panel signal in a component of its own, so that opening or closing the panel need not
 * redraw the whole page. The pupil's key is the component key: switching to another pupil mounts a
 * new panel, and nothing typed for the first one carries over.
 */
function OpenPanel({ session }: { session: RollCallSession }) {
  const at = session.panel.value
  return at ? <LeavePanel key={at.pupil.key} session={session} {...at} /> : null
}

/** The message stands on the button: whatever it says, nothing moves in the list. */
function Foot({ session }: { session: RollCallSession }) {
  // The element with role status is drawn even without a message, because screen readers announce
  // changes reliably only inside a region that is already there.
  const message = session.message.value
  // The wording follows the phase: 'marking' with 32 pupils gives the label 提交点名 and the hint "32
  // 人 · 还没提交". The same button calls session.submit in each phase, so what a tap does is decided
  // there; closed disables it.
  const { label, hint } = buttonText(session.phase.value, session.pupils.length)
  return (
    <>
      <div id="matchbar" class="rollcall-message" role="status">
        {message && (
          <div class={message.tone ? `m-strip ${message.tone}` : 'm-strip'}>
            <span>{message.text}</span>
            {message.action && <TextButton onPress={message.action.press}>{message.action.label}</TextButton>}
          </div>
        )}
      </div>
      <Button
        id="sub"
        hint={hint}
        busy={session.busy.value}
        disabled={session.closed.value}
        onPress={session.submit}
      >
        {label}
      </Button>
    </>
  )
}
