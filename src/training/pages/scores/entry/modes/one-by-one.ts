/*
 * Decides whose turn it is in continuous entry and saves one athlete at a time. The turn is
 * derived from the chosen id, the visible roster, the saved ids and the draft, so it follows
 * filters and saves by itself.
 */
import { computed, signal } from '@preact/signals'
import { hasInput } from '../../typed-scores.ts'
import { nextUnsavedAthlete } from '../roster.ts'
import type { Entry } from '../session.ts'

export type OneByOne = ReturnType<typeof createOneByOne>

/** Continuous entry: one athlete's score is typed and saved, then it is the next one's turn. */
export function createOneByOne({ services, draft, roster, saving }: Entry) {
  const chosenId = signal('')
  const withId = (wanted: string | null) => roster.visible.value.find(({ id }) => id === wanted)
  const unsavedAfter = (from: string) =>
    withId(
      nextUnsavedAthlete(
        roster.visible.value.map(({ id }) => id),
        saving.savedIds.value,
        from,
      ),
    )

  // A chosen athlete who is filtered out gives way to the next unsaved one, then to the first with
  // an input, then to the first visible. It is undefined only for an empty roster.
  const current = computed(
    () =>
      withId(chosenId.value) ??
      unsavedAfter(chosenId.value) ??
      roster.visible.value.find(({ id }) => hasInput(draft.inputs.value, id)) ??
      roster.visible.value[0],
  )

  function choose(athleteId: string): void {
    chosenId.value = athleteId
  }

  const saveAndGoOn = () =>
    saving.run(async () => {
      const athlete = current.peek()
      if (!athlete) return
      if (!hasInput(draft.inputs.peek(), athlete.id)) throw new Error('请先录入该队员成绩')
      // Looked up when called, not before sending; with nobody left unsaved the turn stays put.
      const goOn = () => choose((unsavedAfter(athlete.id) ?? athlete).id)
      const saved = await saving.sendScores(saving.rowsOf([athlete]), goOn)
      if (saved && !unsavedAfter(athlete.id)) services.overlays.toast('本队全部队员已保存', 'success')
    })

  return {
    current,
    next: computed(() => current.value && unsavedAfter(current.value.id)),
    choose,
    saveAndGoOn,
  }
}
