/*
 * Builds and submits the messages that strike out scores already booked. A void is a new record
 * with a number of its own from the outbox, and it names its targets by score or by student. Class
 * tests strike one score and fill gaps in the request from the phone's stored record; fitness and
 * final strike a list of marks within a batch. Missing essentials throw before submit is called,
 * so nothing incomplete is handed on.
 */
import { HubError } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import type { ClassscoreChange, StudentMark } from '../../mhub-api.ts'
import type { Payload, SubmitResult } from '../../records.ts'

type Deps = Pick<HubServices, 'outbox' | 'submission'>

/** Asks the computer to stop counting a booked class-test score. */
export async function voidClassscore(
  hub: Deps,
  qid: string,
  change: ClassscoreChange | undefined,
): Promise<SubmitResult> {
  if (!/^[A-Za-z0-9._:%-]{1,160}$/.test(qid)) throw new HubError('记录编号无效')
  // The record may be gone from the phone. Then the request itself has to supply the target, the
  // student and the score.
  const item = hub.outbox.find(qid)
  const data = item?.type === 'classscore' ? item.data : undefined
  const scores = Array.isArray(data?.['scores']) ? (data['scores'] as Payload[]) : []
  // Falls back to the first score when no name matches, which suits a record holding a single
  // student.
  const row = scores.find(({ name }) => name === change?.student_name) ?? scores[0]
  // The request's own target goes first, then the stored submission_id. The given qid counts just
  // when the phone holds a class-test record under it.
  const target = change?.target_qid || data?.['submission_id'] || (data && qid)
  const student = change?.student_uid || row?.['student_uid']
  // Picks the first number and not the first truthy value, so a score of 0 is kept: base_raw
  // missing and a row score of 0 give 0.
  const raw = [change?.base_raw, row?.['score'], scores[0]?.['score']].find(
    (score) => typeof score === 'number',
  )
  // The score is compared with undefined for the same reason; a plain truth test would turn away a
  // 0.
  if (!target || !student || raw === undefined) {
    throw new HubError('缺少原成绩信息，请在原电脑核对后再作废')
  }
  const { date, projectName, unit } = change ?? {}
  // These come from the request alone and are not filled in from the stored record.
  if (!date || !projectName || !unit) throw new HubError('缺少原测试信息，请在原电脑核对后再作废')
  return hub.submission.submit('classscore', {
    className: change?.className ?? '',
    classId: change?.classId ?? '',
    peClassId: change?.peClassId ?? '',
    date,
    projectName,
    unit,
    submission_id: hub.outbox.newId(),
    void_score: {
      target_qid: target,
      student_uid: student,
      base_revision: Number.isInteger(change?.base_revision) ? change?.base_revision : 0,
      base_raw: raw,
      reason: change?.reason || 'teacher-void',
    },
  })
}

/**
 * Only the batch is required; className and project become empty texts when left out.
 */
interface FitnessVoidContext {
  batchId: string
  className?: string
  project?: string
}

export async function voidFitness(
  hub: Deps,
  marks: readonly StudentMark[],
  context: FitnessVoidContext,
): Promise<SubmitResult> {
  // Async, so a refusal thrown while the message is built reaches the caller as a rejected
  // promise, not as a direct throw.
  return hub.submission.submit('fitness', fitnessVoid(marks, context, hub.outbox.newId()))
}

/** The message that asks the computer to stop counting these students' fitness results. */
export function fitnessVoid(
  marks: readonly StudentMark[],
  { batchId, className = '', project = '' }: FitnessVoidContext,
  submissionId: string,
): Payload {
  const chosen = requireMarks(marks)
  if (!batchId) throw new HubError('缺少体测批次编号')
  // A mark without its own class_text takes the className of the whole message, so a selection
  // across classes can still name each student's class.
  return {
    batch_id: batchId,
    className,
    project,
    submission_id: submissionId,
    void_marks: chosen.map(({ student_uid = '', name = '', class_text }) => ({
      student_uid,
      name,
      class_text: class_text || className,
    })),
  }
}

export async function voidFinal(
  hub: Deps,
  marks: readonly StudentMark[],
  exam: { batchId: string; batchName?: string },
): Promise<SubmitResult> {
  return hub.submission.submit('final', finalVoidPayload(marks, exam, hub.outbox.newId()))
}

/** The same message, for a page that keeps it under a number of its own first. */
export function finalVoidPayload(
  marks: readonly StudentMark[],
  { batchId, batchName = '' }: { batchId: string; batchName?: string },
  submissionId: string,
): Payload {
  const chosen = requireMarks(marks)
  if (!batchId) throw new HubError('缺少期末批次编号')
  // Unlike the fitness message, this one writes batchId in camel case, carries no class and gives
  // a fixed reason with each mark.
  return {
    batchId: String(batchId),
    batchName,
    submission_id: submissionId,
    void_marks: chosen.map(({ student_uid = '', name = '' }) => ({
      student_uid,
      name,
      reason: 'phone-void',
    })),
  }
}

function requireMarks(marks: readonly StudentMark[]): StudentMark[] {
  // A student_uid or a name is enough. Marks with neither are dropped silently, and an error
  // follows when none are left, so an empty void is not sent.
  const chosen = marks.filter(({ student_uid, name }) => student_uid || name)
  if (chosen.length === 0) throw new HubError('没有选中要删除的学生成绩')
  return chosen
}
