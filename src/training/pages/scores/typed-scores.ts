import { entryOf, isBlank, isMap } from '../../../kit/plain-data.ts'
import { parseScoreInput } from '../../catalogue/scores.ts'
import type { SubEvent } from '../../catalogue/sub-events.ts'
import type { ScoreRow } from '../../records/score-attempts.ts'
import { tsForDate } from './record-date.ts'

/** What stands in the fields of a page, by athlete or by item. */
export type Inputs = Readonly<Record<string, string>>

export interface TypedScore {
  athleteId: string
  item: SubEvent
  text: string
  /** What the coach knows the field by. */
  name: string
}

export const isInputs = (value: unknown): value is Inputs =>
  isMap(value) && Object.values(value).every((text) => typeof text === 'string')

export const inputOf = (inputs: Inputs, key: string): string => entryOf(inputs, key) ?? ''

export const hasInput = (inputs: Inputs, key: string): boolean => !isBlank(inputOf(inputs, key))

/** A row for each field that is filled. Fails in words for the coach when one is no score, or none is filled. */
export function scoreRows(fields: readonly TypedScore[], day: string): ScoreRow[] {
  const date = tsForDate(day)
  const filled = fields.filter(({ text }) => !isBlank(text))
  if (filled.length === 0) throw new Error('请至少录入一项成绩')
  return filled.map(({ athleteId, item, text, name }) => {
    const score = parseScoreInput(text, item.inputType)
    if (score === null) throw new Error(`${name} 成绩格式有误`)
    return { athleteId, score, date, event: item.key }
  })
}
