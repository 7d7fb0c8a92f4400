/*
 * Puts the team page together: the frame with its foot, the head, and below it the pane of the
 * chosen tab. Head, pane and foot share one session, so a choice made in the head reaches the pane
 * through the session's signals. A team without members gets a hint in place of the pane.
 */
import '../../../../../kit/ui/controls/chip.css'
import '../../../../../kit/ui/controls/field.css'
import '../../../../../kit/ui/scores/student.css'
import './team.css'
import { useComputed } from '@preact/signals'
import { EmptyState } from '../../../../../kit/ui/status/empty-state.tsx'
import type { MHub } from '../../../hub/mhub-api.ts'
import { AttendancePane } from '../attendance/pane.tsx'
import { ScorePane } from '../scores/pane.tsx'
import type { TeamSession } from '../session.ts'
import { Foot } from './foot.tsx'
import { TeamFrame } from './frame.tsx'
import { Head } from './head.tsx'

interface Props {
  session: TeamSession
  hub: Pick<MHub, 'navigationToken' | 'press' | 'displayName'>
}

export const TeamPage = ({ session, hub }: Props) => (
  <TeamFrame env={session.env} hub={hub} state={session.channel.state} foot={<Foot session={session} />}>
    <Head session={session} />
    <Pane session={session} hub={hub} />
  </TeamFrame>
)

function Pane({ session, hub }: Props) {
  const { team } = session.sheet.value
  const tab = useComputed(() => session.work.value.tab).value
  if (team.members.length === 0) {
    const hint = '请在电脑端「澜跃 · 训练队」里给这支队伍添加队员后刷新本页。'
    return <EmptyState icon="sports" title="这个队还没有队员" hint={hint} />
  }
  // The key builds the pane anew for another team, so nothing kept inside its components passes
  // from one team to the next.
  return (
    <fieldset key={team.id} class="m-block team-fields" disabled={session.submitting.value}>
      {tab === 'attend' ? (
        <AttendancePane session={session} press={hub.press} />
      ) : (
        <ScorePane session={session} hub={hub} />
      )}
    </fieldset>
  )
}
