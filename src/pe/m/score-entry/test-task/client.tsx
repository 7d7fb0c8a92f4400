import { render } from 'preact'
import { publish, published } from '../../../../kit/publish.ts'
import { markup } from '../../../../kit/ui/markup.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { TASK_BLOCKED } from '../selection/blocked.ts'
import { EmptyStateCard } from '../selection/card.tsx'
import {
  openTasks,
  participantId,
  type TaskDomain,
  type TaskSource,
  type TestTask,
  taskRows,
} from './rules.ts'

/** Tests that were set up on the computer: the phone reads them and marks its records with them. */
export const PE_TEST_TASK_CLIENT = publish(
  'PE_TEST_TASK_CLIENT',
  Object.freeze({
    uid: participantId,
    list: openTasks,
    get: (config: TaskSource | null | undefined, id: unknown, domain: TaskDomain): TestTask | null =>
      openTasks(config).find((task) => task.task_id === id && task.domain === domain) ?? null,
    participants: taskRows,
    project: (task: TestTask | null | undefined, key: string, unit?: string): boolean =>
      !!task?.projects.some(
        (project) => project.key === key && (unit === undefined || project.unit === unit),
      ),
    /** The payload with the task and the rules under which its results were taken. */
    decorate<Payload extends object>(task: TestTask | null | undefined, payload: Payload) {
      if (!task) return payload
      return {
        ...payload,
        task_id: task.task_id,
        task_revision: task.revision,
        task_rule_fingerprint: task.ruleFingerprint,
      }
    },
    /** Stands in the page's place when its task cannot be gone on with. Drafts and records stay as they are. */
    blocked(element: HTMLElement, kind: string): void {
      const hub = published<Pick<MHub, 'shell' | 'mountChrome' | 'showState'>>('MHUB')
      const card = markup(<EmptyStateCard {...TASK_BLOCKED} />)
      render(null, element)
      element.innerHTML = hub?.shell(kind, '成绩登记', card) ?? card
      hub?.mountChrome()
      hub?.showState('任务待核对', 'warn')
    },
  }),
)
