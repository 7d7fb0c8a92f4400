/*
 * Puts together the line-up page from the session, or a refusal when the class could not be
 * opened. `work.screen` alone decides what is shown: capture, mark or sign. The page never changes
 * it; the session's parts do, as when `take` leads to marking, `save` to signing and `retake` back
 * to capture. Both components use the same frame and title.
 */
import '../../../../kit/ui/controls/chip.css'
import './queue.css'
import { Question } from '../../../../kit/ui/layers/question.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import type { HubConfig } from '../../hub/records.ts'
import { readClassAddress } from '../../recording/class/roster.ts'
import { PageFrame } from '../../recording/start-page.tsx'
import { ClassRefusal } from '../../score-entry/class-scope/refusal.tsx'
import { pageLink } from '../../score-entry/page-link.ts'
import { CaptureScreen } from './labelling/capture-screen.tsx'
import { MarkActions, MarkScreen } from './labelling/mark-screen.tsx'
import type { LineUpOpening } from './line-up-class.ts'
import type { LineUpSession } from './session.ts'
import { SignFoot, SignScreen } from './signing/screen.tsx'

interface Props {
  address: URL
  token: string
}

const TITLE = '队列签到'

export function LineUpPage({ session, address, token }: Props & { session: LineUpSession }) {
  const { className: c, classId: cid, peClassId: pcid, local } = session.group.value
  const screen = session.work.screen.value
  // Both feet take the same props, so one element below serves either mode.
  const Foot = screen.mode === 'mark' ? MarkActions : SignFoot
  // Capture has no view and so no foot; this test also lets the type checker accept `screen.view`.
  const foot = screen.mode !== 'capture' && <Foot session={session} view={screen.view} />
  // The list belongs to the lesson from which the teacher came here.
  const lesson = address.searchParams.get('lesson') ?? ''
  // One link serves both the sign screen and the local note, so both lead to the list of the same
  // class and lesson. Without a lesson in the address it is passed as empty text.
  const listLink = pageLink('rollcall', { c, cid, pcid, t: token, lesson })
  return (
    <PageFrame page="queue" title={TITLE} address={address} token={token} foot={foot}>
      {session.ended.value && <Notice tone="warn">{session.ended.value}</Notice>}
      {screen.mode === 'capture' && <CaptureScreen session={session} />}
      {screen.mode === 'mark' && <MarkScreen session={session} view={screen.view} />}
      {screen.mode === 'sign' && <SignScreen session={session} view={screen.view} listLink={listLink} />}
      {local && <LocalNote listLink={listLink} />}
      <Question />
    </PageFrame>
  )
}

/**
 * Shown under every screen while the phone works with its own roster, because what is saved then
 * counts only after it is confirmed on the computer.
 */
function LocalNote({ listLink }: { listLink: string }) {
  const toList = (
    <a class="m-link" href={listLink}>
      改用普通列表点名
    </a>
  )
  return (
    <Notice action={toList}>
      照片和标注先存在这台手机，下次打开还能接着用。连上电脑后，在电脑上确认一遍才会算进点名。
    </Notice>
  )
}

interface StoppedProps extends Props {
  config: HubConfig
  /**
   * Without the open state two remain: `stopped` brings its own title and hint, and `no-pe-class`
   * brings the scope and class id that `ClassRefusal` needs.
   */
  opened: Exclude<LineUpOpening, { state: 'open' }>
}

/** Stands in place of the line-up when its class is in doubt. */
export const NoLineUp = ({ config, opened, address, token }: StoppedProps) => (
  <PageFrame page="queue" title={TITLE} address={address} token={token}>
    {opened.state === 'stopped' ? (
      <EmptyState icon="groups" title={opened.title} hint={opened.hint} />
    ) : (
      <ClassRefusal
        config={config}
        current={{ name: readClassAddress(address).className, id: opened.classId }}
        scope={opened.scope}
        token={token}
        page="queue"
        label={TITLE}
        verb="签到"
      />
    )}
  </PageFrame>
)
