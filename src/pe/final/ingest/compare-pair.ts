import { fieldsOf, listOf, trimmed } from '../../../kit/plain-data.ts'

/** The two batches that a comparison starts with: the last two stored, those with students where possible. */
export function defaultComparePair(batches: unknown): { aId: string; bId: string } {
  const known = listOf(batches)
    .map(fieldsOf)
    .filter(({ id }) => id)
  const filled = known.filter(({ students }) => listOf(students).length > 0)
  const [aId = '', bId = ''] = (filled.length >= 2 ? filled : known).slice(-2).map(({ id }) => trimmed(id))
  return { aId, bId }
}
