import { trimmed } from '../../../kit/plain-data.ts'

/** The ladder that is offered for a new graded item. */
export const GRADED_DEFAULTS: readonly (readonly [word: string, score: number])[] = [
  ['优秀', 95],
  ['良好', 85],
  ['及格', 70],
  ['需努力', 60],
]

const SYNONYMS = new Map([
  ['优秀', '优'],
  ['优等', '优'],
  ['良好', '良'],
  ['良等', '良'],
  ['合格', '及格'],
  ['中', '及格'],
  ['待努力', '需努力'],
  ['待提高', '需努力'],
  ['待及格', '需努力'],
])

/** The one spelling under which a grade word is compared. A teacher's own words stay as they are. */
export function normGradeText(value: unknown): string {
  const word = trimmed(value)
  return SYNONYMS.get(word) ?? word
}
