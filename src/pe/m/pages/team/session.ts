/*
 * Assembles the session that the page's components share. The sheet comes first, the desk is laid
 * over it, and `keepUpWithTime` wraps the desk before choices, marking, editor, times and sending
 * are built on it. They work on that one desk, which is also spread into the result, so they see
 * the same signals.
 */
import { createMarking } from './attendance/marking.ts'
import { createChoices } from './choices.ts'
import { createDesk, type DeskDeps } from './desk.ts'
import { keepUpWithTime } from './keep-up.ts'
import type { Place } from './opening/place.ts'
import { createEditor } from './scores/editor.ts'
import { createTimes } from './scores/times.ts'
import { createSending } from './sending/sending.ts'
import { openSheet } from './work/open-sheet.ts'

export type TeamSession = NonNullable<ReturnType<typeof createSession>>

/** Nothing when the draft's rows are of an event that the task does not have. */
export function createSession(deps: DeskDeps, place: Place) {
  const sheet = openSheet(deps, place)
  if (place.task && !sheet.events.includes(sheet.work.peek().event)) return undefined
  const desk = keepUpWithTime(createDesk(deps, sheet))
  const editor = createEditor(desk)
  return {
    ...desk,
    choices: createChoices(desk, editor),
    marking: createMarking(desk),
    editor,
    times: createTimes(desk, editor),
    sending: createSending(desk),
  }
}
