import { publish } from '../../../../../kit/publish.ts'
import { PE_ENTRY_PICKER } from '../../../score-entry/controls/entry-picker.ts'
import { gradeNumber, resolveClassGrade } from './grades.ts'
import {
  draftIdFor,
  findTask,
  injectTaskId,
  normalizeTasks,
  resolveBatch,
  resolveTaskClass,
  selfSelectProjects,
  taskProjects,
} from './tasks.ts'
import { compareStudents, createTestOrder, nextPendingAssign } from './test-order.ts'

/** What a fitness test shows and binds, with a task of the computer or without. It needs no screen. */
export const PE_FITNESS_TASK_MODE = publish('PE_FITNESS_TASK_MODE', {
  normalizeTasks,
  findTask,
  gradeNumber,
  resolveClassGrade,
  selfSelectProjects,
  resolveTaskClass,
  taskProjects,
  resolveBatch,
  draftIdFor,
  injectTaskId,
  nextPendingAssign,
  compareStudents,
  ...createTestOrder(PE_ENTRY_PICKER),
})
