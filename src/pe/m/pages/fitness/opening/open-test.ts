/*
 * Decides from the hub's data and the page address what is tested, in which class and grade, or
 * why the page cannot open. An address with a task takes items and grade from the task; otherwise
 * the class comes from the address and its grade from the roster and class data. Both ways end in
 * a `FitnessTest` whose pupils and identity text come from `classOf`. Each obstacle returns early
 * as a state of its own, so an open test has passed all checks of its path.
 */
import { PE_FITNESS_TASK } from '../../../../fitness-task/fitness-task.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { type ClassRoster, readClassAddress } from '../../../recording/class/roster.ts'
import { type BlockedKind, classEntries, findClass } from '../../../score-entry/class-scope/score-classes.ts'
import type { TestTask } from '../../../score-entry/test-task/rules.ts'
import { openScoreClass, type ScoreOpening } from '../../../score-page/opening.ts'
import { computerBatches } from './batches.ts'
import { gradeNumber, resolveClassGrade } from './grades.ts'
import { type FitnessProject, PROJECTS } from './projects.ts'
import { type Pupil, pupilsOf, rosterIdentityText } from './pupils.ts'
import { findTask, type PageTask, pageTasks, selfSelectProjects, taskProjects } from './tasks.ts'

/** Who is tested in what. It stands for as long as the page does. */
export interface FitnessTest {
  config: HubConfig
  roster: ClassRoster
  pupils: readonly Pupil[]
  /** What is wrong with the roster; empty when every student can be told from the others. */
  identityText: string
  task: PageTask | undefined
  /** Only a task can be without one. */
  grade: number | null
  gradeSource: string
  projects: readonly FitnessProject[]
}

export type FitnessOpening =
  | { state: 'open'; test: FitnessTest }
  | { state: 'task-blocked' }
  | { state: 'class-blocked'; kind: BlockedKind }
  | { state: 'no-grade'; roster: ClassRoster; conflict: boolean }

/** Decides on task, class, grade and items. `pickedGrade` counts only where nothing tells the grade. */
export function openTest(config: HubConfig, address: URL, pickedGrade?: number): FitnessOpening {
  const id = address.searchParams.get('task')
  // Only a missing parameter means free choice; an empty one is still looked up as a task.
  if (id === null) return openSelfChosen(config, address, pickedGrade)
  const task = findTask(pageTasks(config), id)
  if (!task || (task.__contract && !canBeRecorded(task.__contract, config))) return { state: 'task-blocked' }
  const opened = openTaskClass(config, address, task)
  if (opened.state !== 'open') return opened
  const { roster } = opened
  // The class may have been found by its name, so under a contract its id must still be the
  // task's.
  if (task.__contract && roster.classId !== task.classId) return { state: 'task-blocked' }
  // The picked grade plays no part under a task, and a task grade that cannot be read stays null.
  const plan = {
    task,
    grade: gradeNumber(task.grade),
    gradeSource: '',
    projects: taskProjects(task, PROJECTS),
  }
  return { state: 'open', test: { ...classOf(config, roster), ...plan } }
}

function openSelfChosen(config: HubConfig, address: URL, pickedGrade: number | undefined): FitnessOpening {
  const opened = openScoreClass(config, readClassAddress(address))
  if (opened.state !== 'open') return opened
  const { roster } = opened
  if (roster.students.length === 0) return { state: 'class-blocked', kind: 'no-roster' }
  const found = resolveClassGrade(config, roster.className, roster.students)
  // A pick fills in for an unknown grade but does not settle a conflict: there `found.grade` is
  // null, and the page reports `no-grade` again.
  const grade = found.reason === 'unknown' ? pickedGrade : found.grade
  if (!grade) return { state: 'no-grade', roster, conflict: found.reason === 'conflict' }
  const projects = selfSelectProjects(PROJECTS, grade, PE_FITNESS_TASK)
  // The source is empty only when the grade was unknown, which here means that the teacher picked
  // it.
  const plan = { task: undefined, grade, gradeSource: found.source || '本次手动选择', projects }
  return { state: 'open', test: { ...classOf(config, roster), ...plan } }
}

function openTaskClass(config: HubConfig, address: URL, task: PageTask): ScoreOpening {
  const asked = readClassAddress(address)
  const open = (className: string, classId: string) =>
    openScoreClass(config, { className, classId }, task.__contract)
  // The task's own class comes before that of the address: first by its text, then by its id. The
  // address supplies an id only where the task has none.
  if (task.class_text) return open(task.class_text, task.classId || asked.classId)
  if (task.classId) {
    const named = findClass(classEntries(config), '', task.classId)
    // An id that finds no class blocks the page rather than falling back to the address.
    return named ? open(named.name, named.id) : { state: 'class-blocked', kind: 'ambiguous', task: undefined }
  }
  if (asked.className) return open(asked.className, asked.classId)
  // Neither task nor address names a class, so all students of the config are taken, under the
  // first one's class name, or an empty name if there are none.
  const students = config.students ?? []
  const className = students[0]?.className ?? ''
  return {
    state: 'open',
    roster: { className, classId: '', key: className, students, unassigned: 0 },
    task: undefined,
  }
}

/** The phone measures each of its items as the computer expects, and the computer lists its batch. */
function canBeRecorded({ projects, batchId }: TestTask, config: HubConfig): boolean {
  // Key, unit and kind of input must all match the same item; one item of the task without such a
  // match blocks the whole task.
  const known = projects.every(({ key, unit, inputKind }) =>
    PROJECTS.some((own) => own.k === key && own.unit === unit && own.timing === (inputKind === 'time')),
  )
  // Locked batches are in this list too, so a lock alone does not block the task here.
  return known && computerBatches(config).some(({ id }) => id === batchId)
}

function classOf(config: HubConfig, roster: ClassRoster) {
  const pupils = pupilsOf(roster.students, roster.className)
  return { config, roster, pupils, identityText: rosterIdentityText(pupils) }
}
