import { computed, type ReadonlySignal, type Signal } from '@preact/signals'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { Say } from '../../../recording/messages.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { StudentSort } from '../../../score-entry/controls/entry-picker.ts'
import { createStudentSwitch } from '../../../score-page/student-switch.ts'
import { confirms, NOT_KEPT, NOT_UNIQUE } from '../words.ts'
import type { Book } from '../work/book.ts'
import type { Pupil } from '../work/pupils.ts'
import {
  hasUnsaved,
  rowKey,
  rowOf,
  type Sheet,
  scoreRow,
  type TermEndScoreRow,
  turnedOn,
  turnedTo,
  turnedToFirstOf,
  withoutPending,
} from '../work/sheet.ts'
import type { Submissions } from '../work/submissions.ts'
import { resultDoubt, resultFault } from './results.ts'

/** One student after the other: whose turn it is, what is typed for them, and that it becomes their result. */
export interface Entry {
  readonly current: ReadonlySignal<Pupil | undefined>
  /** What stands in the field. */
  readonly text: ReadonlySignal<string>
  /** The field shows a saved result, which the next digit replaces. */
  showsSaved(): boolean
  hasUnsavedInput(): boolean
  type(text: string): void
  /** Saves the typed result and makes it the next student's turn. False: nothing has changed. */
  saveNext(preferred?: Pupil): Promise<boolean>
  /** Saves results that were not typed into the field, in one step with what else `sheet` changes. */
  saveRows(rows: readonly TermEndScoreRow[], sheet?: Sheet): boolean
  /** Makes it this student's turn. True once it is. */
  assign(pupil: Pupil): Promise<boolean>
  /** Puts the student's saved result into the field. True once it is their turn. */
  startCorrection(key: string): Promise<boolean>
  removePending(key: string): Promise<void>
  sortStudents(sort: StudentSort): void
}

interface Deps {
  hub: Pick<MHub, 'sheet'>
  life: PageLife
  book: Book
  submissions: Submissions
  sort: Signal<StudentSort>
  /** In the order of `sort`. */
  pupils: ReadonlySignal<readonly Pupil[]>
  /** Says why not, when it is false. */
  mayRecord(): boolean
  hasUnsettledRun(): boolean
  /** The outbox has this record. */
  isGiven(record: { qid: string }): boolean
  say: Say
}

const UNCERTAIN = '无法确认学生身份，请先在名册核对编号'

export function createEntry(deps: Deps): Entry {
  const { hub, life, book, submissions, sort, pupils, mayRecord, hasUnsettledRun, isGiven, say } = deps
  const current = computed(() => pupils.value.find(({ key }) => key === book.sheet.value.current))
  const text = computed(() => book.sheet.value.input)
  const situation = () => [book.opened.peek().id, book.sheet.peek().date, current.peek()?.key, text.peek()]
  const switching = createStudentSwitch({
    hub,
    life,
    situation: () => [situation(), hasUnsettledRun()],
    mayRecord,
    say,
  })
  const hasUnsavedInput = () => hasUnsaved(book.sheet.peek(), current.peek())
  const refuse = (reason: string) => {
    say('bad', reason)
    return false
  }

  function keep(next: Sheet, notKept = NOT_KEPT): boolean {
    if (!book.change(next, notKept)) return false
    void submissions.send()
    return true
  }

  async function insists(doubt: string): Promise<boolean> {
    const before = JSON.stringify(situation())
    const agreed = await life.wait(confirms(hub, doubt)).catch(() => false)
    return agreed && JSON.stringify(situation()) === before
  }

  async function saveNext(preferred?: Pupil): Promise<boolean> {
    const [pupil, item, typed] = [current.peek(), book.item.peek(), text.peek().trim()]
    if (switching.asking() || !mayRecord()) return false
    if (!typed) return refuse('请先输入成绩')
    if (!pupil?.certain) return refuse(UNCERTAIN)
    const fault = resultFault(item, typed)
    if (fault) return refuse(fault)
    const doubt = resultDoubt(item, typed)
    // Nothing else waits: the key after the save already counts for the next student.
    if (doubt && !(await insists(doubt))) return false
    const saved = submissions.numbered(book.sheet.peek(), [scoreRow(pupil, typed)])
    return keep(preferred ? turnedTo(saved, preferred) : turnedOn(saved, pupils.peek()))
  }

  async function turnTo(pupil: Pupil): Promise<boolean> {
    if (!pupil.certain) return refuse(UNCERTAIN)
    if (hasUnsettledRun()) return refuse('请先结束计时并处理本轮计次，再换学生')
    if (hasUnsavedInput()) {
      const answer = await switching.ask({ owned: current.peek()?.certain === true })
      if (answer !== 'discard') return answer === 'save' && saveNext(pupil)
    }
    return book.change(turnedTo(book.sheet.peek(), pupil), '草稿未能保存，当前输入已保留')
  }

  return {
    current,
    text,
    hasUnsavedInput,
    saveNext,
    showsSaved: () => book.sheet.peek().rawValue !== null,
    type(input) {
      if (!switching.asking() && mayRecord())
        book.add({ ...book.sheet.peek(), input, rawValue: null }, NOT_KEPT)
    },
    saveRows(rows, sheet = book.sheet.peek()) {
      const saved = submissions.numbered(sheet, rows)
      const isServed = !hasUnsavedInput() && rows.some((row) => rowKey(row) === sheet.current)
      return keep(isServed ? turnedOn(saved, pupils.peek()) : saved)
    },
    async assign(pupil) {
      if (switching.asking() || !mayRecord()) return false
      return pupil === current.peek() || turnTo(pupil)
    },
    async startCorrection(key) {
      if (switching.asking() || !mayRecord()) return false
      const pupil = pupils.peek().find((one) => one.key === key)
      if (!pupil?.certain || !rowOf(book.sheet.peek(), pupil)) return refuse(NOT_UNIQUE)
      return (pupil === current.peek() && hasUnsavedInput()) || turnTo(pupil)
    },
    async removePending(key) {
      const { id } = book.opened.peek()
      if (!mayRecord()) return
      await submissions.idle()
      if (book.opened.peek().id !== id || !life.holds()) return
      const sheet = book.sheet.peek()
      const isOnItsWay =
        !sheet.pending.some((row) => rowKey(row) === key) ||
        sheet.unsent.some(
          (record) => isGiven(record) && record.payload.rows.some((row) => rowKey(row) === key),
        )
      if (isOnItsWay) refuse('这条成绩已进入待传队列，不能移除；如有误请更正')
      else keep(submissions.numbered(withoutPending(sheet, key)), '移除未能保存，当前成绩仍保留，请重试')
    },
    sortStudents(next) {
      sort.value = next
      if (!mayRecord() || hasUnsavedInput()) return
      const sorted = turnedToFirstOf(book.sheet.peek(), pupils.peek())
      book.add(sorted, '排序后的录入位置未能保存，请保持页面开启')
    },
  }
}
