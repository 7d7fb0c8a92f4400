import type { PageWorld } from '../../../../kit/env/env.ts'
import { onReturn } from '../../recording/on-return.ts'
import type { PageLife } from '../../recording/page-life.ts'
import type { ReceiptWatch } from './records/receipt-watch.ts'
import type { Standing } from './records/standing.ts'
import type { Withdrawing } from './records/withdrawing.ts'
import type { WorkBook } from './work/book.ts'

interface Deps {
  page: PageWorld
  life: PageLife
  book: WorkBook
  standing: Standing
  withdrawing: Withdrawing
  watch: ReceiptWatch
  send(): Promise<void>
}

/** What the page does without a tap: it hands over what stayed behind, and follows the computer's answers. */
export function keepUp({ page, life, book, standing, withdrawing, watch, send }: Deps): void {
  const settle = () => {
    // A tab in the background would take the draft from under the one that the teacher works in.
    if (!page.visible() || !life.holds()) return
    watch.look()
    standing.shelve()
    withdrawing.settle()
  }
  const catchUp = () => void send().then(settle)

  catchUp()
  standing.checks.news.subscribe(settle)
  onReturn(page, life, catchUp)
  page.on('visibilitychange', () => {
    // The app may not come back: the last chance for a lap that is only on the screen.
    if (!page.visible() && book.trouble.peek() && !life.ended.peek()) book.keep()
  })
}
