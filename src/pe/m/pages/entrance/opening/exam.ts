/*
 * Decides from config, address and standard sources whether a class can be tested, and gathers
 * what the open page needs. The checks run in a fixed order, and the first that fails names the
 * card to show. An exam joins the chosen standard with its identity, the roster, the pupils and
 * the projects that the task leaves.
 */
import { standardFingerprint, standardSnapshotKey } from '../../../../entrance/scoring/identity.ts'
import type { EntranceProject } from '../../../../entrance/standard.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { type ClassRoster, readClassAddress } from '../../../recording/class/roster.ts'
import { type BlockedKind, isPrimaryClassName } from '../../../score-entry/class-scope/score-classes.ts'
import type { TaskProject, TestTask } from '../../../score-entry/test-task/rules.ts'
import { openScorePage } from '../../../score-page/opening.ts'
import { type Pupils, pupilsOf } from '../work/pupils.ts'
import { type ChoiceSources, chooseStandard, type StandardChoice } from './standard-choice.ts'

/** Who is tested in what, and by which table. None of it changes while the page is open. */
export interface Exam extends StandardChoice {
  roster: ClassRoster
  pupils: Pupils
  task: TestTask | undefined
  /** The standard's; under a task, those that it names. */
  projects: readonly EntranceProject[]
  fingerprint: string
  snapshotKey: string
}

export type NoExam =
  | { state: 'primary' }
  | { state: 'class-blocked'; kind: BlockedKind; task: TestTask | undefined }
  | { state: 'task-blocked' }
  | { state: 'no-standard'; choice: StandardChoice; task: TestTask | undefined }

/** Decides what the page of this address works on, or which card it shows instead. Nothing is guessed. */
export function openExam(
  config: HubConfig,
  address: URL,
  sources: ChoiceSources,
): { state: 'open'; exam: Exam } | NoExam {
  // Comes before the score page is opened, so a primary class gets its own card whatever its
  // roster or task would say.
  if (isPrimaryClassName(readClassAddress(address).className)) return { state: 'primary' }
  const opened = openScorePage(config, address, 'entrance')
  if (opened.state !== 'open') return opened
  const { roster, task } = opened

  const choice = chooseStandard(config, sources)
  const { standard } = choice
  // Has to precede the task check: an empty table matches no project, and a task naming one would
  // be reported as blocked instead.
  if (standard.projects.length === 0) return { state: 'no-standard', choice, task }
  const projects = standard.projects.filter((project) => !task || task.projects.some(names(project)))
  // A task opens whole or not at all. If it names two projects and the standard has one of them,
  // the page is blocked, not opened with the one.
  if (task?.projects.some((asked) => !projects.some((project) => names(project)(asked)))) {
    return { state: 'task-blocked' }
  }
  if (roster.students.length === 0) return { state: 'class-blocked', kind: 'no-roster', task }

  // Taken from the whole standard, not from the filtered projects, so a task does not alter the
  // identity.
  const identity = { fingerprint: standardFingerprint(standard), snapshotKey: standardSnapshotKey(standard) }
  return {
    state: 'open',
    exam: { ...choice, ...identity, roster, pupils: pupilsOf(roster.students), task, projects },
  }
}

export function projectOf({ projects }: Pick<Exam, 'projects'>, id: string): EntranceProject | undefined {
  return projects.find(({ project_id }) => project_id === id)
}

/**
 * The unit must agree as well as the key, so a project asked for in another unit counts as absent.
 */
const names =
  ({ project_id, unit }: EntranceProject) =>
  (asked: TaskProject) =>
    asked.key === project_id && asked.unit === unit
