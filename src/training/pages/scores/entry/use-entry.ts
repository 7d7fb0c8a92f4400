import { signal, useSignal } from '@preact/signals'
import { useLayoutEffect, useMemo } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { useSchoolScope, useUntilReplaced } from '../../../page-kit/scope.ts'
import { useTrainingDraft } from '../../../page-kit/use/draft.ts'
import type { RoutePath } from '../../../routes/routes.ts'
import { useLaterShow } from '../../../runtime/page/life.ts'
import { useTraining, useTrainingStorage } from '../../../use-training.ts'
import { createRecordDay } from '../record-day.ts'
import { useReceipts } from '../use-receipts.ts'
import { choiceOfSport, type ItemChoice, itemOf } from './choice.ts'
import { draftDefinition } from './draft/format.ts'
import { createEntry, type Entry } from './session.ts'
import { sessionsWithLaps } from './tools/laps.ts'

/** Ways to another place. Each writes the draft first, and does not go when that is refused. */
export interface Moves {
  chooseDate(date: string): void
  chooseItem(choice: ItemChoice): void
  chooseTeamOnly(teamOnly: boolean): void
  /** For whatever is done first on a page that stood open over night. */
  followDay(): void
}

/** The entry of the place that the coach has chosen, kept in step with the vault. */
export function useEntry(route: RoutePath): { entry: Entry; isToday: boolean; moves: Moves } {
  const training = useTraining()
  const { env, store, router, overlays } = training
  const scope = useSchoolScope()
  const teamId = store.currentTeamId.value
  const team = store.currentTeam.value

  const day = useMemo(() => createRecordDay(env.clock), [scope.identity])
  const choice = useMemo(() => signal(choiceOfSport(team?.sport)), [team?.id])
  const teamOnly = useSignal(true)
  const item = itemOf(choice.value)
  const chosen = { teamId, teamOnly: teamOnly.value, date: day.date.value, group: choice.value.group }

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

  const vaultReady = useTrainingStorage()
  useLayoutEffect(() => void entry.review.load(), [entry, vaultReady, store.teamStatus.value])
  const holdsResults = () => entry.draft.hasContent() || sessionsWithLaps(entry).length > 0
  const followDay = () => day.follow(holdsResults)
  useLaterShow(() => {
    const loading = entry.review.load()
    followDay()
    return loading
  })
  useReceipts(() => {
    const { saving, draft, review } = entry
    if (draft.loaded.peek() && !saving.busy.peek()) void review.load()
  })
  useTrainingDraft(() => {
    const { place, draft } = entry
    if (draft.hasUnsaved()) draft.saveTyped()
    // A covered page was saved when it was left, unless the vault was full: then this says whether it still is.
    if (place.shown() || draft.hasUnsaved()) draft.saveDraft()
  })

  const mover =
    <Value>(move: (value: Value) => void) =>
    (value: Value) => {
      try {
        entry.draft.saveDraft()
        move(value)
      } catch (error) {
        overlays.toast(failureText(error, '草稿尚未保存，原输入保留，请重试'))
      }
    }

  return {
    entry,
    isToday: day.date.value === day.today.value,
    moves: {
      chooseDate: mover(day.pick),
      chooseItem: mover((chosen) => {
        choice.value = chosen
      }),
      chooseTeamOnly: mover((only) => {
        teamOnly.value = only
      }),
      followDay,
    },
  }
}
