import { textOf } from '../../../../kit/plain-data.ts'

/** One test that the teacher set up on the computer: fixed projects, fixed participants, one set of rules. */
export interface TestTask {
  version: 1
  domain: TaskDomain
  status: 'open'
  task_id: string
  revision: number
  ruleFingerprint: string
  /** The batch of the computer's books that its results belong to. */
  batchId: string
  /** For tests of a class. */
  classId?: string
  /** For tests of a team on one day. */
  teamId?: string
  date?: string
  owner: { accountId: string; workspaceId: string }
  projects: TaskProject[]
  participants: TaskParticipant[]
  [more: string]: unknown
}

export type TaskDomain = 'fitness' | 'entrance' | 'final' | 'team_record'

export interface TaskProject {
  key: string
  name: string
  unit: string
  inputKind: string
  [more: string]: unknown
}

export interface TaskParticipant {
  id: string | number
  name: string
  gender?: unknown
  grade?: unknown
}

/** What is read of the configuration. */
export interface TaskSource {
  owner?: { accountId: string; workspaceId: string } | undefined
  testTasks?: unknown
}

/** A row of a class or, with `member_id`, of a team. */
export interface TaskRosterRow {
  member_id?: unknown
  student_uid?: unknown
  id?: unknown
  name?: unknown
  gender?: unknown
  sex?: unknown
  grade?: unknown
}

const DOMAINS: readonly unknown[] = ['fitness', 'entrance', 'final', 'team_record']

/** The units in which results of a kind can be given. */
const UNITS: Readonly<Record<string, readonly string[]>> = {
  time: ['秒', '分.秒', 's', 'minsec'],
  count: ['次', 'count'],
  distance: ['米', '厘米', 'm', 'cm'],
  height: ['米', '厘米', 'm', 'cm'],
  volume: ['毫升', 'ml'],
  weight: ['千克', '公斤', 'kg'],
  score: ['分', 'score', ''],
  grade: ['等级', '级', 'grade', ''],
}

/** The student's id, which some lists write with a prefix. */
export function participantId(value: unknown): string {
  return textOf(value).replace(/^roster:/, '')
}

/** The tasks that can be worked on, as the computer published them. */
export function openTasks(config: TaskSource | null | undefined): TestTask[] {
  const tasks: unknown[] = Array.isArray(config?.testTasks) ? config.testTasks : []
  return tasks.filter((task): task is TestTask => isTask(task, config?.owner))
}

/**
 * The rows of exactly the task's participants, in roster order. Nothing when roster and task disagree on anybody:
 * a result could end up with the wrong student.
 */
export function taskRows<Row extends TaskRosterRow>(
  task: TestTask | null | undefined,
  rows: readonly Row[],
  ofTeam = false,
): readonly Row[] | null {
  if (!task) return rows
  const participants = new Map(task.participants.map((one) => [participantId(one.id), one]))
  const idOf = (row: Row) => participantId(ofTeam ? row.member_id : row.student_uid || row.id)
  const fits = (row: Row) => {
    const one = participants.get(idOf(row))
    if (textOf(one?.name) !== textOf(row.name)) return false
    return (
      ofTeam ||
      (textOf(one?.gender) === textOf(row.gender || row.sex) && textOf(one?.grade) === textOf(row.grade))
    )
  }
  const selected = rows.filter((row) => participants.has(idOf(row)))
  const isWhole =
    new Set(selected.map(idOf)).size === participants.size && selected.length === participants.size
  return isWhole && selected.every(fits) ? selected : null
}

function isTask(value: unknown, owner: TaskSource['owner']): boolean {
  const task = value as Partial<TestTask> | null
  if (task?.version !== 1 || task.status !== 'open' || !DOMAINS.includes(task.domain)) return false
  const place = task.domain === 'team_record' ? [task.teamId, task.date] : [task.classId]
  const isOurs =
    !!task.owner?.accountId &&
    !!task.owner.workspaceId &&
    task.owner.accountId === owner?.accountId &&
    task.owner.workspaceId === owner.workspaceId
  return (
    isOurs &&
    [task.task_id, task.ruleFingerprint, task.batchId, ...place].every(isText) &&
    Number.isInteger(task.revision) &&
    Number(task.revision) > 0 &&
    areDistinct(task.projects, isProject, ({ key }) => key) &&
    areDistinct(task.participants, isParticipant, ({ id }) => participantId(id))
  )
}

/** A list with at least one member, all of them valid and none twice. */
function areDistinct<T>(list: unknown, isValid: (one: T) => boolean, keyOf: (one: T) => string): boolean {
  if (!Array.isArray(list) || list.length === 0) return false
  return list.every((one) => one && isValid(one)) && new Set(list.map(keyOf)).size === list.length
}

const isProject = ({ key, name, unit, inputKind }: TaskProject) =>
  isText(key) && isText(name) && Object.hasOwn(UNITS, inputKind) && !!UNITS[inputKind]?.includes(unit)

const isParticipant = ({ id, name }: TaskParticipant) => !!participantId(id) && isText(name)

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''
