import type { ClassRoster } from '../../../recording/class-roster.ts'
import type { TestTask } from '../../../score-entry/test-task/rules.ts'
import { startedAt } from '../../../score-page/run/way-back.ts'
import type { OpenTiming } from '../../../timing/stopwatch/record.ts'
import { type Chosen, runPid } from '../work/book.ts'

/** What a timing of this page is for. */
export interface TimedItem extends Chosen {
  roster: ClassRoster
  task: TestTask | undefined
}

export function stopwatchSource(timed: TimedItem): string {
  const { classId, className } = timed.roster
  return JSON.stringify([classId || className, className, timed.task?.task_id ?? '', runPid(timed)])
}

/** Earlier versions named exam and item alone: such a timing goes on where it was started, and nowhere else. */
export function stopwatchKey(timed: TimedItem, open: OpenTiming | undefined, address: URL): string {
  const earlier = `final-run:${runPid(timed)}`
  const isOurs = open?.key === earlier && !open.businessContext && startedAt(open, address, ['c', 'cid', 't'])
  return isOurs ? earlier : `final-run:${stopwatchSource(timed)}`
}
