import type { HubConfig } from '../hub/records.ts'
import {
  type ClassAddress,
  type ClassRoster,
  findRoster,
  readClassAddress,
} from '../recording/class/roster.ts'
import { type BlockedKind, blockedKind } from '../score-entry/class-scope/score-classes.ts'
import { openTasks, type TestTask, taskRows } from '../score-entry/test-task/rules.ts'

/** The pages that take scores for a roster class. They know neither PE classes nor lessons. */
export type ScoreDomain = 'fitness' | 'entrance' | 'final'

export type ScoreOpening =
  /** Under a task, the roster holds its participants alone. A class that is named without its id may be empty. */
  | { state: 'open'; roster: ClassRoster; task: TestTask | undefined }
  /** For `ClassBlocked`. `task`: the task itself is in order. */
  | { state: 'class-blocked'; kind: BlockedKind; task: TestTask | undefined }
  /** For `TaskBlocked`. */
  | { state: 'task-blocked' }

/** Decides for which class, and under which test task of the computer, the page of this address works. */
export function openScorePage(config: HubConfig, address: URL, domain: ScoreDomain): ScoreOpening {
  const asked = readClassAddress(address)
  const id = address.searchParams.get('task')
  if (id === null) return openScoreClass(config, asked)
  const task = openTasks(config).find((one) => one.task_id === id && one.domain === domain)
  const isForClass = task?.classId === asked.classId && String(task['class_text'] ?? '') === asked.className
  return isForClass ? openScoreClass(config, asked, task) : { state: 'task-blocked' }
}

/** The same for a page that has found its task, and the class that it names, by rules of its own. */
export function openScoreClass(
  config: HubConfig,
  asked: Pick<ClassAddress, 'className' | 'classId'>,
  task?: TestTask,
): ScoreOpening {
  const { className, classId } = asked
  const roster = config.ok === true ? findRoster(config, asked) : undefined
  if (!roster || (classId && roster.students.length === 0)) {
    const kind = blockedKind(config, className, classId, className ? 'ambiguous' : 'no-class')
    return { state: 'class-blocked', kind, task }
  }
  const students = taskRows(task, roster.students)
  if (!students) return { state: 'task-blocked' }
  return { state: 'open', roster: { ...roster, students: [...students] }, task }
}
