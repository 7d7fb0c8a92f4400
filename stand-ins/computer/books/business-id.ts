/*
 * Derives a record's number from its message, using the phone's qid where the data has no lasting
 * key of its own.
 */
import type { Message } from './messages.ts'

/** The number under which a record stands in the books; the phone works out the same one. */
export function businessIdOf({ qid, type, data }: Message): string {
  switch (type) {
    case 'classscore':
      if (data.cancel_correction) return `classscore-cancel:${qid}`
      return data.correction ? `classscore-correction:${qid}` : `classscore:${qid}`
    case 'points':
      // Without the qid, a record sent again under the same sid gets the same number.
      return `points:${data.sid}`
    case 'fitness':
      return `fitness:${data.batch_id}`
    case 'final':
      return data.itemName
        ? `final:${data.batchId}:${data.itemName}:${data.sid || qid}`
        : `final-void:${data.batchId}:${qid}`
    case 'final_config':
      return `final-config:phone-final-${data.sourceBatchId}`
    case 'entrance':
      return `entrance:${data.record_id}`
    case 'rollcall': {
      // Lesson 'L 1' and submission 's1' give 'hub:L1--s1:' before the date; an empty lesson id
      // drops the '--' too.
      const lesson = plain(data.lesson_id, 40)
      return `attendance:lesson:hub:${lesson && `${lesson}--`}${plain(data.submission_id, 80)}:${data.date}`
    }
    case 'todo_complete':
      return `todo-complete:${qid}`
    default:
      return `${type}:${qid}`
  }
}

function plain(text: string, length: number): string {
  // Strips before cutting, so removed characters do not use up the length.
  return text.replace(/[^\w-]/g, '').slice(0, length)
}
