/*
 * Builds the teams page: a list for choosing the current team, the roster of that team and, when
 * open, the dialog for a new one. Choosing goes through the store, and the desk's team then drives
 * the highlight and the roster. Both ways of opening the dialog write to the same form in the
 * desk's choices.
 */
import { Icon } from '../../../kit/ui/icon.tsx'
import { sportPositions } from '../../catalogue/sport-positions.ts'
import { SPORT_LABELS } from '../../catalogue/sports.ts'
import { useTrainingStore } from '../../use-training.ts'
import { useDesk } from '../use-desk.ts'
import { DeskButton } from '../widgets/button.tsx'
import { Card } from '../widgets/cards.tsx'
import { EmptyState, Failure, Standby } from '../widgets/states.tsx'
import { NewTeamDialog } from './new-team-dialog.tsx'
import { RosterCard } from './roster-card.tsx'

export function TeamsActions() {
  const { choices, team } = useDesk()
  const open = () => {
    // Starts from the current team's sport, while a name typed earlier is kept by the spread.
    choices.newTeam.value = { ...choices.newTeam.peek(), open: true, sport: team.sport }
  }
  return <DeskButton kind="primary" icon="add" label="新建队伍" onClick={open} />
}

/**
 * The key on RosterCard remounts it when the team changes, so an open add dialog and its ticks do
 * not carry over to another team.
 */
export function TeamsView() {
  const { team, choices } = useDesk()
  const teamCount = useTrainingStore().teams.value.length
  return (
    <div class="desk-columns filling list-first">
      <Card title="运动队" note={`${teamCount} 支队伍 · 当前 ${team.name || '未选择'}`}>
        <TeamList />
      </Card>
      <RosterCard key={team.id} />
      {choices.newTeam.value.open && <NewTeamDialog />}
    </div>
  )
}

function TeamList() {
  const store = useTrainingStore()
  const { team, choices } = useDesk()
  const openDialog = () => {
    // With no team to take a sport from, the one already in the form stays.
    choices.newTeam.value = { ...choices.newTeam.peek(), open: true }
  }
  if (store.teamsStatus.value === 'error')
    return <Failure text="队伍列表读取失败" onRetry={store.fetchTeams} />
  // Any state other than ready waits here, including one where loading has not begun, so the empty
  // message below appears only for a list that was really read.
  if (store.teamsStatus.value !== 'ready') return <Standby>正在读取队伍…</Standby>
  if (store.teams.value.length === 0) {
    return (
      <EmptyState
        title="还没有运动队"
        text="先建一支队伍，再从学员名单里加入队员；手机端会立即使用同一份名单。"
        action={{ label: '新建队伍', onClick: openDialog }}
      />
    )
  }
  // A sport without an entry still gets a row, with the generic icon and its raw key as the label.
  // A missing member count shows as 0.
  return (
    <div class="desk-lanes">
      {store.teams.value.map(({ id, name, sport, memberCount = 0 }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === team.id}
          onClick={() => void store.setCurrentTeam(id)}
        >
          <Icon name={sportPositions[sport]?.icon ?? 'sports'} />
          <span class="m-grow">
            <b>{name}</b>
            <small>
              {SPORT_LABELS[sport] ?? sport} · {memberCount} 人
            </small>
          </span>
          {id === team.id && <Icon name="check" />}
        </button>
      ))}
    </div>
  )
}
