import type { Env } from '../../../../../kit/env/env.ts'
import { oneByOne } from '../../../recording/one-by-one.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { Book } from './book.ts'
import { EMPTY_SHEET } from './draft.ts'
import { offeredExams } from './exams.ts'
import { rowKey, type Sheet } from './sheet.ts'
import type { Submissions } from './submissions.ts'

interface Deps {
  env: Pick<Env, 'clock'>
  life: Pick<PageLife, 'holds' | 'config'>
  book: Book
  submissions: Submissions
  isBooked(qid: string): boolean
}

/**
 * Looks through the sheets that are not on the screen: what never reached the outbox is handed over, and a sheet
 * goes once the computer has all of it and offers its exam no more.
 */
export async function tidySheets({ env, life, book, submissions, isBooked }: Deps): Promise<void> {
  const exams = offeredExams(life.config)
  const isDone = ({ laps, recorded, carriers, input, rawValue }: Sheet) =>
    laps.length === 0 &&
    (input === '' || rawValue !== null) &&
    recorded.every((row) => isBooked(carriers.get(rowKey(row))?.qid ?? ''))

  for await (const id of oneByOne(env.clock, life, book.ids())) {
    const kept = book.at(id)
    const isOffered = exams.some((exam) => id.includes(`:${exam.id}:`))
    if (kept.now.peek().pending.length > 0) await submissions.sendSheets([id])
    else if (!isOffered && isDone(kept.now.peek())) kept.finish(EMPTY_SHEET)
  }
}
