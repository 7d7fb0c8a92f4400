/*
 * Stands in for an athlete's page when the roster has no such athlete. It asks the cloud for a
 * reason once the roster has finished loading, and offers to read the roster again or to go back.
 */
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { BlockedState } from '../../../../kit/ui/status/empty-state.tsx'
import { describeMissingAthletes } from '../../../api/endpoints/removed-athletes.ts'
import type { Scope } from '../../../page-kit/scope.ts'
import { useLoad } from '../../../page-kit/use/load.ts'
import { useTraining } from '../../../use-training.ts'

/** Why the athlete is not in the roster, as far as the cloud can tell. */
export function MissingAthlete({ scope, athleteId }: { scope: Scope; athleteId: string }) {
  const { store, navigation, classifyMissingAthletes } = useTraining()
  const loading = store.loading.value
  // Loading is a dependency, so the question is asked again after each reading of the roster.
  // While it is still being read, absence means nothing yet and no request is made.
  const reasons = useLoad(scope, [athleteId, loading], async () => {
    if (loading || !athleteId) return []
    return describeMissingAthletes(await classifyMissingAthletes([athleteId]), () => '这位学员')
  })

  function why(): string {
    // The order matters: without a current scope neither the roster nor the reasons say anything,
    // and during loading a reason may be out of date.
    if (!scope.current()) return '请先登录并选择学校'
    if (loading) return '正在读取队员…'
    // An empty list joins to an empty text, so || is needed here; ?? would leave the title blank.
    // The same sentence covers a request that is pending or has failed.
    return reasons.value?.join('\n') || '名单里暂时找不到这位学员（可能已删除，也可能名单没刷新）'
  }

  return (
    <div class="m-main">
      <BlockedState icon="person_off" title={why()} calm={loading}>
        <Button onPress={() => store.fetchAthletes(true)}>重新读取</Button>
        <Button look="ghost" onPress={navigation.navigateBack}>
          返回
        </Button>
      </BlockedState>
    </div>
  )
}
