import { computed, type ReadonlySignal } from '@preact/signals'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import type { Say } from '../../../recording/messages.ts'
import type { Exam } from '../opening/exam.ts'
import { NOT_KEPT, type WorkBook } from '../work/book.ts'
import type { Sex } from '../work/pupils.ts'
import { withProject, withSex } from '../work/state.ts'

/** Boys or girls, and which of their projects. */
export interface Choice {
  readonly sex: ReadonlySignal<Sex>
  /** Nobody is selected afterwards. */
  chooseSex(sex: Sex): void
  /** The student stays, and finds what was typed for that project. The page follows the project's sex. */
  chooseProject(project: EntranceProject): void
  /** For a timing that outlived its draft: it can only be ended on its own project. */
  returnTo(project: EntranceProject): void
  /** False while the page times: the project may be missing under the next standard. It says why. */
  mayChangeRegion(): boolean
}

interface Deps {
  exam: Exam
  book: WorkBook
  mayRecord(): boolean
  stopwatchOpen(): boolean
  /** Something is timed or typed that is no record yet. */
  hasOpenWork(): boolean
  /** The project that the open timing is for; nothing for a timing of another page. */
  timedProject(): EntranceProject | undefined
  say: Say
}

const TIMING_OPEN = '先结束计时再切换项目；已登记成绩会保留'

export function createChoice(deps: Deps): Choice {
  const { exam, book, mayRecord, stopwatchOpen, hasOpenWork, timedProject, say } = deps
  return {
    sex: computed(() => book.now.value.sex),
    chooseSex(sex) {
      const work = book.now.peek()
      if (sex === work.sex || !mayRecord()) return
      if (hasOpenWork()) return say('bad', '当前项目还有未核对提交、计时或未登记成绩，暂不能切换性别')
      if (!book.add(withSex({ ...work, selected: '' }, sex, exam.projects))) say('bad', NOT_KEPT)
    },
    chooseProject(project) {
      const work = book.now.peek()
      if (project.project_id === work.projectId || !mayRecord()) return
      if (stopwatchOpen()) return say('bad', TIMING_OPEN)
      if (!book.change(withProject(work, project))) say('bad', '提交状态待保存或核对，暂不能切换项目')
    },
    returnTo(project) {
      const work = book.now.peek()
      if (project.project_id !== work.projectId) book.add(withProject(work, project))
    },
    mayChangeRegion() {
      if (timedProject()) say('bad', TIMING_OPEN)
      return !timedProject()
    },
  }
}
