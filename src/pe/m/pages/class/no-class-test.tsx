/*
 * Explains why no test can be held and offers a way on. The reasons are tried from the most basic
 * to the last: no roster in local mode, a class that did not open, a refused lesson, and finally a
 * class without students. Each check relies on those before it, as the lesson can only be read
 * once the opening is known to be open.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { BlockedState } from '../../../../kit/ui/status/empty-state.tsx'
import type { MHub } from '../../hub/mhub-api.ts'
import type { HubConfig } from '../../hub/records.ts'
import type { ClassOpening } from '../../recording/class/opening.ts'
import { readClassAddress } from '../../recording/class/roster.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { EmptyClass } from '../../score-entry/class-scope/empty-class.tsx'
import { ClassRefusal } from '../../score-entry/class-scope/refusal.tsx'
import type { ClassScope } from '../../score-entry/class-scope/resolve.ts'
import { pageLink } from '../../score-entry/page-link.ts'
import { blockedSpec } from '../../score-entry/selection/blocked.ts'
import { EmptyStateCard } from '../../score-entry/selection/card.tsx'
import { TimingLeftHere } from '../../score-page/run/left-here.tsx'
import { openHistorySheet } from './history/sheet.tsx'
import type { ClassTestSession } from './session.ts'

interface Props {
  config: HubConfig
  opened: ClassOpening<ClassScope>
  hub: MHub
  address: URL
  /** Of a class that is certain and has no students: its earlier scores can still be looked at. */
  session?: ClassTestSession | undefined
}

/** Stands in place of the test where nobody can be tested. */
export function NoClassTest(props: Props) {
  const { hub, address } = props
  const token = hub.navigationToken()
  return (
    <PageFrame page="class" title="随堂测试" address={address} token={token}>
      <TimingLeftHere />
      <Reason {...props} />
    </PageFrame>
  )
}

interface LessonRefusedProps {
  title?: string | undefined
  reason: string
  token: string
}

/**
 * Callers may leave out the title, or pass undefined, and get the default. The token travels in
 * the link back to the workbench.
 */
export const LessonRefused = ({ title = '不能登记这节课的成绩', reason, token }: LessonRefusedProps) => (
  <BlockedState title={title} message={reason} icon="event">
    <Button href={pageLink('index', { tab: 'workbench', t: token })}>返回今日课</Button>
  </BlockedState>
)

function Reason({ config, opened, hub, address, session }: Props) {
  const token = hub.navigationToken()
  const { className: name, classId: id } = readClassAddress(address)
  const current = { name, id }
  const localMode = config.__local === true
  // Comes before the state of the opening, so that in local mode a missing class name or an empty
  // student list is reported as a missing roster and not as a refused class.
  if (localMode && (!name || !config.students?.length)) {
    return <EmptyStateCard {...blockedSpec('no-roster', { current, token, localMode })} />
  }
  if (opened.state !== 'open') {
    // Only this state hands its scope on; for the others the refusal gets undefined and has to go
    // by the configuration and the current class.
    const scope = opened.state === 'no-pe-class' ? opened.scope : undefined
    return (
      <ClassRefusal
        config={config}
        current={current}
        scope={scope}
        token={token}
        page="class"
        label="课堂测试"
        verb="登记"
      />
    )
  }
  // An absent lesson passes on to the empty class below. The same condition in reverse decides
  // whether a session is made, so a refused lesson comes without one.
  if (!opened.lesson.ok && !opened.lesson.absent) {
    return <LessonRefused reason={opened.lesson.reason} token={token} />
  }
  return (
    <EmptyClass token={token} note={session?.notice.value?.text}>
      {session && (
        <Button look="ghost" onPress={() => openHistorySheet(session, hub)}>
          查看手机登记历史
        </Button>
      )}
    </EmptyClass>
  )
}
