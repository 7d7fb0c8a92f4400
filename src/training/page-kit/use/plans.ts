import { useEffect } from 'preact/hooks'
import { listOf } from '../../../kit/plain-data.ts'
import type { TrainingPlan } from '../../api/endpoints/plans.ts'
import { plansForTeam } from '../../catalogue/team-plans.ts'
import type { Training } from '../../create-training.ts'
import { useTraining } from '../../use-training.ts'
import type { SchoolScope } from '../scope.ts'
import { useLoad } from './load.ts'

/** At most one of `loading`, `teamsFailed` and `error` is set; none while nobody is signed in. */
export interface TeamPlans {
  plans: readonly TrainingPlan[]
  loading: boolean
  /** Without the list of teams nobody can say which plans are this team's. */
  teamsFailed: boolean
  error: Error | undefined
  /** The read has succeeded: no plans means that there are none. */
  complete: boolean
  retry(): unknown
}

/** The school's plans; with `from`, only their sessions from that day on. */
export async function readPlans(
  { plansApi }: Pick<Training, 'plansApi'>,
  from: string | undefined,
): Promise<readonly TrainingPlan[]> {
  const { success, data } = await plansApi.list(from)
  if (!success) throw new Error('训练计划暂未取得，请重试')
  return listOf(data)
}

/** Those of the current team. A plain browser without a team works for the whole school. */
export function useOwnPlans(plans: readonly TrainingPlan[] = []): readonly TrainingPlan[] {
  const { store } = useTraining()
  return useWorksByTeam() ? plansForTeam(plans, store.currentTeamId.value, store.teams.value) : plans
}

/** The current team's plans, read as soon as the teams are known. */
export function useTeamPlans(scope: SchoolScope, from: string | undefined): TeamPlans {
  const services = useTraining()
  const { store } = services
  const teams = useWorksByTeam() ? store.teamsStatus.value : 'ready'
  // They are the school's, so that another team needs no other read.
  const { value, error, loading, reload } = useLoad(scope, [teams, from], async () =>
    teams === 'ready' ? readPlans(services, from) : undefined,
  )
  useEffect(() => {
    if (teams === 'idle') void store.fetchTeams()
  }, [store, scope, teams])

  const signedIn = Boolean(scope.token && scope.schoolId)
  return {
    plans: useOwnPlans(value),
    // What was read stays in sight during a new read, so that nothing moves under a finger.
    loading: signedIn && !value && (teams === 'ready' ? loading : teams !== 'error'),
    teamsFailed: teams === 'error',
    error,
    complete: value !== undefined && !error,
    retry: () => (teams === 'ready' ? reload() : store.fetchTeams()),
  }
}

function useWorksByTeam(): boolean {
  const { store, navigation } = useTraining()
  return store.currentTeamId.value !== null || navigation.isIntegratedTraining()
}
