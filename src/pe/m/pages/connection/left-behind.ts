import type { Env } from '../../../../kit/env/env.ts'
import { type Fields, fieldsOf, mapsIn, textOf } from '../../../../kit/plain-data.ts'
import { localConfigOf } from '../../hub/config/local-config.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { classChoices } from '../../recording/class/choices.ts'
import { draftIds } from '../../recording/draft-ids.ts'
import { readStoredRound } from '../../score-page/heat/stored-round.ts'
import { createFormDrafts } from '../../shell/drafts/store.ts'
import { boundLaps } from '../../timing/run-roster/round.ts'

const hasEntries = (value: unknown) => Object.keys(fieldsOf(value)).length > 0
const isTyped = (value: unknown) => textOf(value).trim() !== ''
const hasRunners = (run: unknown) => boundLaps(readStoredRound(run).laps).length > 0

/** Whether a draft of this kind holds marks, times that were given to students, or typed values. */
const HOLDS_WORK: Readonly<Record<string, (draft: Fields) => boolean>> = {
  rollcall: ({ submission, absent, late, leave }) => !submission && [absent, late, leave].some(hasEntries),
  class: ({ input, inputs, laps }) =>
    isTyped(input) || hasEntries(inputs) || mapsIn(laps).some(({ key }) => isTyped(key)),
  fitness: ({ manualText, pending }) => isTyped(manualText) || hasEntries(pending),
  // A saved result stands in the field until the next one is typed.
  final: ({ input, rawValue, run }) => (isTyped(input) && input !== rawValue) || hasRunners(run),
  entrance: ({ entryDrafts, run }) => hasEntries(entryDrafts) || hasRunners(run),
}

/**
 * The classes of which a phone without a computer holds work that was not handed in. Beside a computer no page opens it:
 * the computer's classes have drafts of their own.
 */
export function classesLeftBehind(
  env: Pick<Env, 'clock' | 'local'>,
  hub: Pick<MHub, 'formScope' | 'localRoster'>,
): string[] {
  const drafts = createFormDrafts(env, hub)
  const scope = hub.formScope()
  const ids = Object.entries(HOLDS_WORK).flatMap(([kind, holdsWork]) =>
    draftIds(env, drafts, { kind, scope })
      .filter((id) => holdsWork(fieldsOf(drafts.read(kind, id, scope))))
      // Most ids begin with their kind, and all go on with the class.
      .map((id) => `${id.startsWith(`${kind}:`) ? id.slice(kind.length + 1) : id}:`),
  )
  return classChoices(localConfigOf(hub.localRoster()))
    .map(({ name }) => name)
    .filter((name) => ids.some((id) => id.startsWith(`${name}:`)))
}
