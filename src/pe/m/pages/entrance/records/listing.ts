import type { EntranceProject } from '../../../../entrance/standard.ts'
import type { HubConfig } from '../../../hub/records.ts'
import type { Verdict } from '../../../recording/sending/receipts.ts'
import type { ScoreListRecord } from '../../../score-entry/list/score-list.tsx'
import { statusLabels } from '../../../score-entry/list/status.ts'
import type { ScoreListSummary } from '../../../score-entry/list/summary.ts'
import type { ScoreReadbackContext } from '../../../score-entry/readback/merge.ts'
import { shownValue } from '../entry/results.ts'
import type { Exam } from '../opening/exam.ts'
import { distinctName, type Pupil, sexOf } from '../work/pupils.ts'
import type { Attempt } from '../work/state.ts'

/** A large class, with some second attempts. */
export const LISTED_AT_ONCE = 60

/** A record that an old draft holds without its number was never known to have left the phone. */
export const statusText = ({ qid }: Attempt, verdict: Verdict): string =>
  statusLabels[qid ? verdict : 'local']

/** Without a name: the roster's is shown. */
export function listRecord(attempt: Attempt, project: EntranceProject, state: Verdict): ScoreListRecord {
  const { student_uid, name } = attempt.record
  const { text, unit } = shownValue(attempt.record, project)
  return {
    studentUid: student_uid || name,
    raw: text,
    unit,
    state,
    statusText: statusText(attempt, state),
  }
}

/** Whether the class's counts wait for a result of this student. */
export function isExpected(pupil: Pupil | undefined, project: EntranceProject | undefined): boolean {
  return !!pupil?.certain && !!project && (!sexOf(project.gender) || pupil.sex === project.gender)
}

/** Counts students, not attempts. */
export function summaryOf(
  records: readonly Pick<ScoreListRecord, 'studentUid' | 'state'>[],
  expected: readonly Pupil[],
): ScoreListSummary {
  const having = (counts: (state: ScoreListRecord['state']) => boolean) =>
    new Set(records.filter(({ state }) => counts(state)).map(({ studentUid }) => studentUid))
  const recorded = having(() => true)
  const entered = expected.filter(({ refKey }) => recorded.has(refKey)).length
  return {
    entered,
    remaining: expected.length - entered,
    queued: having((state) => state === 'queued' || state === 'local').size,
    unsettled: having((state) => state !== 'committed').size,
  }
}

/** Which of the computer's scores belong beside the page's. */
export function readbackContext(
  { roster, pupils, task }: Exam,
  config: HubConfig,
  project: EntranceProject | undefined,
): ScoreReadbackContext {
  return {
    domain: 'entrance',
    classId: roster.classId,
    batchId: task?.batchId,
    project: project?.project_id ?? '',
    projectLabel: project?.name,
    unit: project?.unit,
    students: pupils.all.map((pupil) => ({ student_uid: pupil.refKey, name: distinctName(pupil) })),
    owner: config.owner,
    local: config.__local === true,
  }
}
