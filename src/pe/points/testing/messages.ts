/*
 * Builds sample point messages that share one class, date and reason. A batch carries either
 * personal rows or one group row, and a reversal is derived from such a batch, so its ids follow
 * from the batch's sid.
 */
import {
  type PointsBatch,
  type PointsGroupRow,
  type PointsReversal,
  type PointsRow,
  personalPointId,
} from '../message.ts'

const head = { className: '五年级3班', classId: 'c503', peClassId: 'pe-c503', date: '2026-03-02' }
const reason = { rule_id: 'pe_help', rule_name: '帮助同学', delta: 2, at: '2026-03-02T01:00:00.000Z' }

/** Two points for each of these students; for 王浩宇 unless told otherwise. */
export function tap(sid: string, ...rows: Partial<PointsRow>[]): PointsBatch {
  // Without rows, one empty change still yields one row, made of the defaults alone.
  const changes = rows.length ? rows : [{}]
  return {
    ...head,
    sid,
    rows: changes.map((row) => ({ student_uid: 'stu-50301', name: '王浩宇', ...reason, ...row })),
    groupRows: [],
  }
}

/** Two points for 雄鹰组. */
export function award(sid: string, row: Partial<PointsGroupRow> = {}): PointsBatch {
  const group = { group_id: 'group-1', group_name: '雄鹰组', member_uids: ['stu-50305', 'stu-50301'] }
  // `row` is spread last, so it can replace even the `point_id` made from the sid.
  return {
    ...head,
    sid,
    rows: [],
    groupRows: [{ point_id: `hub-group-${sid}`, ...group, ...reason, ...row }],
  }
}

export function reversalOf(batch: PointsBatch, sid = `reverse-${batch.sid}`): PointsReversal {
  // The first group row decides scope and point id; without one, the id is that of personal row 0,
  // however many rows there are.
  const [group] = batch.groupRows ?? []
  return {
    ...head,
    sid,
    reversal: {
      originalSid: batch.sid,
      originalQid: `q-${batch.sid}`,
      originalPointId: group?.point_id ?? personalPointId(batch.sid, 0),
      scope: group ? 'class_collective' : 'per_student',
      originalPayload: batch,
      at: '2026-03-03T01:00:00.000Z',
    },
  }
}
