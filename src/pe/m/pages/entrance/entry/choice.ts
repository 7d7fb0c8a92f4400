import { computed, type ReadonlySignal } from '@preact/signals'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import type { Say } from '../../../recording/messages.ts'
import type { Exam } from '../opening/exam.ts'
import { NOT_KEPT, type WorkBook } from '../work/book.ts'
import { type Sex, sexOf } from '../work/pupils.ts'
import { withSex } from '../work/state.ts'

/** Boys or girls, and which of their projects. */
export interface Choice {
  readonly sex: ReadonlySignal<Sex>
  /** Nobody is selected afterwards. */
  chooseSex(sex: Sex): void
  /** The student stays, and finds what was typed for that project. */
  chooseProject(project: EntranceProject): void
  /** For a timing that outlived its draft: it can only be ended on its own project. */
  returnTo(project: EntranceProject): void
}

interface Deps {
  exam: Exam
  book: WorkBook
  mayRecord(): boolean
  stopwatchOpen(): boolean
  /** Something is timed or typed that is no record yet. */
  hasOpenWork(): boolean
  say: Say
}

export function createChoice({ exam, book, mayRecord, stopwatchOpen, hasOpenWork, say }: Deps): Choice {
  return {
    sex: computed(() => book.now.value.sex),
    chooseSex(sex) {
      const work = book.now.peek()
      if (sex === work.sex || !mayRecord()) return
      if (hasOpenWork()) return say('bad', '当前项目还有未核对提交、计时或未登记成绩，暂不能切换性别')
      if (!book.add(withSex({ ...work, selected: '' }, sex, exam.projects))) say('bad', NOT_KEPT)
    },
    chooseProject({ project_id: projectId }) {
      const work = book.now.peek()
      if (projectId === work.projectId || !mayRecord()) return
      if (stopwatchOpen()) return say('bad', '先结束计时再切换项目；已登记成绩会保留')
      if (!book.change({ ...work, projectId })) say('bad', '提交状态待保存或核对，暂不能切换项目')
    },
    returnTo({ project_id: projectId, gender }) {
      const work = book.now.peek()
      if (projectId !== work.projectId)
        book.add({ ...work, projectId, sex: sexOf(gender) ?? work.sex, selected: '' })
    },
  }
}
