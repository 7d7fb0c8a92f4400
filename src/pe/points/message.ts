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
