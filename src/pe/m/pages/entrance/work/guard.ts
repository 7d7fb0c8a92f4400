import type { Say } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { LeaveGuard } from '../../../score-page/frame.tsx'
import { isRoundLeftBehind } from '../../../score-page/leave-question.ts'
import { boundLaps } from '../../../timing/run-roster/round.ts'
import type { StopwatchState } from '../../../timing/stopwatch/record.ts'
import type { WorkBook } from './book.ts'
import { typedText } from './state.ts'

/** What is under way on the page, and what it holds up. */
export interface WorkGuard {
  guard: LeaveGuard
  /** Ask it before everything that a tap changes. */
  mayRecord(): boolean
  /** For the project on the screen: no other timing holds the page. */
  stopwatchOpen(): boolean
  /** That, or laps of some project wait for their runners. */
  isTiming(): boolean
  /** On the project on the screen something is timed or typed that is no record yet. */
  hasOpenWork(): boolean
}

interface Deps {
  life: PageLife
  book: WorkBook
  /** The open timing of the project on the screen. */
  timing(): StopwatchState | null
  say: Say
}

export function guardWork({ life, book, timing, say }: Deps): WorkGuard {
  const stopwatchOpen = () => timing() !== null
  const hasInput = () => typedText(book.now.peek()).trim() !== ''
  /** The laps of the project on the screen. */
  const shownLaps = () => {
    const { round, projectId } = book.now.peek()
    return round?.projectId === projectId ? round.laps : []
  }
  const hasOpenWork = () => stopwatchOpen() || hasInput() || shownLaps().length > 0
  const isKept = () => life.holds() && book.keep()
  return {
    stopwatchOpen,
    hasOpenWork,
    isTiming: () => stopwatchOpen() || book.now.peek().round !== undefined,
    mayRecord() {
      if (book.blocked) say('bad', '旧草稿未能安全保留，已暂停登记，请刷新或先处理手机存储')
      return !book.blocked && life.holds()
    },
    guard: {
      hasInput: () => hasInput() || isRoundLeftBehind(boundLaps(shownLaps()).length, timing()),
      isKept,
      refusal() {
        if (stopwatchOpen()) return '先结束计时再切换班级；已登记成绩会保留'
        if (hasOpenWork()) return '还有未登记的成绩，请先录入或清空后再切换班级'
        return isKept() ? '' : '手机草稿保存失败，暂不能切换班级'
      },
    },
  }
}
