import type { BusinessReceipt } from '../../../hub/records.ts'
import { verdictOf } from '../../../recording/sending/receipts.ts'
import { bookedAs } from '../records/operations.ts'
import type { HistoryEntry } from './phone-history.ts'

/** What is known of an entry's record. */
interface Known {
  receipt: BusinessReceipt | null
  /** The outbox still has it. */
  waits: boolean
  cancelled: boolean
  /** Where records go now. */
  destination: string
}

/** Where the entry's score is by now. */
export function historyStatus(
  entry: HistoryEntry,
  { receipt, waits, cancelled, destination }: Known,
): string {
  const { qid } = entry
  if (!qid || !entry.destination) return '手机留存，电脑状态待核对'
  // A full phone has given up what it knew, and what a computer has in its books.
  if (!receipt && !waits) return '电脑状态待核对'
  if (entry.destination === 'local') {
    return isTransferred(receipt) ? '已核对写入电脑，手机原件保留' : '手机已保存，待连接电脑核对'
  }
  if (receipt?.type !== 'classscore' || receipt.destination !== entry.destination) {
    return entry.destination === destination ? '手机已保存，等待同步' : '等待原电脑确认'
  }
  if (cancelled) return '已放弃这次修改'
  const businessId = bookedAs(qid, entry.correction)
  const record = { qid, type: 'classscore', destination: entry.destination, businessId }
  switch (verdictOf(record, receipt)) {
    case 'failed':
      return '电脑没收下，请核对'
    case 'committed':
      return '电脑已保存'
    case 'received':
      return '已发到电脑，待确认'
    default:
      return '电脑状态待核对'
  }
}

/** A score of a phone without a computer that the teacher has since looked through and booked on one. */
function isTransferred(receipt: BusinessReceipt | null): boolean {
  return (
    receipt?.type === 'classscore' &&
    receipt.destination === 'local' &&
    receipt.localTransfer === true &&
    receipt.state === 'committed' &&
    receipt.readback === true &&
    receipt['businessCommitted'] === true &&
    receipt['teacherConfirmed'] === true &&
    Boolean(receipt.businessId && receipt.sourceFingerprint && receipt.reviewedDestination)
  )
}
