import './class.css'
import { useComputed } from '@preact/signals'
import type { ComponentType } from 'preact'
import { useEffect, useState } from 'preact/hooks'
import { Button, TextButton } from '../../../../kit/ui/button.tsx'
import { Notice, Wait } from '../../../../kit/ui/notice.tsx'
import type { MHub } from '../../hub/mhub-api.ts'
import { type ClassRoster, unassignedNotice } from '../../recording/class-roster.ts'
import type { Message } from '../../recording/messages.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { PE_SCORE_INPUT } from '../../score-entry/input/score-input.ts'
import { CurrentHeat, CurrentStudent, ResultEntry } from './entry/panel.tsx'
import { StudentList } from './entry/student-list.tsx'
import { LessonEnd, StartSignalCard } from './late.ts'
import type { ClassTestSession } from './session.ts'
import { ItemChoice, TestSettings } from './test/head.tsx'

export interface PageProps {
  session: ClassTestSession
  roster: ClassRoster
  hub: MHub
  address: URL
}

export function ClassTestPage(props: PageProps) {
  const { session, roster, hub, address } = props
  const unassigned = unassignedNotice(roster)
  const { listOpen, entry, stopwatch } = session
  const inHeat = useComputed(() => isHeat(session)).value
  const isChosen = useComputed(() => entry.selected.value !== undefined).value
  const timed = useComputed(
    () => session.item.value.preset.timing === true || stopwatch.phase.value !== 'none',
  ).value
  const open = listOpen.value
  useEffect(() => PE_SCORE_INPUT.guardReturn(entry.hasUnsaved, session.isKept), [session, entry])
  const openHistory = async () => {
    const { openHistorySheet } = await import('./history/sheet.tsx')
    openHistorySheet(session, hub)
  }
  return (
    <PageFrame
      page="class"
      title="随堂测试"
      address={address}
      token={hub.navigationToken()}
      actions={<TextButton onPress={() => void openHistory()}>历史</TextButton>}
      foot={(inHeat || isChosen) && <Foot session={session} />}
    >
      <Said session={session} />
      <Standing session={session} />
      <div class="score-context m-block">
        {unassigned && <Notice tone="warn">{unassigned}</Notice>}
        <TestSettings session={session} />
        <ItemChoice session={session} />
        <StartSignalCard name={session.item.value.name} />
      </div>
      <section class="m-block">
        <div class="m-entry">
          {inHeat ? <CurrentHeat session={session} /> : <CurrentStudent session={session} />}
          {!timed && !open && isChosen && <ResultEntry session={session} />}
        </div>
        {open && !inHeat && <StudentList session={session} />}
      </section>
      {timed && <Timing {...props} />}
      {timed && !inHeat && !open && isChosen && (
        <div class="m-entry class-timed">
          <ResultEntry session={session} named />
        </div>
      )}
      <LessonEnd session={session} />
    </PageFrame>
  )
}

const isHeat = ({ item, heat }: ClassTestSession) =>
  item.value.preset.timing === true && heat.laps.value.length > 0

/** The stopwatch comes when something is timed. */
function Timing({ session, hub, address }: PageProps) {
  const [Panel, setPanel] = useState<ComponentType<Omit<PageProps, 'roster'>>>()
  useEffect(() => {
    import('./run/heat-panel.tsx').then(
      (loaded) => setPanel(() => loaded.default),
      () => session.say('bad', '秒表没有打开，请刷新页面'),
    )
  }, [session])
  return Panel ? <Panel {...{ session, hub, address }} /> : <Wait>正在打开秒表…</Wait>
}

/** Lies over the top of the page: whatever it says, no key moves under the fingers. */
function Said({ session }: { session: ClassTestSession }) {
  const message = session.message.value
  return (
    <div class="class-said" id={message?.tone === 'ok' ? 'okbar' : 'badbar'}>
      {message && <Strip {...message} />}
    </div>
  )
}

/** Stays in sight while the page is scrolled down to the keys. */
function Standing({ session }: { session: ClassTestSession }) {
  const notice = session.notice.value
  return notice ? (
    <div class="class-standing">
      <Strip {...notice} />
    </div>
  ) : null
}

const Strip = ({ tone, text, action }: Message) => (
  <Notice tone={tone} action={action && <TextButton onPress={action.press}>{action.label}</TextButton>}>
    {text}
  </Notice>
)

function Foot({ session }: { session: ClassTestSession }) {
  const { entry, heat } = session
  const standings = [...session.standings.value.values()]
  // On its way each score is unsent for a moment: no reason to move the button.
  const unsent = session.stuck.value ? standings.filter((standing) => standing.unsent).length : 0
  const counts = `已录 ${standings.length} 人${unsent > 0 ? `，${unsent} 人还没发到电脑` : ''}`
  const stopped = session.blocked.value !== ''
  if (isHeat(session)) {
    const bound = heat.bound.value
    return (
      <>
        <span class="m-muted">{counts}</span>
        <Button id="sub" disabled={stopped || bound === 0} onPress={heat.save}>
          {bound > 0 ? `保存本组 ${bound} 人` : '按冲线顺序点学生后保存'}
        </Button>
      </>
    )
  }
  return (
    <>
      <span class="m-muted">{counts}</span>
      <Button id="sub" disabled={stopped || !entry.ready.value} onPress={() => entry.save()}>
        保存并下一位
      </Button>
    </>
  )
}
