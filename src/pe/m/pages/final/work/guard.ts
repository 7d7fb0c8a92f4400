/*
 * Decides when the teacher may leave the class on screen and which single notice they see
 * meanwhile. The guard reads its signals with `peek` at the moment it is asked, so it subscribes
 * to nothing and each answer is fresh. The notice is a computed signal that follows the opened
 * sheet, the submissions, the voids and the page's life. In both, the order of the checks is the
 * priority: the first that applies wins.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Message } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { LeaveGuard } from '../../../score-page/frame.tsx'
import { isRoundLeftBehind } from '../../../score-page/leave-question.ts'
import { boundLaps } from '../../../timing/run-roster/round.ts'
import type { StopwatchState } from '../../../timing/stopwatch/record.ts'
import type { Entry } from '../entry/entry.ts'
import { PAIR_CHANGED } from '../words.ts'
import { type Book, type OpenSheet, TASK_CHANGED } from './book.ts'
import type { Submissions } from './submissions.ts'
import type { Voids } from './voids.ts'

interface GuardDeps {
  life: Pick<PageLife, 'holds'>
  book: Book
  entry: Pick<Entry, 'hasUnsavedInput'>
  submissions: Pick<Submissions, 'stuck'>
  /** The page's own timing is open, or its round has laps. */
  hasUnsettledRun(): boolean
  /** The page's own. */
  timing(): StopwatchState | null
}

/** What holds the teacher on this class and roster. */
export function leaveGuard(deps: GuardDeps): LeaveGuard {
  const { life, book, entry, submissions, hasUnsettledRun, timing } = deps
  return {
    refusal() {
      const { unsent, pending } = book.sheet.peek()
      if (!life.holds()) return PAIR_CHANGED
      // Rows being handed over block with this text only while `stuck` is empty. With one unsent
      // record and a reason in `stuck`, control falls through, and the pending rows below refuse
      // with the advice to submit or clear.
      if (unsent.length > 0 && !submissions.stuck.peek()) return '正在提交或提交结果待核对，暂不能切换班级'
      if (hasUnsettledRun()) return '请先结束计时并保存或清除本轮计时'
      const isOpen = pending.length > 0 || entry.hasUnsavedInput()
      return isOpen ? '当前班级还有未提交的成绩，请先提交或清空后再切换班级' : ''
    },
    hasInput: () =>
      entry.hasUnsavedInput() || isRoundLeftBehind(boundLaps(book.sheet.peek().laps).length, timing()),
    // Writing it again also finds out whether another page has gone on with the draft.
    isKept: () => life.holds() && book.opened.peek().change(book.sheet.peek()),
  }
}

interface NoticeDeps {
  life: Pick<PageLife, 'ended'>
  book: Book
  submissions: Submissions
  voids: Pick<Voids, 'refusal'>
  setOutdatedAside(): void
  reload(): void
}

/** What the teacher has to know or do something about; the most pressing of it. */
export function followNotice(deps: NoticeDeps): ReadonlySignal<Message | undefined> {
  const { life, book, submissions, voids, setOutdatedAside, reload } = deps
  const seen = signal<OpenSheet | undefined>(undefined)
  const warn = (text: string, action?: Message['action']): Message => ({ tone: 'warn', text, action })
  return computed(() => {
    const opened = book.opened.value
    const stuck = submissions.stuck.value
    // Built anew on each run, so its button acknowledges the opened sheet that this notice was
    // about, even if another has been opened since.
    const known = {
      label: '知道了',
      press() {
        // Keeps the object itself rather than a flag: once `book.opened` holds a different object,
        // the comparison below fails and its notices can show again.
        seen.value = opened
      },
    }
    if (life.ended.value) {
      const text =
        book.sheet.value.unsent.length > 0
          ? '账号、学校或电脑已变化，原成绩保留在原范围；请返回后重新进入'
          : '电脑配对已变化，原成绩草稿已保留；请重新打开本页核对'
      return warn(text, { label: '刷新', press: reload })
    }
    if (opened.outdated) return warn(TASK_CHANGED, { label: '移出旧成绩', press: setOutdatedAside })
    if (stuck) {
      const again = { label: '重试', press: () => void submissions.send() }
      return warn(`本次未进入待传队列，草稿仍在手机里，可重试提交：${stuck}`, again)
    }
    // Acknowledging silences only the two notices below; the cases above have already returned,
    // and a refused void still shows.
    if (voids.refusal.value || seen.value === opened) return voids.refusal.value
    if (opened.movedAside) return warn('手机里的旧成绩草稿无法读取，原内容已保留', known)
    return opened.rosterChanged
      ? warn('名单已变化，仍在名单里的学生的成绩和计次已保留，请核对', known)
      : undefined
  })
}
