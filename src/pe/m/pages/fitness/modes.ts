import type { Desk } from './desk.ts'
import { isOneMinuteRope } from './opening/projects.ts'
import { NOT_KEPT, type Sheet } from './work/sheet.ts'
import { hasInput, NOBODYS_TURN } from './work/work.ts'

/** Whether the student or the result comes first. */
export interface EntryModes {
  /** Sets the mode in which an item opens. */
  open(sheet: Sheet): void
  /** The teacher's own choice. Once it was against the stopwatch, no other timed item brings that back by itself. */
  choose(sheet: Sheet, timingMode: boolean): void
}

export function createModes({ timing, timingMode, refuse }: Desk): EntryModes {
  let prefersSingle = false
  const needsTiming = ({ rows }: Sheet) => !!timing.peek() || rows.peek().some(({ assigned }) => !assigned)

  return {
    open(sheet) {
      const { project, work } = sheet
      // A retest without a chosen student ended when the teacher turned to another item.
      const { retestKey, manualStudentKey } = work.peek()
      if (retestKey && retestKey !== manualStudentKey) sheet.change({ retestKey: '' }, NOT_KEPT)
      if (isOneMinuteRope(project)) timingMode.value = false
      else if (needsTiming(sheet)) timingMode.value = true
      else if (manualStudentKey) {
        timingMode.value = false
        prefersSingle ||= project.timing
      } else if (project.timing && !prefersSingle) timingMode.value = true
    },
    choose(sheet, wanted) {
      const work = sheet.work.peek()
      if (wanted === timingMode.peek()) return
      if (!wanted && needsTiming(sheet))
        return void refuse('还有计时或未选学生的成绩，请先结束计时并逐条处理')
      if (work.manualStudentKey && hasInput(work)) {
        return void refuse('请先保存或清除当前学生的成绩，再切换计时模式')
      }
      const nobodysTurn = { ...NOBODYS_TURN, retestKey: wanted ? work.retestKey : '' }
      const hasTurn = work.manualStudentKey !== '' || work.retestKey !== ''
      if (hasTurn && !sheet.change(nobodysTurn, NOT_KEPT)) return
      timingMode.value = wanted
      prefersSingle = !wanted
    },
  }
}
