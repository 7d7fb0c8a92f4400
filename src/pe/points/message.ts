import { listOf } from '../../kit/plain-data.ts'

/** Points for one student; 0 for a note on growth. */
export type PointsRow = {
  student_uid: string
  name: string
  rule_id: string
  rule_name: string
  delta: number
  at: string
}

/** Points for a group as a whole, once whatever its size. */
export type PointsGroupRow = {
  /** `hub-group-` and 6 to 96 letters, digits, `_` or `-`. */
  point_id: string
  group_id: string
  group_name: string
  member_uids: string[]
  rule_id: string
  rule_name: string
  delta: number
  at: string
}

/** A tap or an award of the points page, or the rows of one sentence. */
export type PointsBatch = {
  className: string
  classId: string
  /** From the points page only, like `groupRows`. */
  peClassId?: string
  date: string
  /** 4 to 96 letters, digits, `_` or `-`. The ids of the rows derive from it, so a resend books nothing twice. */
  sid: string
  rows: PointsRow[]
  groupRows?: PointsGroupRow[]
}

/** Takes a sentence back. To the computer it is a batch like any other, not linked to the one it counters. */
export type PointsCounter = PointsBatch & {
  original_qid: string
  original_business_id: string
}

/** Takes back a committed batch of one row, whose class and date it repeats. */
export type PointsReversal = Omit<PointsBatch, 'rows' | 'groupRows'> & {
  reversal: {
    originalSid: string
    originalQid: string
    originalPointId: string
    scope: PointsScope
    originalPayload: PointsBatch
    /** When the teacher asked for it, exactly as `toISOString` writes it. */
    at: string
  }
}

export type PointsScope = 'per_student' | 'class_collective'

/** The id under which the computer books a student's row of a batch. */
export function personalPointId(sid: string, place: number): string {
  return `hub-${sid}-${place}`
}

export function rowCount({ rows, groupRows }: PointsBatch): number {
  return listOf(rows).length + listOf(groupRows).length
}

/** What a reversal says of itself, and of the batch that it takes back. */
export interface ReversedBatch {
  sid: string
  originalSid: string
  originalQid: string
  at: string
}

/** Made of these alone, so that every resend is the same message. */
export function reversePayload(
  { sid, originalSid, originalQid, at }: ReversedBatch,
  originalPayload: PointsBatch,
): PointsReversal {
  if (rowCount(originalPayload) !== 1) throw new Error('撤销所指原积分不止一笔，请到原电脑核对')
  const { className, classId, peClassId = '', date, groupRows } = originalPayload
  const [award] = listOf(groupRows)
  return {
    className,
    classId,
    peClassId,
    date,
    sid,
    reversal: {
      originalSid,
      originalQid,
      originalPointId: award ? award.point_id : personalPointId(originalSid, 0),
      scope: award ? 'class_collective' : 'per_student',
      originalPayload,
      at,
    },
  }
}
