import { fieldsOf, mapsIn, textOf } from '../../../../../kit/plain-data.ts'
import type { PE_FITNESS_TASK } from '../../../../fitness-task/fitness-task.ts'
import type { HubConfig, Payload, StudentRow } from '../../../hub/records.ts'
import { openTasks, type TestTask } from '../../../score-entry/test-task/rules.ts'
import { computerBatches, dayBatchId } from './batches.ts'
import type { FitnessProject } from './projects.ts'

/** A test that the computer asks for. */
export interface PageTask {
  task_id: string
  title: string
  batch_id: string
  batch: Payload
  classId: string
  class_text: string
  grade: unknown
  items: string[]
  group_size: number
  created_at: string
  /** Of a published test task, which also fixes who takes part and under which rules. */
  __contract?: TestTask
}

export interface TaskBatchBinding {
  batchId: string
  batchNew: boolean
  round: string
}

/** The tasks of the computer's older task list. */
export function normalizeTasks(config: HubConfig | null | undefined): PageTask[] {
  return mapsIn(config?.['fitnessTasks'])
    .filter((entry) => entry['task_id'] && Array.isArray(entry['items']))
    .map(readTask)
}

/** The published fitness tasks, then the older ones. An id that the published list names is that list's alone. */
export function pageTasks(config: HubConfig): PageTask[] {
  const named = mapsIn(config['testTasks']).map((entry) => entry['task_id'])
  const published = openTasks({ owner: config.owner, testTasks: config['testTasks'] })
    .filter(
      ({ domain, task_id }) => domain === 'fitness' && named.filter((id) => id === task_id).length === 1,
    )
    .map((contract) => ({
      ...readTask({ ...contract, batch: {}, batch_id: contract.batchId }),
      items: contract.projects.map(({ key }) => key),
      __contract: contract,
    }))
  return [...published, ...normalizeTasks(config).filter(({ task_id }) => !named.includes(task_id))]
}

export function findTask(tasks: readonly PageTask[], id: unknown): PageTask | null {
  return id ? (tasks.find(({ task_id }) => task_id === String(id)) ?? null) : null
}

/** The items that suit the grade, in the page's order. */
export function selfSelectProjects(
  projects: readonly FitnessProject[],
  grade: unknown,
  core?: Partial<Pick<typeof PE_FITNESS_TASK, 'candidateItems'>> | null,
): FitnessProject[] {
  const keys = core?.candidateItems?.(grade).map(({ key }) => key) ?? []
  return projects.filter(({ k }) => keys.includes(k))
}

/** The task's items in its own order, also those that the phone does not know. */
export function taskProjects(
  { items }: Pick<PageTask, 'items'>,
  projects: readonly FitnessProject[],
): FitnessProject[] {
  const unknown = (k: string) => ({ k, name: '现场成绩', unit: '', dec: 2, timing: false, unknown: true })
  return items.map((key) => projects.find(({ k }) => k === key) ?? unknown(key))
}

/** The task's class and its students. A task that is bound to a class never widens to the whole school. */
export function resolveTaskClass(
  { classId, class_text }: Pick<PageTask, 'classId' | 'class_text'>,
  all: readonly StudentRow[],
  fallback = '',
): { cls: string; students: StudentRow[] } {
  const isUnbound = !classId && !class_text
  const byId = all.filter((row) => classId && row.classId === classId)
  const byName = all.filter((row) =>
    isUnbound
      ? !fallback || (row.className || row.classId) === fallback
      : class_text && row.className === class_text,
  )
  const students = byId.length > 0 ? byId : byName
  return { cls: class_text || students[0]?.className || fallback, students }
}

/** Where the task's results go: to the computer's batch, or to the phone's batch of the day. */
export function resolveBatch(
  { batch_id, batch }: Pick<PageTask, 'batch_id' | 'batch'>,
  config: HubConfig,
  today: string,
): TaskBatchBinding {
  const round = textOf(batch['round'])
  if (!batch_id) return { batchId: dayBatchId(today), batchNew: true, round: round || '手机登记' }
  const listed = computerBatches(config).filter(({ id }) => id === batch_id)
  return { batchId: batch_id, batchNew: false, round: listed.at(-1)?.round || round || '测试' }
}

/** A task's draft never mixes with that of the same test done without it. */
export const draftIdFor = (base: string, taskId?: string): string => (taskId ? `${base}:t:${taskId}` : base)

export function injectTaskId<Data extends object>(payload: Data, taskId?: unknown): Data {
  return taskId ? { ...payload, task_id: String(taskId) } : payload
}

function readTask(entry: Payload): PageTask {
  const { items, batch } = entry
  const size = Number(entry['group_size'])
  return {
    task_id: textOf(entry['task_id']),
    title: textOf(entry['title']) || '体测任务',
    batch_id: textOf(entry['batch_id']),
    batch: fieldsOf(batch),
    classId: textOf(entry['classId']),
    class_text: textOf(entry['class_text']),
    grade: entry['grade'] ?? '',
    items: Array.isArray(items) ? items.filter((key) => typeof key === 'string' && key) : [],
    group_size: size > 0 ? Math.floor(size) : 0,
    created_at: textOf(entry['created_at']),
  }
}
