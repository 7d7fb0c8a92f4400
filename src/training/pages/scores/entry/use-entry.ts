import { type Signal, signal, useComputed, useSignal } from '@preact/signals'
import { useLayoutEffect, useMemo } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { todayStrUtc8 } from '../../../catalogue/utc8-dates.ts'
import { useSchoolScope, useUntilReplaced } from '../../../page-kit/scope.ts'
import { useTrainingDraft } from '../../../page-kit/use/draft.ts'
import type { RoutePath } from '../../../routes/routes.ts'
import { useLaterShow } from '../../../runtime/page/life.ts'
import { useTraining } from '../../../use-training.ts'
import { choiceOfSport, type ItemChoice, itemOf } from './choice.ts'
import { draftDefinition } from './draft/format.ts'
import { createEntry, type Entry } from './session.ts'

/** Ways to another place. Each writes the draft first, and does not go when that is refused. */
export interface Moves {
  chooseDate(date: string): void
  chooseItem(choice: ItemChoice): void
  chooseTeamOnly(teamOnly: boolean): void
}

/** The entry of the place that the coach has chosen, kept in step with the vault. */
export function useEntry(route: RoutePath): { entry: Entry; moves: Moves } {
  const training = useTraining()
  const { env, store, vault, router, overlays } = training
  const scope = useSchoolScope()
  const teamId = store.currentTeamId.value
  const team = store.currentTeam.value

  const date = useMemo(() => signal(todayStrUtc8(env.clock.now())), [scope.identity])
  const choice = useMemo(() => signal(choiceOfSport(team?.sport)), [team?.id])
  const teamOnly = useSignal(true)
  const item = itemOf(choice.value)
  const chosen = { teamId, teamOnly: teamOnly.value, date: date.value, group: choice.value.group }

  const entry = useUntilReplaced(
    (inUse) =>
      createEntry(training, {
        ...chosen,
        item,
        userId: scope.userId ?? '',
        schoolId: scope.schoolId ?? '',
        current: () => inUse() && scope.current(),
        shown: () => router.top.peek().path === route,
      }),
    [scope, JSON.stringify(chosen), draftDefinition(item)],
  )

  useLayoutEffect(() => {
    if (!scope.current()) return
    void store.fetchScoreThresholds()
    void store.fetchEventUniverse()
    void store.fetchAthletes()
  }, [store, scope])

  // The vault's state changes with every key; the page must be drawn again only when it opens or closes.
  const vaultReady = useComputed(() => vault.state.value.ready).value
  useLayoutEffect(() => void entry.review.load(), [entry, vaultReady, store.teamStatus.value])
  useLaterShow(entry.review.load)
  useTrainingDraft(() => {
    if (entry.place.shown()) entry.draft.saveDraft()
  })

  const mover =
    <Value>(part: Signal<Value>) =>
    (value: Value) => {
      try {
        entry.draft.saveDraft()
        part.value = value
      } catch (error) {
        overlays.toast(failureText(error, '草稿尚未保存，原输入保留，请重试'))
      }
    }

  return {
    entry,
    moves: { chooseDate: mover(date), chooseItem: mover(choice), chooseTeamOnly: mover(teamOnly) },
  }
}
