import { fieldsOf, parseJson } from '../../../../kit/plain-data.ts'
import { trackScoreAttempts } from '../../../records/score-attempts.ts'
import { isDateText } from '../record-date.ts'
import type { FieldOf, SentForm } from '../sent-form.ts'
import { isInputs } from '../typed-scores.ts'

export interface AthleteScoreDraft extends SentForm {
  date: string
}

/** What the names of these drafts begin with; the athlete's id follows. */
export const ATHLETE_DRAFT = 'athlete-score:'

export const itemField: FieldOf = ({ event }) => event ?? ''

/** Fails for a text that cannot be trusted. */
export function readAthleteDraft(text: string): AthleteScoreDraft {
  const { date, inputs, attempts } = fieldsOf(parseJson(text))
  if (!isDateText(date) || !isInputs(inputs)) throw new Error('草稿格式无法核对')
  return { date, inputs, attempts: trackScoreAttempts(() => '', attempts).snapshot() }
}
