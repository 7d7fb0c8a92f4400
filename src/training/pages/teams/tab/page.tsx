/*
 * Switches the teams tab between the list and the chosen team. The store's current team id drives
 * it: when a list action sets that id, this component redraws and the detail takes the list's
 * place.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useSession } from '../../../page-kit/use/session.ts'
import { useTraining } from '../../../use-training.ts'
import { TeamDetail } from '../detail/team-detail.tsx'
import { createTeamsSession } from '../list/session.ts'
import { TeamsList } from '../list/teams-list.tsx'

export function TeamsTab() {
  useRequireAuth()
  const { store, navigation } = useTraining()
  // It outlives the list, which goes as soon as a team is chosen, in the middle of founding or entering one.
  const session = useSession(useSchoolScope(), [], createTeamsSession)
  const teamId = store.currentTeamId.value

  // Both conditions are needed for the embedded detail. Outside integrated training the list stays
  // even with a team chosen, and entering one navigates to the detail page instead.
  if (!teamId || !navigation.isIntegratedTraining()) return <TeamsList session={session} />
  return (
    <div class="m-main">
      <div class="training-actions">
        <Button look="small ghost" onPress={() => navigation.navigateTraining('/packages/teamManager/index')}>
          管理队伍
        </Button>
        <Button look="small ghost" onPress={() => navigation.navigateTraining('/pages/roster/index')}>
          全部队员
        </Button>
      </div>
      <TeamDetail embeddedTeamId={teamId} />
    </div>
  )
}
