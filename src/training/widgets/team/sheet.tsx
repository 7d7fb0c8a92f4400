/*
 * Lists the teams to choose from, and leads to the page where they are managed. A choice first
 * saves pending input, then sets the team in the store, and closes the sheet only once the store
 * shows that the switch has arrived. Until then the sheet stays open, where `TeamTrouble` and
 * `ListState` show what failed and offer another try. Outside a host there is one more entry, for
 * all athletes, which stands for a null team.
 */
import { entryOf } from '../../../kit/plain-data.ts'
import { Button, TextButton } from '../../../kit/ui/controls/button.tsx'
import { Sheet } from '../../../kit/ui/layers/sheet.tsx'
import { Notice, Wait } from '../../../kit/ui/status/notice.tsx'
import { SPORT_LABELS } from '../../catalogue/sports.ts'
import { isManager, useSchoolRole } from '../../page-kit/role.ts'
import { useSchoolScope } from '../../page-kit/scope.ts'
import { useTraining } from '../../use-training.ts'
import { Icon } from '../icon.tsx'
import { SportBadge } from './sport-badge.tsx'
import './team.css'

export function TeamSheet({ integrated, onClose }: { integrated: boolean; onClose: () => void }) {
  const { store, navigation, overlays } = useTraining()
  const scope = useSchoolScope()
  // Managers get the way to create a team even while the list is empty; others see the button only
  // when there are teams to look at.
  const manager = isManager(useSchoolRole())
  const teams = store.teams.value
  const chosen = store.currentTeamId.value

  // Null chooses all athletes. The scope is checked after each wait, so that a lapsed one neither
  // sets a team nor closes the sheet.
  async function choose(teamId: string | null): Promise<void> {
    try {
      // Must come before the switch: if saving fails, the old team stays current and the input
      // still belongs to it.
      await navigation.saveTrainingChanges()
    } catch {
      return overlays.toast('原输入尚未保存，请重试后切队')
    }
    if (!scope.current()) return
    await store.setCurrentTeam(teamId)
    // Read back from the store, since another choice may have overtaken this one: if B is current
    // by the time A's call ends, A neither closes the sheet nor reports success. A team must also
    // have its roster ready; null has none to wait for.
    const arrived = store.currentTeamId.peek() === teamId && (!teamId || store.teamStatus.peek() === 'ready')
    if (!scope.current() || !arrived) return
    onClose()
    overlays.toast(teamId ? '已切换队伍' : '已切换到全部学员')
  }

  // The same page serves managers and others, but its path inside a host differs from the one
  // outside.
  function manage(): void {
    onClose()
    void navigation.navigateTraining(integrated ? '/packages/teamManager/index' : '/pages/teams/index')
  }

  return (
    <Sheet title="选择队伍" cancel="关闭" onClose={onClose}>
      <div class="m-block">
        <div class="m-lanes">
          {!integrated && (
            <Entry
              name="全部学员"
              note="不按队伍筛选（兼容未建队）"
              chosen={!chosen}
              onPress={() => choose(null)}
            />
          )}
          {teams.map(({ id, name, sport, memberCount = 0 }) => (
            <Entry
              key={id}
              name={name}
              note={`${entryOf(SPORT_LABELS, sport) ?? sport} · ${memberCount} 人`}
              sport={sport}
              chosen={id === chosen}
              onPress={() => choose(id)}
            />
          ))}
        </div>
        <TeamTrouble />
        {store.teamsStatus.value === 'ready' && teams.length === 0 && (
          <NoTeams onCreate={manager ? manage : undefined} />
        )}
        {(teams.length > 0 || manager) && (
          <Button look="ghost" icon={manager ? 'add' : 'grid_view'} onPress={manage}>
            {manager ? '新建 / 管理队伍' : '查看队伍'}
          </Button>
        )}
        <ListState />
      </div>
    </Sheet>
  )
}

interface EntryProps {
  name: string
  note: string
  sport?: string
  chosen: boolean
  onPress: () => void
}

/**
 * Without a sport, as for the entry of all athletes, the badge gets undefined.
 */
const Entry = ({ name, note, sport, chosen, onPress }: EntryProps) => (
  <button type="button" aria-pressed={chosen} onClick={onPress}>
    <SportBadge sport={sport} />
    <span class="m-grow">
      <b>{name}</b>
      <small>{note}</small>
    </span>
    {chosen && <Icon name="check" />}
  </button>
)

/** Always as high as its words: the list is read anew as the sheet opens, and must not move under the finger. */
function ListState() {
  const { store } = useTraining()
  const status = store.teamsStatus.value
  return (
    <div class="training-team-state">
      {status === 'loading' && <Wait>正在读取队伍…</Wait>}
      {status === 'error' && (
        <TextButton onPress={() => store.fetchTeams()}>队伍读取失败，点此重试</TextButton>
      )}
    </div>
  )
}

/**
 * Shows the error of the current team's roster, apart from that of the team list, which
 * `ListState` reports.
 */
function TeamTrouble() {
  const { store } = useTraining()
  const teamId = store.currentTeamId.value
  if (!store.teamError.value) return null
  // Setting the same team again is the retry. It is withheld while a read is running, and when
  // there is no team to read.
  const again = teamId && store.teamStatus.value !== 'loading' && (
    <TextButton onPress={() => store.setCurrentTeam(teamId)}>{'　重新读取名单'}</TextButton>
  )
  return (
    <Notice tone="bad" action={again}>
      {store.teamError.value}
    </Notice>
  )
}

/**
 * Whoever may not create teams passes no `onCreate`, and is told to ask the school's administrator
 * instead of getting a button.
 */
function NoTeams({ onCreate }: { onCreate: (() => void) | undefined }) {
  if (!onCreate) return <Notice>还没有可用队伍，请联系学校管理员创建或授权</Notice>
  return (
    <>
      <Notice>还没有队伍，可先建空队再加人</Notice>
      <Button onPress={onCreate}>去建队</Button>
    </>
  )
}
