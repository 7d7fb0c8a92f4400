import { useEffect } from 'preact/hooks'
import { Button } from '../../../kit/ui/controls/button.tsx'
import { Notice } from '../../../kit/ui/status/notice.tsx'
import { useSchoolScope } from '../../page-kit/scope.ts'
import { useTraining, useTrainingStorage } from '../../use-training.ts'

/** Inside a host every record belongs to a team; elsewhere no team means all athletes. */
export const trainingTeamBlocked = (
  teamId: string | null,
  teamStatus: string,
  integrated: boolean,
): boolean => (teamId ? teamStatus !== 'ready' : integrated)

/** While this is true, a page that records for a team shows `TrainingTeamState` instead. */
export function useTeamBlocked(): boolean {
  const { store, navigation } = useTraining()
  return trainingTeamBlocked(
    store.currentTeamId.value,
    store.teamStatus.value,
    navigation.isIntegratedTraining(),
  )
}

/** Why nothing can be recorded for the team yet, and what to do about it. */
export function TrainingTeamState() {
  const { store, navigation } = useTraining()
  const scope = useSchoolScope()
  const teamId = store.currentTeamId.value
  const status = store.teamStatus.value
  const error = store.teamError.value
  // The vault remembers the team.
  const vaultOpen = useTrainingStorage()
  const teamsRead = !['idle', 'loading'].includes(store.teamsStatus.value)
  const reading = teamId ? status === 'loading' : !(scope.current() && vaultOpen && teamsRead)

  useEffect(() => {
    if (teamId && status === 'idle') void store.setCurrentTeam(teamId)
  }, [store, scope, teamId, status])

  if (reading) return <Notice>正在读取本队名单…</Notice>
  const [text, label, act] = teamId
    ? [error || '本队名单尚未取得，暂不能登记', '重新读取名单', () => store.setCurrentTeam(teamId)]
    : [
        `${error && `${error}。`}请先选择队伍。还没有队伍时可先建立空队，人员稍后添加。`,
        '选择 / 新建队伍',
        () => navigation.navigateTraining('/pages/teams/index'),
      ]
  const action = (
    <Button look="small" onPress={act}>
      {label}
    </Button>
  )
  return (
    <Notice tone="warn" action={action}>
      {text}
    </Notice>
  )
}
