import type { Env } from '../../../../../kit/env/env.ts'
import { listOf } from '../../../../../kit/plain-data.ts'
import { randomText } from '../../../../../kit/text/random-text.ts'
import { type PointsBatch, type PointsReversal, personalPointId } from '../../../../points/message.ts'
import type { ClassAddress } from '../../../recording/class/roster.ts'
import { type PointsPendingOp, type PointsUndoIntent, tapsOf } from './format.ts'

export function operationId(
  env: Pick<Env, 'clock' | 'random'>,
  prefix: 'point' | 'group' | 'reverse',
): string {
  return `${prefix}-${env.clock.now().toString(36)}${randomText(env, prefix === 'group' ? 7 : 8)}`
}

/** The message that carries one op. `claimedAt` stands in for the time of an op that has none. */
export function batchOf(
  op: PointsPendingOp,
  place: ClassAddress,
  sid: string,
  claimedAt: string,
): PointsBatch {
  const { className, classId, peClassId } = place
  const head = { className, classId, peClassId, date: op.date, sid }
  const points = { rule_id: op.rule_id, rule_name: op.rule_name, delta: op.delta, at: op.at || claimedAt }
  if (op.scope) {
    const { group_id, group_name, member_uids } = op
    const row = { point_id: `hub-${op.pending_id}`, group_id, group_name, member_uids, ...points }
    return { ...head, rows: [], groupRows: [row] }
  }
  const row = { student_uid: op.student_uid, name: op.name, ...points }
  return { ...head, rows: Array.from({ length: tapsOf(op) }, () => row), groupRows: [] }
}

export function rowCount(batch: PointsBatch): number {
  return listOf(batch.rows).length + listOf(batch.groupRows).length
}

/** Made of the intent alone, so that every resend is the same message. */
export function reversePayload(intent: PointsUndoIntent, originalPayload: PointsBatch): PointsReversal {
  if (rowCount(originalPayload) !== 1) throw new Error('撤销所指原积分不止一笔，请到原电脑核对')
  const { sid, originalSid, originalQid, at } = intent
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
