import type { BusinessReceipt, QueueItem } from '../../records.ts'
import { isNoText, isProven } from './rules.ts'

/** The id under which the computer books a class-test record, its correction or its cancellation. */
export function classscoreBusinessId({ qid, data }: Pick<QueueItem, 'qid' | 'data'>): string {
  if ('cancel_correction' in data) return `classscore-cancel:${qid}`
  return 'correction' in data ? `classscore-correction:${qid}` : `classscore:${qid}`
}

/**
 * Whether the computer booked this very record. Types without a rule of their own accept only what an
 * earlier receipt of the record has already confirmed.
 */
export function validBusinessId(
  item: Pick<QueueItem, 'qid' | 'type' | 'data'>,
  businessId: unknown,
  earlier: BusinessReceipt | null,
): boolean {
  if (isNoText(businessId)) return false
  const expected = expectedBusinessIds(item)
  if (expected === 'any') return true
  if (expected) return expected.includes(businessId as string)
  return isProven(earlier) && earlier?.businessId === businessId
}

/** Types whose committed rows are held against the rule: always, or inside the app alone. */
export const RULED_ALWAYS: readonly string[] = ['classscore', 'todo_complete']
export const RULED_IN_APP: readonly string[] = [
  'points',
  'fitness',
  'rollcall',
  'final',
  'final_config',
  'entrance',
]

function expectedBusinessIds({ qid, type, data }: Pick<QueueItem, 'qid' | 'type' | 'data'>) {
  const text = (...members: string[]) => {
    const found = members
      .map((member) => data[member])
      .find((value) => value !== undefined && value !== null && value !== '')
    return found === undefined ? '' : String(found)
  }
  switch (type) {
    case 'classscore':
      return [classscoreBusinessId({ qid, data })]
    case 'points':
      return [`points:${text('sid')}`]
    case 'fitness':
      return [`fitness:${text('batch_id')}`]
    case 'final_config':
      return [`final-config:phone-final-${text('sourceBatchId')}`]
    case 'entrance':
      return [`entrance:${qid}`, `entrance:${text('record_id')}`]
    case 'rollcall':
      return text('date') ? [rollcallBusinessId(qid, text)] : []
    case 'final':
      // A void names no item: the computer alone knows under which id it booked it.
      if (Array.isArray(data['void_marks']) && !text('itemName')) return 'any'
      return [`final:${text('batchId')}:${text('itemName')}:${text('sid') || qid}`]
    case 'todo_complete':
      return [`todo-complete:${qid}`]
    default:
      return undefined
  }
}

function rollcallBusinessId(qid: string, text: (...members: string[]) => string): string {
  const plain = (value: string, length: number) => value.replace(/[^A-Za-z0-9_-]/g, '').slice(0, length)
  const lesson = plain(text('lesson_id', 'lessonId'), 40)
  const submission = plain(text('submission_id', 'submissionId') || qid, 80)
  return `attendance:lesson:hub:${lesson ? `${lesson}--` : ''}${submission}:${text('date')}`
}
