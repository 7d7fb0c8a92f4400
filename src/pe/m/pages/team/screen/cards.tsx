/*
 * Draws the page for the cases where no team can be recorded: an obstacle on the way to one, a
 * failed cloud connection, or a connection still being made. Each card fills the same `TeamFrame`,
 * so title and header stay put while the state and the content change. The obstacle cards also
 * show `TimingLeftHere`, because a race may still be open although this page has no stopwatch to
 * show.
 */
import { errorText } from '../../../../../kit/text/error-text.ts'
import { Button } from '../../../../../kit/ui/controls/button.tsx'
import { BlockedState } from '../../../../../kit/ui/status/empty-state.tsx'
import { Wait } from '../../../../../kit/ui/status/notice.tsx'
import { pageLink } from '../../../score-entry/page-link.ts'
import { TASK_BLOCKED } from '../../../score-entry/selection/blocked.ts'
import { EmptyStateCard } from '../../../score-entry/selection/card.tsx'
import { TimingLeftHere } from '../../../score-page/run/left-here.tsx'
import type { Channel } from '../channel.ts'
import type { Obstacle } from '../opening/place.ts'
import { type FrameWorld, TeamFrame } from './frame.tsx'

/** Why there is no team to record for, and the ways on. */
export function NoTeam({
  channel,
  obstacle,
  ...world
}: FrameWorld & { channel: Channel; obstacle: Obstacle }) {
  const t = world.hub.navigationToken()
  if (obstacle === 'task blocked') {
    return (
      <TeamFrame {...world} state={{ text: '任务待核对', tone: 'warn' }}>
        <TimingLeftHere />
        <EmptyStateCard {...TASK_BLOCKED} />
      </TeamFrame>
    )
  }
  if (obstacle === 'team missing') {
    // Carried over into the link, so that choosing a team again keeps the mode of the address; a
    // missing one becomes an empty text.
    const mode = world.env.page.address().searchParams.get('mode') ?? ''
    return (
      <TeamFrame {...world} state={{ text: '队伍待核对', tone: 'warn' }}>
        <TimingLeftHere />
        <BlockedState
          icon="groups"
          title="原提醒中的队伍已变更"
          message="这支训练队已不存在或当前账号无法查看，请重新选择队伍后再登记。"
        >
          <Button href={pageLink('team', { mode, t })}>重新选择队伍</Button>
        </BlockedState>
      </TeamFrame>
    )
  }
  // What is left after the two returns above: there are no teams to choose from. The link to the
  // computer connection is left out when the channel brings a state of its own, which then stands
  // in the header.
  return (
    <TeamFrame {...world} state={channel.state}>
      <TimingLeftHere />
      <BlockedState icon="groups" {...channel.words.noTeams}>
        <Button href={pageLink('training', { t })}>返回训练选择</Button>
        {!channel.state && (
          <Button look="ghost" href={pageLink('connection', { t })}>
            核对电脑连接
          </Button>
        )}
      </BlockedState>
    </TeamFrame>
  )
}

/**
 * The retry belongs to the caller; the card keeps no state about attempts.
 */
export const CloudFailure = ({
  error,
  onRetry,
  ...world
}: FrameWorld & { error: unknown; onRetry(): void }) => (
  <TeamFrame {...world} state={{ text: '云端未连', tone: 'warn' }}>
    <BlockedState icon="sports" title="云端连接失败" message={errorText(error, '请检查网络后重试')}>
      <Button onPress={onRetry}>重新连接</Button>
    </BlockedState>
  </TeamFrame>
)

export const Reconnecting = (world: FrameWorld) => (
  <TeamFrame {...world} state={{ text: '连接中' }}>
    <Wait>正在打开训练队…</Wait>
  </TeamFrame>
)
