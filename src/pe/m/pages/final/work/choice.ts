import { PE_FINAL_UTILS } from '../../../../final/published/utils.ts'
import type { Say } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { isTimingOf } from '../../../score-page/heat/timing-key.ts'
import type { OpenTiming } from '../../../timing/stopwatch/record.ts'
import { isTimed } from '../run/heat.ts'
import type { WorkPlace } from '../work-place.ts'
import { type Book, type Chosen, chosenIn, type TestPlace, timedOf } from './book.ts'
import type { Exam, ExamItem } from './exams.ts'

/** Which exam, which item, which day. Each answers false when nothing has changed. */
export interface Choice {
  switchBatch(exam: Exam): boolean
  switchItem(item: ExamItem): boolean
  /** To an item of whichever exam. */
  goTo(chosen: Chosen): boolean
  chooseDate(date: string): boolean
}

interface Deps {
  life: Pick<PageLife, 'holds'>
  book: Book
  /** The page's own timing is open. */
  isTiming(): boolean
  mayRecord(): boolean
  /** Another sheet is on the screen than that of `left`. */
  opened(left: Chosen): void
  say: Say
}

/** What the teacher's own timing is for: a race goes on whichever way the page was left. */
export function timedChosen(
  exams: readonly Exam[],
  place: TestPlace,
  open: OpenTiming | undefined,
  address: URL,
): Chosen | undefined {
  const isOf = (chosen: Chosen) => isTimingOf(timedOf(place, chosen), open, address)
  return chosenIn(exams).find((chosen) => isTimed(chosen.item) && isOf(chosen))
}

/** Where the teacher was before the page opened anew, or else is under way, or else the latest exam's first item. */
export function firstChosen(
  exams: readonly Exam[],
  before: WorkPlace | undefined,
  underWay: () => Chosen | undefined,
): Chosen | undefined {
  const earlier = exams.find(({ id }) => id === before?.examId)
  if (!earlier) return underWay() ?? firstOf(PE_FINAL_UTILS.pickDefaultBatch(exams))
  const item = earlier.items.find(({ name }) => name === before?.itemName)
  return item ? { exam: earlier, item } : firstOf(earlier)
}

const firstOf = (exam: Exam | null): Chosen | undefined => (exam ? { exam, item: exam.items[0] } : undefined)

export function createChoice({ life, book, isTiming, mayRecord, opened, say }: Deps): Choice {
  const refuse = (reason: string) => {
    say('bad', reason)
    return false
  }

  function turnTo(chosen: Chosen, what: string): boolean {
    if (!life.holds()) return false
    if (isTiming()) return refuse(`请先结束本轮计时，再切换${what}`)
    const { trouble, outdated, now } = book.opened.peek()
    // Beside outdated work, times of a race that was still on stand on the screen alone.
    const isKept = outdated ? now.peek().laps.length === 0 : trouble.peek() === ''
    if (!isKept && !book.change(book.sheet.peek(), `当前成绩或已录状态未能保存，暂不能切换${what}`))
      return false
    const left = book.opened.peek()
    book.open(chosen)
    opened(left)
    return true
  }

  return {
    switchBatch: (exam) => exam !== book.exam.peek() && turnTo({ exam, item: exam.items[0] }, '考试'),
    switchItem: (item) => item !== book.item.peek() && turnTo({ exam: book.exam.peek(), item }, '项目'),
    goTo: (chosen) => turnTo(chosen, '项目'),
    chooseDate(date) {
      if (!date || !mayRecord()) return false
      if (isTiming() || book.sheet.peek().laps.length > 0)
        return refuse('先结束计时并保存或清除本轮计时，再修改日期')
      return book.chooseDate(date, '日期没存到手机，请刷新后重试')
    },
  }
}
