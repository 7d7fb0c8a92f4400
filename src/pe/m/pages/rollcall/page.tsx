import '../../../../kit/ui/chip.css'
import '../../../../kit/ui/field.css'
import '../../../../kit/ui/student.css'
import './rollcall.css'
import { useRef } from 'preact/hooks'
import { Button, TextButton } from '../../../../kit/ui/button.tsx'
import { Notice } from '../../../../kit/ui/notice.tsx'
import { SectionHead } from '../../../../kit/ui/section-head.tsx'
import type { MHub } from '../../hub/mhub-api.ts'
import { type ClassRoster, unassignedNotice } from '../../recording/class-roster.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { pageLink } from '../../score-entry/page-link.ts'
import { EarlierTroubles, Guide, LeaveList, LeavePanel, LegacyNotice, Still, WeekList } from './late.ts'
import { LessonCard } from './lesson/card.tsx'
import { CallDate } from './marking/call-date.tsx'
import { countStates } from './marking/marks.ts'
import { NameSearch } from './marking/name-search.tsx'
import { StudentCell } from './marking/student-cell.tsx'
import { buttonText, phaseText } from './records/standing.ts'
import type { RollCallSession } from './session.ts'

export interface PageProps {
  session: RollCallSession
  roster: ClassRoster
  hub: MHub
  address: URL
}

export function RollCallPage({ session, roster, hub, address }: PageProps) {
  const token = hub.navigationToken()
  const { className: c, classId: cid, peClassId: pcid } = session.place
  const unassigned = unassignedNotice(roster)
  return (
    <PageFrame
      page="rollcall"
      title="课堂点名"
      address={address}
      token={token}
      foot={<Foot session={session} />}
    >
      {unassigned && <Notice tone="warn">{unassigned}</Notice>}
      <Found session={session} token={token} />
      {session.earlier && <EarlierTroubles earlier={session.earlier} />}
      <section class="m-block">
        <SectionHead title={roster.className || '未选择班级'}>
          <CallDate session={session} hub={hub} />
        </SectionHead>
        <Counts session={session} />
      </section>
      <LessonCard session={session} />
      <div class="m-row">
        <nav class="m-switch">
          <span class="on" aria-current="page">
            列表
          </span>
          <a href={pageLink('queue', { c, cid, pcid, t: token })}>队列</a>
        </nav>
        <NameSearch session={session} />
      </div>
      <section class="m-block">
        <SectionHead title="点人缺勤 · 长按设见习">
          <TextButton onPress={session.reset}>重置全员到齐</TextButton>
        </SectionHead>
        <Students session={session} press={hub.press} />
      </section>
      <Guide />
      <WeekList session={session} hub={hub} />
      <LeaveList leaves={session.leaves} />
      <OpenPanel session={session} />
    </PageFrame>
  )
}

function Students({ session, press }: { session: RollCallSession; press: MHub['press'] }) {
  const list = useRef<HTMLDivElement>(null)
  return (
    <div class="m-stus" ref={list}>
      {session.pupils.map((pupil) => (
        <StudentCell key={pupil.key} pupil={pupil} session={session} press={press} />
      ))}
      <Still list={list} />
    </div>
  )
}

/** What came of an earlier visit, above everything else. */
function Found({ session, token }: { session: RollCallSession; token: string }) {
  if (session.phase.value === 'legacy') return <LegacyNotice session={session} token={token} />
  return session.notice.value ? <Notice tone="warn">{session.notice.value}</Notice> : null
}

function Counts({ session }: { session: RollCallSession }) {
  const counts = countStates(session.marks.value, session.pupils)
  const phase = phaseText(session.phase.value)
  const shown = [
    { state: '到齐', look: '' },
    { state: '缺勤', look: 'bad' },
    { state: '迟到', look: 'warn' },
    { state: '请假', look: 'warn' },
    { state: '见习', look: 'warn' },
  ] as const
  const spoken = shown.map(({ state }) => `${state} ${counts[state]}`).join('，')
  return (
    <>
      <dl class="m-counts" aria-label={`${phase}，${spoken}`}>
        {shown
          .filter(({ state }) => state !== '见习' || counts[state] > 0)
          .map(({ state, look }) => (
            <div key={state} class={counts[state] > 0 ? look : ''}>
              <dt>{state}</dt>
              <dd>{counts[state]}</dd>
            </div>
          ))}
      </dl>
      <p class="m-muted">{phase}</p>
    </>
  )
}

function OpenPanel({ session }: { session: RollCallSession }) {
  const at = session.panel.value
  return at ? <LeavePanel key={at.pupil.key} session={session} {...at} /> : null
}

/** The message stands on the button: whatever it says, nothing moves in the list. */
function Foot({ session }: { session: RollCallSession }) {
  const message = session.message.value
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
