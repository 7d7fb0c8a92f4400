/*
 * Shows one team with its members, for the id in the page address or for an id handed in by an
 * embedding parent. A session made for the school scope and that id holds the team, the open
 * sheets and the saving flag. This component chooses the view from the session's team state and
 * passes the session on to the list, the heading and the sheets. The role decides here only
 * whether editing is offered.
 */
import { useState } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { Button, TextButton } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { EmptyState } from '../../../../kit/ui/status/empty-state.tsx'
import { Notice, Wait } from '../../../../kit/ui/status/notice.tsx'
import { isManager, useSchoolRole } from '../../../page-kit/role.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useReads } from '../../../page-kit/use/load.ts'
import { useSession } from '../../../page-kit/use/session.ts'
import { useRouteQuery } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { Heading } from '../../../widgets/form/heading.tsx'
import { Switch } from '../../../widgets/switch.tsx'
import { sportIcon, sportLabel } from '../sport.ts'
import { MemberList, PositionView } from './member-views.tsx'
import { createTeamSession, type TeamSession, type TeamWithMembers } from './session.ts'
import { AddSheet, JerseySheet } from './sheets.tsx'
import { toolsOf } from './tools.ts'
import '../teams.css'

/**
 * The keys are the values that `view` takes. Only 'position' is compared below, so another key
 * would show the member list.
 */
const VIEWS = [
  { key: 'list', label: '队员名单' },
  { key: 'position', label: '按位置选材' },
]

/** The team of the address; embedded in the teams tab, that one without heading and actions. */
export function TeamDetail({ embeddedTeamId }: { embeddedTeamId?: string }) {
  const query = useRouteQuery()
  // An embedded id wins over the address. With neither, the id is an empty string and a session is
  // still made for it.
  const teamId = embeddedTeamId ?? query.get('id') ?? ''
  // The id is listed as a dependency because the factory closes over it: a session kept from an
  // earlier id would load and change the wrong team.
  const session = useSession(useSchoolScope(), [teamId], (services, current) =>
    createTeamSession(services, teamId, current),
  )
  const role = useSchoolRole()
  // Any other role value gets the read-only notice and a disabled add button.
  const mayEdit = isManager(role) || role === 'member'
  const [view, setView] = useState('list')
  useReads(session.load)

  const { value: team, error, loading } = session.team.value
  // Used in two places: alone when there is no team to show, and above the team when an error
  // arrives while one is still held.
  const trouble = error && (
    <Notice tone="bad" action={<TextButton onPress={session.reload}>重试加载队伍</TextButton>}>
      {failureText(error, '加载队伍失败，请重试')}
    </Notice>
  )
  // An error takes precedence over the waiting text. The hooks stand above this return so that
  // their order is the same in each render.
  if (!team) return trouble ?? <Wait>正在读取当前队伍…</Wait>

  // Track teams get no switch. The flag is tested again beside the chosen view, so 'position' left
  // over from another sport still falls back to the member list.
  const hasViews = team.sport !== 'track'
  return (
    <>
      {trouble}
      {!mayEdit && <Notice>当前身份可查看队伍，修改需教练权限。</Notice>}
      {!embeddedTeamId && <TeamHead team={team} loading={loading} session={session} />}
      {hasViews && <Switch options={VIEWS} chosen={view} onChoose={setView} />}
      {hasViews && view === 'position' ? (
        <PositionView team={team} />
      ) : (
        <MemberList team={team} session={session} mayEdit={mayEdit} />
      )}
      {!loading && !error && team.members.length === 0 && (
        <EmptyState icon="group" title="还没有队员" hint="从学员名册里挑人入队，录成绩时即可按队筛选" />
      )}
      <div class="m-foot">
        <Button
          icon="person_add"
          disabled={!mayEdit}
          busy={session.saving.value}
          onPress={session.openAdding}
        >
          {session.saving.value ? '正在保存，请稍候…' : '添加队员'}
        </Button>
      </div>
      {session.adding.value && <AddSheet team={team} session={session} />}
      <JerseySheet session={session} />
    </>
  )
}

/**
 * Shortcuts hand their route to the session, which enters the team context; only going back uses
 * the navigation directly. A team with an empty name is titled as loading while a read runs, and
 * with a general word afterwards.
 */
function TeamHead({
  team,
  loading,
  session,
}: {
  team: TeamWithMembers
  loading: boolean
  session: TeamSession
}) {
  const { navigation } = useTraining()
  const caption = (
    <>
      <Icon name={sportIcon(team.sport)} />
      {`${sportLabel(team.sport)} · ${team.members.length} 人`}
    </>
  )
  return (
    <>
      <Heading
        caption={caption}
        title={team.name || (loading ? '加载中…' : '队伍')}
        onBack={navigation.navigateBack}
      />
      <div class="training-actions">
        <Button
          look="small"
          icon="how_to_reg"
          onPress={() => session.enterTeamContext('/pages/attendance/index')}
        >
          去打卡
        </Button>
        <Button
          look="small"
          icon="edit"
          onPress={() => session.enterTeamContext('/packages/scoreEntry/index')}
        >
          录成绩
        </Button>
      </div>
      <div class="training-actions">
        {toolsOf(team.sport).map(({ label, icon, route }) => (
          <Button key={label} look="small ghost" icon={icon} onPress={() => session.enterTeamContext(route)}>
            {label}
          </Button>
        ))}
      </div>
    </>
  )
}
