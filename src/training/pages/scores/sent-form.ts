import { isBlank } from '../../../kit/plain-data.ts'
import { parseScoreInput } from '../../catalogue/scores.ts'
import { findSubEvent, type InputType } from '../../catalogue/sub-events.ts'
import type { ScoreAttemptSnapshot, ScoreItem, ScoreRow } from '../../records/score-attempts.ts'
import { hasInput, type Inputs, inputOf } from './typed-scores.ts'

/** What a score page types and has sent. */
export interface SentForm {
  inputs: Inputs
  /** Sent and not confirmed. */
  attempts: ScoreAttemptSnapshot
}

/** The field of a row: the athlete's, or where there is only one athlete, the item's. */
export type FieldOf = (row: ScoreRow) => string

/**
 * The form without the rows that are booked now. One whose field has another value stays: that is a correction,
 * and under a new id it would count as another score. `date` is the day that the fields stand for.
 */
export function withoutBooked(
  { inputs, attempts }: SentForm,
  isBooked: (sent: ScoreItem) => boolean,
  fieldOf: FieldOf,
  date?: number,
): SentForm {
  function leaves(sent: ScoreItem): boolean {
    const text = inputOf(inputs, fieldOf(sent))
    const isSameDay = date === undefined || date === sent.date
    const isSame = isSameDay && parseScoreInput(text, inputTypeOf(sent.event)) === sent.score
    return isBooked(sent) && (isBlank(text) || isSame)
  }
  const left = new Set(attempts.flatMap(({ last }) => (leaves(last) ? fieldOf(last) : [])))
  return {
    inputs: Object.fromEntries(Object.entries(inputs).filter(([field]) => !left.has(field))),
    attempts: attempts.filter(({ last }) => !left.has(fieldOf(last))),
  }
}

/** The stored form, with what was typed on this page since it last `wrote` or read its own. */
export function withTyped(stored: SentForm, own: SentForm, wrote: Inputs, fieldOf: FieldOf): SentForm {
  const typed = Object.fromEntries(
    Object.entries(own.inputs).filter(([field, text]) => text !== inputOf(wrote, field)),
  )
  const known = new Set(stored.attempts.map(({ last }) => fieldOf(last)))
  const corrected = own.attempts.filter(
    ({ last }) => hasInput(typed, fieldOf(last)) && !known.has(fieldOf(last)),
  )
  return { inputs: { ...stored.inputs, ...typed }, attempts: [...stored.attempts, ...corrected] }
}

/** An item that the school has made, and that is not read yet, is taken by its plain number. */
export const inputTypeOf = (event: ScoreRow['event']): InputType =>
  findSubEvent(event ?? '')?.inputType ?? 'dist'
