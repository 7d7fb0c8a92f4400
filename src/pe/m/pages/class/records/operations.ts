import type { OwnerIds, ResubmitOptions } from '../../../hub/records.ts'
import type {
  CancelPayload,
  ClassScoreCancelRequest,
  ClassScoreOperation,
  ClassTestRow,
  Correction,
  ScoreHead,
} from '../test/class-test.ts'
import type { TestItem } from '../test/items.ts'

/** What a score is recorded for, and by whom. */
export interface ScoreContext {
  className: string
  classId: string
  peClassId: string
  date: string
  item: TestItem
  owner: OwnerIds | undefined
}

export function firstScore(
  context: ScoreContext,
  number: ResubmitOptions,
  { student_uid, name }: Pick<ClassTestRow, 'student_uid' | 'name'>,
  score: number,
): ClassScoreOperation {
  const scores = [{ student_uid, name, score }] satisfies [object]
  return { ...number, payload: { ...headOf(context, number), scores }, queued: false }
}

/** Replaces the student's score. `active`: the operations that count so far, the first score at their head. */
export function correctionOf(
  context: ScoreContext,
  number: ResubmitOptions,
  active: readonly [ClassScoreOperation, ...ClassScoreOperation[]],
  raw: number,
): ClassScoreOperation {
  const [original] = active
  const correction: Correction = {
    target_qid: original.qid,
    student_uid: studentOf(original),
    base_revision: active.length - 1,
    base_raw: rawOf(active.at(-1) ?? original),
    raw,
  }
  return { ...number, payload: { ...headOf(context, number), correction }, queued: false }
}

/** Gives up a correction that the computer refused; nothing for a first score, which cannot be given up. */
export function cancellationOf(
  refused: ClassScoreOperation,
  { qid, at }: Pick<ResubmitOptions, 'qid' | 'at'>,
): ClassScoreCancelRequest | undefined {
  if (!('correction' in refused.payload)) return undefined
  // The hub compares the text with the one it builds itself.
  const { correction, ...head } = refused.payload
  const payload: CancelPayload = {
    ...head,
    submission_id: qid,
    cancel_correction: { qid: refused.qid, ...correction },
  }
  return { qid, at, binding: refused.binding, payload, queued: false }
}

/** The result that an operation sets. */
export function rawOf({ payload }: Pick<ClassScoreOperation, 'payload'>): number {
  return 'correction' in payload ? payload.correction.raw : payload.scores[0].score
}

export const isCorrection = ({ payload }: Pick<ClassScoreOperation, 'payload'>): boolean =>
  'correction' in payload

/** The id under which the computer books a score, or a correction. */
export const bookedAs = (qid: string, correction: boolean): string =>
  `classscore${correction ? '-correction' : ''}:${qid}`

function studentOf({ payload }: ClassScoreOperation): string {
  return 'correction' in payload ? payload.correction.student_uid : payload.scores[0].student_uid
}

function headOf(
  { className, classId, peClassId, date, item, owner }: ScoreContext,
  { qid }: ResubmitOptions,
): ScoreHead {
  return {
    className,
    classId,
    peClassId,
    date,
    projectName: item.name,
    unit: item.preset.unit,
    submission_id: qid,
    ...(owner && { owner: { accountId: owner.accountId, workspaceId: owner.workspaceId } }),
  }
}
