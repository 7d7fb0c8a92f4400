/*
 * Takes a snapshot of a score form and passes it to the submission queue. The copy goes through
 * JSON, which can silently change values, so for final scores each row's raw value is compared
 * with its copy before anything is submitted. Failures up to that point carry notEnqueued, which
 * tells the caller that the record did not enter the queue.
 */
import { errorText } from '../../../../../kit/text/error-text.ts'
import { HubError } from '../../hub-error.ts'
import type { Payload, SubmitMeta, SubmitResult } from '../../records.ts'
import type { Submission } from '../services.ts'

const SCORE_TYPES: readonly string[] = ['final', 'fitness', 'entrance']
const RAW_DAMAGED = '原始成绩类型异常，本次未进入待传队列；请核对手机草稿后重试'

/** Keeps a copy of the scores as they are now, so that the page can go on editing, and answers once it is stored. */
export async function queueScore(
  submission: Pick<Submission, 'submit'>,
  type: string,
  data: Payload,
  meta?: SubmitMeta | null,
): Promise<SubmitResult> {
  if (!SCORE_TYPES.includes(type)) throw new HubError('该入口仅用于成绩登记', { notEnqueued: true })
  // The copy is made before the first wait, so edits made after the call don't reach it.
  return submission.submit(type, freeze(type, data), meta, undefined, true)
}

function freeze(type: string, data: Payload): Payload {
  try {
    const copy = JSON.parse(JSON.stringify(data)) as Payload
    if (type === 'final' && Array.isArray(data['rows'])) requireSameRaw(data['rows'], copy['rows'])
    return copy
  } catch (error) {
    // The refusal from requireSameRaw lands here too and gets the flag it was thrown without.
    throw new HubError(errorText(error), { notEnqueued: true })
  }
}

function requireSameRaw(rows: readonly unknown[], copies: unknown): void {
  const same =
    Array.isArray(copies) &&
    copies.length === rows.length &&
    rows.every((row, at) => survived(rawOf(row), rawOf(copies[at])))
  if (!same) throw new HubError(RAW_DAMAGED)
}

function rawOf(row: unknown): unknown {
  return (row as { raw?: unknown } | null)?.raw
}

function survived(before: unknown, after: unknown): boolean {
  // The forms of "no score" are interchangeable: undefined vanishes from an object in JSON, and
  // that counts as unchanged.
  if (before === undefined || before === null || before === '')
    return after === undefined || after === null || after === ''
  switch (typeof before) {
    case 'string':
    case 'boolean':
      return after === before
    case 'number':
      // NaN and Infinity turn into null in JSON, so a score of NaN is refused here, while 0 passes
      // as a real score.
      return Number.isFinite(before) && after === before
    case 'object':
      // The contents aren't compared, just that an object is still there. A Date fails, as JSON
      // makes it a text.
      return typeof after === 'object' && after !== null
    default:
      return false
  }
}
