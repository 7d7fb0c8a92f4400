/*
 * Makes the ids of points operations and turns one pending op into the batch that is sent. A batch
 * fills either rows or groupRows, never both.
 */
import type { Env } from '../../../../../kit/env/env.ts'
import { randomText } from '../../../../../kit/text/random-text.ts'
import type { PointsBatch } from '../../../../points/message.ts'
import type { ClassAddress } from '../../../recording/class/roster.ts'
import { type PointsPendingOp, tapsOf } from './format.ts'

export function operationId(
  env: Pick<Env, 'clock' | 'random'>,
  prefix: 'point' | 'group' | 'reverse',
): string {
  // Time in base 36 comes first, then random text that keeps ids of the same millisecond apart.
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
    // Derived from the op's own id, so building the batch again gives the same point_id.
    const row = { point_id: `hub-${op.pending_id}`, group_id, group_name, member_uids, ...points }
    return { ...head, rows: [], groupRows: [row] }
  }
  const row = { student_uid: op.student_uid, name: op.name, ...points }
  // An op with n of 3 becomes three equal rows; without n it is one.
  return { ...head, rows: Array.from({ length: tapsOf(op) }, () => row), groupRows: [] }
}
