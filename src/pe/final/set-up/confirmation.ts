/*
 * Decides from two witnesses whether a requested exam exists: the receipt has to match the request
 * member by member, and the computer's config has to list the exam with fitting items. If either
 * falls short the answer is null, not an exception.
 */
import { type Fields, fieldsOf, rowsOf, textOf } from '../../../kit/plain-data.ts'
import { isFullMarks, trimmedString } from './members.ts'

/** The id of the new exam, once the computer has booked the request and lists exactly its projects; else null. */
export function confirmed(
  receipt: unknown,
  config: unknown,
  qid: string,
  destination: string,
  items: unknown,
  sourceBatchId: string,
): string | null {
  // The source id 'source-1' gives 'phone-final-source-1', which both the receipt's business id
  // and the exam's own id must carry.
  const batchId = `phone-final-${trimmedString(sourceBatchId)}`
  const proof = {
    qid,
    type: 'final_config',
    destination,
    state: 'committed',
    readback: true,
    businessId: `final-config:${batchId}`,
  }
  // The comparison is strict, so the text 'true' does not pass for `readback`; members beyond
  // these are ignored.
  if (Object.entries(proof).some(([member, value]) => fieldsOf(receipt)[member] !== value)) return null

  const exam = rowsOf(fieldsOf(config)['finalBatches']).find(({ id }) => textOf(id) === batchId)
  if (!exam) return null
  const [listed, wanted] = [rowsOf(exam['items']), rowsOf(items)]
  const byName = new Map(listed.map((item) => [trimmedString(item['name']), item]))
  // Equal lengths and no repeated name on the computer's side mean that, with distinct wanted
  // names, nothing extra can be listed once every wanted one is found.
  const isWhole = listed.length === wanted.length && byName.size === listed.length
  return isWhole && wanted.every((item) => fits(byName.get(trimmedString(item['name'])), item))
    ? batchId
    : null
}

function fits(listed: Fields | undefined, wanted: Fields): boolean {
  if (!listed || trimmedString(listed['unit']) !== trimmedString(wanted['unit'])) return false
  const { criterion, maxScore } = listed
  return wanted['kind'] === 'raw'
    ? trimmedString(criterion) === 'measure' && (maxScore === null || isFullMarks(maxScore))
    : trimmedString(criterion) === '' && isFullMarks(maxScore)
}
