import { computed } from '@preact/signals'
import { hasFigure } from '../../../../pe/m/score-entry/text/numbers.ts'
import { ALL, classLabel, classLabelsOf } from '../../../catalogue/class-labels.ts'
import type { Athlete } from '../../../store/state.ts'
import type { TrainingStore } from '../../../store/store.ts'
import { hasInput } from '../typed-scores.ts'
import type { ScoreDraft } from './draft/draft.ts'
import type { DraftForm } from './draft/format.ts'
import type { EntryPlace } from './place.ts'

export type EntryRoster = ReturnType<typeof createRoster>

/** Who is listed, and how many of them have a score. Typing changes the counts and nothing else. */
export function createRoster(store: TrainingStore, { teamId, teamOnly }: EntryPlace, draft: ScoreDraft) {
  const members = computed(() =>
    store.athletes.value.filter(({ id }) => store.teamMemberIds.value.includes(id)),
  )
  const isRead = () => !teamId || store.teamStatus.value === 'ready'
  const inScope = (onlyTeam: boolean) => (teamId && onlyTeam ? members.value : store.athletes.value)
  const unfiltered = computed((): readonly Athlete[] => (isRead() ? inScope(teamOnly) : []))
  const visible = computed(() =>
    unfiltered.value.filter(
      (athlete) =>
        passes(draft.filterEvent.value, athlete.event) &&
        passes(draft.filterClass.value, classLabel(athlete)),
    ),
  )
  const filled = computed(() => visible.value.filter(({ id }) => hasInput(draft.inputs.value, id)).length)

  /** Names such as 张三 have figures that are no results. */
  const withoutNames = (text: string) =>
    store.athletes.value.reduce((rest, { name }) => rest.replaceAll(name, ' '), text)

  /** The lines that name an athlete, also as 张 三: headings have figures too, and are nobody's result. */
  function linesWithNames(text: string): string {
    const names = store.athletes.value.map(({ name }) => withoutBlanks(name))
    const hasName = (line: string) => names.some((name) => line.includes(name))
    return text
      .split('\n')
      .filter((line) => hasName(withoutBlanks(line)))
      .join('\n')
  }

  /** Whether a draft holds anything that can be saved or cleared: no page lists an athlete who has left. */
  function reaches({ inputs, pasteText }: DraftForm, onlyTeam = teamOnly): boolean {
    if (hasFigure(withoutNames(pasteText))) return true
    if (isRead() && store.athletes.value.length > 0) {
      return inScope(onlyTeam).some(({ id }) => hasInput(inputs, id))
    }
    return Object.keys(inputs).some((id) => hasInput(inputs, id))
  }

  return {
    members,
    visible,
    filled,
    linesWithNames,
    reaches,
    classes: computed(() => classLabelsOf(unfiltered.value)),
    /** Inputs of athletes outside the filters. No filter would bring back one who has been deleted. */
    hidden: computed(
      () => store.athletes.value.filter(({ id }) => hasInput(draft.inputs.value, id)).length - filled.value,
    ),
  }
}

/** The first after `from`, going round, who is not saved. An id that is not listed counts as the first. */
export function nextUnsavedAthlete(
  ids: readonly string[],
  saved: ReadonlySet<string>,
  from: string,
): string | null {
  const after = Math.max(0, ids.indexOf(from)) + 1
  return [...ids.slice(after), ...ids.slice(0, after)].find((id) => !saved.has(id)) ?? null
}

const withoutBlanks = (text: string) => text.replace(/\s/g, '')

const passes = (filter: string, value: string) => filter === ALL || filter === value
