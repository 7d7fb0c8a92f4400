/*
 * Shows the current team with its roster state, and opens the sheet to pick another. When the bar
 * mounts, it reads the teams if needed and then lets `settleTeam` restore or pick the current one.
 * Bar and sheet share the training store: the bar follows its signals, so a switch made in the
 * sheet shows here without a callback. Inside a host the rules differ: data already read is
 * reused, and a team is expected to be chosen.
 */
import { useLayoutEffect, useState } from 'preact/hooks'
import { useCurrentSchool } from '../../page-kit/role.ts'
import { useSchoolScope } from '../../page-kit/scope.ts'
import type { LoadStatus } from '../../store/state.ts'
import type { TrainingStore } from '../../store/store.ts'
import { useTraining } from '../../use-training.ts'
import { Icon } from '../icon.tsx'
import { TeamSheet } from './sheet.tsx'
import { SportBadge } from './sport-badge.tsx'
import './team.css'

/** Which team the pages work on, and the way to another. Inside a host only the header's bar is drawn. */
export function TeamContextBar({ integratedHeader = false }: { integratedHeader?: boolean }) {
  const integrated = useTraining().navigation.isIntegratedTraining()
  return integrated && !integratedHeader ? null : <Bar integrated={integrated} />
}

/** Holds the bar's place in the header until the vault is open. */
export const TeamBarPlaceholder = () => (
  <div class="training-team" role="status" aria-label="队伍读取中">
    <SportBadge sport={undefined} />
    <span class="m-grow">
      <b>当前队伍</b>
      <small>正在核对训练空间</small>
    </span>
    <span class="m-muted">切换</span>
  </div>
)

function Bar({ integrated }: { integrated: boolean }) {
  const { store } = useTraining()
  const scope = useSchoolScope()
  const school = useCurrentSchool()
  const [choosing, setChoosing] = useState(false)

  // The scope is asked again after the read, because it may have lapsed meanwhile, and a late
  // answer must not settle a team then. `peek` reads the signals without subscribing the component
  // to them.
  useLayoutEffect(() => {
    if (!scope.current()) return
    const read = isFresh(store.teamsStatus.peek(), integrated) ? Promise.resolve() : store.fetchTeams()
    void read.then(() => scope.current() && settleTeam(store, integrated))
  }, [store, scope, integrated])

  // Opens the sheet at once with the teams already known; the new read fills in behind it.
  function choose(): void {
    void store.fetchTeams()
    setChoosing(true)
  }

  const team = store.currentTeam.value
  // An id without a team behind it still counts as a choice, and is shown as one that is to be
  // checked.
  const unnamed = store.currentTeamId.value ? '原队伍待核' : '选择队伍'
  const title = team?.name ?? (integrated ? unnamed : '全部学员')
  const where = [school?.name || '当前学校', ...(integrated ? ['训练空间'] : [])]
  return (
    <>
      <button type="button" class="training-team" aria-label={`切换队伍，当前${title}`} onClick={choose}>
        <SportBadge sport={team?.sport} />
        <span class="m-grow">
          <b>{title}</b>
          <small>
            <span>{where.join(' · ')}</span>
            <span>{` · ${rosterWords(store)}`}</span>
          </small>
        </span>
        <span class="training-team-switch">
          {integrated && '切换'}
          <Icon name="expand_more" />
        </span>
      </button>
      {choosing && <TeamSheet integrated={integrated} onClose={() => setChoosing(false)} />}
    </>
  )
}

/** The header's bar comes with each link, and what a page has read since that is fresh. */
const isFresh = (status: LoadStatus, integrated: boolean) => integrated && status === 'ready'

/**
 * A team already chosen is set again unless its roster is loading or, inside a host, ready. With
 * none chosen, a host's sole team is taken by itself; of two or more the user has to pick. Outside
 * a host no team is a valid state that stands for all athletes, so nothing is picked.
 */
function settleTeam(store: TrainingStore, integrated: boolean): unknown {
  const chosen = store.currentTeamId.peek()
  const status = store.teamStatus.peek()
  if (chosen) return status === 'loading' || isFresh(status, integrated) || store.setCurrentTeam(chosen)
  const [only, other] = store.teamsStatus.peek() === 'ready' ? store.teams.peek() : []
  return integrated && only && !other && store.setCurrentTeam(only.id)
}

/**
 * The missing team is tested first, since status and member count mean something only for a chosen
 * one.
 */
function rosterWords({ currentTeamId, teamStatus, teamMemberIds }: TrainingStore): string {
  if (!currentTeamId.value) return '点击选择队伍'
  if (teamStatus.value === 'loading') return '名单读取中'
  return teamStatus.value === 'error' ? '名单未取得' : `${teamMemberIds.value.length} 名队员`
}
