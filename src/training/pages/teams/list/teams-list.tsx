/*
 * Draws the teams of the school with head counts per sport, the form for a new team and a link to
 * the roster. Teams, counts and athletes are read from the store's signals, while actions go
 * through the list session, whose load is registered on this component. Managers also get the
 * controls for founding and deleting. An empty list is handed to a separate view that tells
 * loading, failure and a true absence of teams apart.
 */
import { entryOf } from '../../../../kit/plain-data.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Icon } from '../../../../kit/ui/icon.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import { BlockedState } from '../../../../kit/ui/status/empty-state.tsx'
import { Wait } from '../../../../kit/ui/status/notice.tsx'
import type { TrainingTeam } from '../../../api/endpoints/teams.ts'
import { SPORTS } from '../../../catalogue/sports.ts'
import { isManager, useSchoolRole } from '../../../page-kit/role.ts'
import { useReads } from '../../../page-kit/use/load.ts'
import { useTraining, useTrainingStore } from '../../../use-training.ts'
import { Heading, IconButton } from '../../../widgets/form/heading.tsx'
import { sportIcon, sportLabel } from '../sport.ts'
import { NewTeamForm } from './new-team-form.tsx'
import type { TeamsSession } from './session.ts'
import '../teams.css'

interface ListProps {
  session: TeamsSession
  manager: boolean
}

export function TeamsList({ session }: { session: TeamsSession }) {
  const { store, navigation } = useTraining()
  // Gates the add button, the form, the delete buttons and the founding buttons, so other roles
  // can only look and enter.
  const manager = isManager(useSchoolRole())
  // Changes the look only: the caption, and whether the add action is an icon or a labelled
  // button.
  const integrated = navigation.isIntegratedTraining()
  const teams = store.teams.value
  const openForm = () => session.showForm(true)
  useReads(session.load)

  return (
    <div class="m-main">
      <Heading caption={integrated ? '本校队伍管理' : 'TEAMS'} title="队伍">
        {manager && !integrated && <IconButton icon="add" label="新建队伍" onPress={openForm} />}
        {manager && integrated && (
          <Button look="small" icon="add" onPress={openForm}>
            新建队伍
          </Button>
        )}
      </Heading>
      <SportCounts />
      {manager && session.formOpen.value && <NewTeamForm session={session} />}
      {teams.length === 0 ? (
        <NoTeams session={session} manager={manager} />
      ) : (
        <ul class="m-lanes">
          {teams.map((team) => (
            <TeamCard key={team.id} team={team} session={session} manager={manager} />
          ))}
        </ul>
      )}
      <div class="m-lanes">
        <ListRow
          icon="groups"
          title={<b>全部学员</b>}
          note="名册管理 · 添加学员 · 人像底片 · 导入导出"
          onPress={() => navigation.navigateTraining('/pages/roster/index')}
        />
      </div>
    </div>
  )
}

function SportCounts() {
  // The rows follow SPORTS rather than the counts, so the order is fixed and a sport without
  // athletes shows 0 instead of vanishing.
  const counts = useTrainingStore().sportAthleteCounts.value
  return (
    <ul class="m-rail teams-counts" aria-label="各项目人数">
      {SPORTS.map((sport) => (
        <li key={sport}>
          <Icon name={sportIcon(sport)} />
          {sportLabel(sport)}
          <b class="m-num">{entryOf(counts, sport) ?? 0}</b>人
        </li>
      ))}
    </ul>
  )
}

/**
 * Delete is a sibling of the large button, not a child: HTML does not allow a button inside a
 * button, and a press on a nested one would bubble up and enter the team as well.
 */
function TeamCard({ team, session, manager }: ListProps & { team: TrainingTeam }) {
  // Compared by id, so the mark holds when the store replaces its team objects.
  const chosen = useTrainingStore().currentTeamId.value === team.id
  return (
    <li class="teams-card" aria-current={chosen}>
      <button type="button" onClick={() => session.enter(team)}>
        <Icon name={sportIcon(team.sport)} />
        <span class="m-grow">
          <b>{team.name}</b>
          <span class="team-badges">
            <Badge tone="neutral">{sportLabel(team.sport)}</Badge>
            <small>{`${team.memberCount ?? 0} 名队员`}</small>
            {chosen && <Badge>当前</Badge>}
          </span>
          {team.description && <small>{team.description}</small>}
        </span>
        <Icon name="chevron_right" />
      </button>
      {manager && (
        <IconButton icon="delete" label={`删除${team.name}`} onPress={() => session.remove(team)} />
      )}
    </li>
  )
}

/**
 * Reached only with an empty list, which alone does not prove that there are no teams. The status
 * is therefore asked first, and founding is offered only when it is neither loading nor an error.
 */
function NoTeams({ session, manager }: ListProps) {
  const store = useTrainingStore()
  // Decides whether the track team can be founded in one press: with 32 athletes the button
  // announces 32, with 0 it is left out because nobody would join.
  const athletes = store.athletes.value.length
  if (store.teamsStatus.value === 'loading') return <Wait>正在读取队伍…</Wait>
  if (store.teamsStatus.value === 'error') {
    return (
      <BlockedState icon="wifi_off" title="队伍读取失败，暂时不能确定有没有队伍">
        <Button onPress={store.fetchTeams}>点此重试</Button>
      </BlockedState>
    )
  }
  // Both founding buttons are for managers. The second needs no athletes, as it merely opens the
  // form, which appears above this view in the list.
  return (
    <BlockedState calm icon="groups" title="还没有队伍">
      <p>
        建队后：打卡/录成绩按队过滤，
        <br />
        篮球/足球队还有专项测试与工具。
      </p>
      {manager && athletes > 0 && (
        <Button busy={session.creatingTrackTeam.value} onPress={session.createTrackTeam}>
          {session.creatingTrackTeam.value ? '创建中…' : `一键建田径队（${athletes}名学员全入队）`}
        </Button>
      )}
      {manager && (
        <Button look="ghost" onPress={() => session.showForm(true)}>
          自选项目建队
        </Button>
      )}
    </BlockedState>
  )
}
