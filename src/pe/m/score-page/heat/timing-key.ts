import type { ClassRoster } from '../../recording/class/roster.ts'
import type { TestTask } from '../../score-entry/test-task/rules.ts'
import type { OpenTiming } from '../../timing/stopwatch/record.ts'
import { isSamePage } from '../../timing/stopwatch/way-back.ts'

/** What a timing of an exam page is for: it is never taken over by another class, task or project. */
export interface Timed {
  domain: 'entrance' | 'final'
  roster: ClassRoster
  task: TestTask | undefined
  /** Names the project among all of its page. */
  pid: string
}

export function timingSource({ roster: { classId, className }, task, pid }: Timed): string {
  return JSON.stringify([classId || className, className, task?.task_id ?? '', pid])
}

/** Earlier versions named the project alone: such a timing goes on where it was started, and nowhere else. */
export function timingKey(timed: Timed, open: OpenTiming | undefined, address: URL): string {
  const prefix = `${timed.domain}-run:`
  const isEarlier =
    open?.key === prefix + timed.pid &&
    !open.businessContext &&
    isSamePage(open.origin, address, ['c', 'cid', 't'])
  return prefix + (isEarlier ? timed.pid : timingSource(timed))
}

/** Whether the teacher's open timing is for this. */
export const isTimingOf = (timed: Timed, open: OpenTiming | undefined, address: URL): boolean =>
  open !== undefined && open.key === timingKey(timed, open, address)
