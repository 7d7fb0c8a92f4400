import { type Signal, signal, useSignal } from '@preact/signals'
import { useLayoutEffect, useMemo } from 'preact/hooks'
import { failureText } from '../../../../kit/text/failure-text.ts'
import { useSchoolScope, useUntilReplaced } from '../../../page-kit/scope.ts'
import { useTrainingDraft } from '../../../page-kit/use/draft.ts'
import type { RoutePath } from '../../../routes/routes.ts'
import { useLaterShow, usePageHide } from '../../../runtime/page/life.ts'
import { useTraining, useTrainingStorage } from '../../../use-training.ts'
import { createRecordDay } from '../record-day.ts'
import { useReceipts } from '../use-receipts.ts'
import { choiceOfSport, type ItemChoice, itemOf } from './choice.ts'
import { draftDefinition } from './draft/format.ts'
import type { EarlierScores } from './earlier-scores.ts'
import { createEntry, type Entry } from './session.ts'
import { endPausedTiming } from './tools/classroom-stopwatch.tsx'
import { type Counts, hasCounted } from './tools/counter.tsx'
import { createLaps, type Laps } from './tools/laps.ts'
import { useEarlierScores } from './use-earlier-scores.ts'

/** Ways to another place. Each writes the draft first, and does not go when that is refused. */
export interface Moves {
  chooseDate(date: string): void
  chooseItem(choice: ItemChoice): void
  chooseTeamOnly(teamOnly: boolean): void
  /** To what was left there; from there the page returns to today by itself. False when it does not go. */
  check(earlier: EarlierScores): boolean
  /** For whatever is done first on a page that stood open over night. */
  followDay(): void
}

export interface EntryView {
  entry: Entry
  isToday: boolean
  /** What was left unsaved on another day or under another item, while the page is today's. */
  earlier: EarlierScores | undefined
  laps: Laps
  /** The quick counter's, while it is open. */
  counts: Signal<Counts | undefined>
  moves: Moves
}

/** The entry of the place that the coach has chosen, kept in step with the vault. */
export function useEntry(route: RoutePath, hasStopwatch: boolean): EntryView {
  const training = useTraining()
  const { env, store, router, overlays } = training
  const scope = useSchoolScope()
  const teamId = store.currentTeamId.value
  const team = store.currentTeam.value

  const day = useMemo(() => createRecordDay(env.clock, 'for the day'), [scope.identity, teamId])
  const choice = useMemo(() => signal(choiceOfSport(team?.sport)), [team?.id])
  const teamOnly = useSignal(true)
  const item = itemOf(choice.value)
  const isToday = day.date.value === day.today.value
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

  const earlier = useEarlierScores(entry, day.today.value, hasStopwatch)
  const vaultReady = useTrainingStorage()
  useLayoutEffect(() => void entry.review.load(), [entry, vaultReady, store.teamStatus.value])
  const laps = useMemo(
    () => createLaps(entry, (session) => endPausedTiming(session, entry.place.userId)),
    [entry],
  )
  const counts = useMemo(() => signal<Counts>(), [entry])
  usePageHide((cause) => {
    if (cause === 'page') laps.hide()
  })
  const isWorking = () => entry.saving.busy.value || laps.context.value !== undefined
  /**
   * Scores in the rows or on their way there keep their day. All else can wait for ever: it keeps only who has come to
   * check it, and has saved nothing there.
   */
  const holdsResults = (isVisit: boolean) => {
    const { draft, roster, saving } = entry
    const form = draft.form()
    if (isWorking() || hasCounted(entry, counts.peek())) return true
    if (roster.reaches({ ...form, pasteText: '' })) return true
    const isOldDraft = !draft.loaded.peek() || draft.retained.peek().length > 0
    return isVisit && saving.confirmed.peek().length === 0 && (isOldDraft || roster.reaches(form))
  }
  const followDay = () => day.follow(holdsResults)
  // At once, and not under the finger that types the next score or chooses the next item.
  useLayoutEffect(followDay, [entry, isWorking()])
  useLaterShow(() => {
    const loading = entry.takeUp()
    followDay()
    return loading
  })
  useReceipts(() => {
    const { saving, draft } = entry
    if (draft.loaded.peek() && !saving.busy.peek()) void entry.takeUp()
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
        return true
      } catch (error) {
        overlays.toast(failureText(error, '草稿尚未保存，原输入保留，请重试'))
        return false
      }
    }

  return {
    entry,
    isToday,
    earlier: isToday ? earlier : undefined,
    laps,
    counts,
    moves: {
      chooseDate: mover(day.pick),
      chooseItem: mover((chosen) => {
        choice.value = chosen
      }),
      chooseTeamOnly: mover((only) => {
        teamOnly.value = only
      }),
      check: mover((left) => {
        choice.value = left.choice
        teamOnly.value = left.teamOnly
        day.visit(left.date)
      }),
      followDay,
    },
  }
}
