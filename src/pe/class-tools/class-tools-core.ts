import { publish } from '../../kit/publish.ts'
import { draw, groups, pick, shuffle } from './draws.ts'
import { TASK_CATEGORIES, TASKS, task, taskCategoryKeys, taskPool } from './movement-tasks.ts'
import { numbers, roster, sameRoster } from './participants.ts'

/** The rules by which phone and computer deal groups, pick students and draw activities. */
export const ClassToolsCore = publish('ClassToolsCore', {
  roster,
  numbers,
  shuffle,
  groups,
  pick,
  draw,
  sameRoster,
  taskCategoryKeys,
  taskPool,
  task,
  TASKS,
  TASK_CATEGORIES,
})
