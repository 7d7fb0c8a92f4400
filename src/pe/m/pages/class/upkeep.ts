import type { ReadonlySignal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import { onReturn } from '../../recording/on-return.ts'
import type { PageLife } from '../../recording/page-life.ts'
import type { Recovery } from './records/recovery.ts'
import type { Withdrawing } from './records/withdrawing.ts'
import type { TestBook } from './test/book.ts'
import type { TestDays } from './test/days.ts'

/** After the page is usable. */
const TIDY_MS = 3000

interface Deps {
  env: Pick<Env, 'clock' | 'page'>
  life: PageLife
  book: TestBook
  days: TestDays
  recovery: Recovery
  withdrawing: Withdrawing
  /** Changes whenever a stored receipt may have changed. */
  news: ReadonlySignal<number>
  mayRecord(): boolean
  send(): void
  tidy(): Promise<void>
}

/** What the page does without a tap: it goes on with what an earlier visit has left, and follows day and computer. */
export function keepUp({
  env,
  life,
  book,
  days,
  recovery,
  withdrawing,
  news,
  mayRecord,
  send,
  tidy,
}: Deps): void {
  const comeBack = () => {
    days.lookAgain()
    send()
    const test = book.test.peek()
    if (days.isOver(test) && mayRecord()) book.change({ ...days.fresh(), current: test.current })
  }

  send()
  news.subscribe(() => {
    if (life.holds()) withdrawing.settle()
  })
  onReturn(env.page, life, comeBack)
  env.clock.after(TIDY_MS, () => {
    void recovery.resume()
    tidy().catch(() => undefined)
  })
}
