import { entriesOf, type ItemKey, SCHEMES } from '../items.ts'
import { type FitnessRecord, sexOf } from '../record.ts'
import { weightsOf } from '../scoring/weighing.ts'
import { PE_DERIVE } from '../tables/derive-data.ts'
import { countOf } from './figures.ts'
import { gradeNumber, itemPresent } from './record.ts'

type Grade = number | string | null | undefined

export const GENDER_PENDING = '性别未确认·待核对'

export interface ExpectedView {
  items: ItemKey[]
  /** From grade 7 the items go by sex, and this student's is not confirmed. Neither list is guessed. */
  genderPending: boolean
}

/** The items that carry weight in any total of the student. */
export function expectedItemsOf(grade: Grade, gender: FitnessRecord['gender']): ItemKey[] {
  if (isGenderPending(grade, gender)) return []
  const schemes = PE_DERIVE.weights[gradeNumber(grade)]
  const weighted = SCHEMES.flatMap((scheme) =>
    entriesOf(weightsOf(schemes?.[scheme] ?? {}, sexOf(gender) ?? 1)),
  )
  return [...new Set(weighted.filter(([, weight]) => weight > 0).map(([item]) => item))]
}

export function expectedViewOf(grade: Grade, gender: FitnessRecord['gender']): ExpectedView {
  return { items: expectedItemsOf(grade, gender), genderPending: isGenderPending(grade, gender) }
}

export function isExpectedItem(grade: Grade, gender: FitnessRecord['gender'], item: ItemKey): boolean {
  return expectedItemsOf(grade, gender).includes(item)
}

function isGenderPending(grade: Grade, gender: FitnessRecord['gender']): boolean {
  return gradeNumber(grade) >= 7 && sexOf(gender) === null
}

/** How many of those who must take an item have nothing in it. */
export function missingCountOf(records: readonly FitnessRecord[], key: ItemKey): number {
  return countOf(
    records,
    ({ items, grade, gender }) => !itemPresent(items?.[key]) && isExpectedItem(grade, gender, key),
  )
}
