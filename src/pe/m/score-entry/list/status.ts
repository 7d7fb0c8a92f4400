import type { RecordState } from '../../../../kit/ui/scores/score-row.tsx'

/** Where a score of the phone stands, decided by the computer's receipt and the outbox alone. */
export type ScoreStatus = Exclude<RecordState, 'missing'>

/** The words for it, the same on every page. Only `committed` may ever read as saved by the computer. */
export const statusLabels: Readonly<Record<ScoreStatus, string>> = {
  local: '只在手机',
  queued: '只在手机',
  received: '已发到电脑，待确认',
  committed: '电脑已保存',
  failed: '电脑未保存，手机原件保留',
  unknown: '同步状态待核对',
}

export interface ScoreStatusInput {
  /** The stored receipt of the record's message. */
  receipt?: { state?: unknown; readback?: unknown; businessId?: unknown } | null | undefined
  /** What a committed receipt must name for it to be about this record. */
  businessId?: string | undefined
  /** False when the caller knows better than the receipt that nothing was booked. */
  businessCommitted?: boolean | undefined
  /** The message is still in the outbox. */
  queued?: boolean | undefined
  /** Where the message is to go; `local` on a phone without a computer. */
  destination?: string | undefined
}

export function statusOf(input: ScoreStatusInput = {}): ScoreStatus {
  const { receipt, businessId, businessCommitted, queued, destination } = input
  if (receipt?.state === 'failed') return 'failed'
  const isBooked =
    receipt?.state === 'committed' &&
    receipt.readback === true &&
    (!businessId || receipt.businessId === businessId) &&
    businessCommitted !== false
  if (isBooked) return 'committed'
  if (receipt?.state === 'hub_received') return 'received'
  if (queued) return destination === 'local' ? 'local' : 'queued'
  return 'unknown'
}
