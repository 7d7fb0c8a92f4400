/*
 * Lays out the points page inside the common frame, with the foot handed over separately from the
 * content. Whether the opened class has students decides between the rules, cards and further
 * actions on one side and a message with a way back on the other. The session is passed down whole
 * and no signal is read here, so a tap redraws the parts below and not the layout.
 */
import '../../../../../kit/ui/avatar.css'
import '../../../../../kit/ui/controls/field.css'
import '../../../../../kit/ui/scores/student.css'
import './points.css'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { BlockedState, EmptyState } from '../../../../../kit/ui/status/empty-state.tsx'
import type { MHub } from '../../../hub/mhub-api.ts'
import { PageFrame } from '../../../recording/start-page.tsx'
import { pageLink } from '../../../score-entry/page-link.ts'
import type { OpenClass } from '../class/opening.ts'
import type { PointsSession } from '../session.ts'
import { Cards } from './cards.tsx'
import { Foot } from './foot.tsx'
import { Head, Notices } from './head.tsx'
import { More } from './more.tsx'
import { Rules } from './rules.tsx'

interface Props {
  session: PointsSession
  hub: Pick<MHub, 'navigationToken' | 'press' | 'localDate'>
  address: URL
  feedback(card: Element, delta: number): void
}

export function PointsPage({ session, hub, address, feedback }: Props) {
  const token = hub.navigationToken()
  const { opened } = session
  const usable = opened.students.length > 0
  // Head, notices and foot stay for a class without students too, so its day, its problems and the
  // taps still waiting remain visible.
  return (
    <PageFrame
      page="points"
      title="课堂积分"
      address={address}
      token={token}
      foot={<Foot session={session} />}
    >
      <div class="m-block score-context">
        <Head session={session} token={token} today={hub.localDate} />
        <Notices session={session} />
        {usable && <Rules session={session} />}
      </div>
      {usable ? (
        <Cards session={session} press={hub.press} feedback={feedback} />
      ) : (
        <Nobody opened={opened} token={token} />
      )}
      {usable && <More session={session} />}
    </PageFrame>
  )
}

/**
 * Explains why there is nobody to give points to; drawn only when the opened class has no
 * students.
 */
function Nobody({ opened: { problem, zeroRoster, listed }, token }: { opened: OpenClass; token: string }) {
  const back = <Button href={pageLink('index', { tab: 'class', t: token })}>返回课堂选择班级</Button>
  // A problem outranks an empty roster: with both set, the problem's text is shown and not the
  // statement that the class has 0 students.
  if (zeroRoster && !problem) {
    return (
      <BlockedState
        title="当前名单 0 人"
        message="这个班目前没有在册学生。请在电脑端「学生名册」同步或添加学生后刷新。旧积分草稿与未结清记录仍保留。"
        icon="groups"
      >
        {back}
      </BlockedState>
    )
  }
  // The order matters: a problem comes first and supplies its own hint. After that, a listed class
  // points the teacher to importing names, and an unlisted one to choosing the class again.
  const [title, hint] = problem
    ? ['请核对班级', problem]
    : listed
      ? ['这个班还没有学生', '去电脑端「学生名册」导入名单并归入班级，回来刷新即可。']
      : ['未找到当前班级名单', '请返回课堂首页重新选择班级，刷新电脑名单后再登记。']
  return (
    <section class="m-block">
      <EmptyState icon="groups" title={title} hint={hint} />
      {back}
    </section>
  )
}
