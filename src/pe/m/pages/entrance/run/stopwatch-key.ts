import type { EntranceProject } from '../../../../entrance/standard.ts'
import { isSamePage } from '../../../score-page/run/way-back.ts'
import type { OpenTiming } from '../../../timing/stopwatch/record.ts'
import type { Exam } from '../opening/exam.ts'

const PREFIX = 'entrance-run:'

/** What a timing is for: it is never taken over by another class, task or project. */
export function timingSource({ roster, task }: Exam, { project_id }: EntranceProject): string {
  return JSON.stringify([
    roster.classId || roster.className,
    roster.className,
    task?.task_id ?? '',
    project_id,
  ])
}

/** Earlier versions named the project alone: such a timing goes on where it was started, and nowhere else. */
export function timingKey(exam: Exam, project: EntranceProject, open: OpenTiming | undefined, address: URL) {
  const earlier = PREFIX + project.project_id
  const isOurs =
    open?.key === earlier && !open.businessContext && isSamePage(open.origin, address, ['c', 'cid', 't'])
  return isOurs ? earlier : PREFIX + timingSource(exam, project)
}
