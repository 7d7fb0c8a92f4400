import type { HubServices } from '../hub-services.ts'
import { isProven } from '../outbox/receipts/rules.ts'
import { isForThisComputer } from '../outbox/record-context.ts'
import type { BusinessReceipt, QueueItem, ReceiptRow, ReceiptState } from '../records.ts'

export const SOURCE_BATCH = /^[A-Za-z0-9][A-Za-z0-9._:-]{7,127}$/

export type SearchDeps = Pick<HubServices, 'scope' | 'contexts' | 'outbox' | 'receipts'>

/** The request for this term-end batch, when the page has lost its number. */
export function findFinalConfigSubmission(
  hub: SearchDeps,
  sourceBatchId: string,
): { qid: string; state: ReceiptState | 'local_pending' } | null {
  if (hub.scope.restrictedRole() || !SOURCE_BATCH.test(sourceBatchId)) return null
  const basis = hub.contexts.basis()
  const { destination } = basis
  if (destination === 'local') return null
  const here = (record: QueueItem | BusinessReceipt) =>
    record.destination === destination && isForThisComputer(record, basis)

  const booked = hub.receipts.all().find((receipt) => here(receipt) && isBooked(receipt, sourceBatchId))
  if (booked) return { qid: booked.qid, state: 'committed' }
  const item = hub.outbox.read().find((queued) => here(queued) && asksFor(queued, sourceBatchId))
  if (!item) return null
  const receipt = hub.receipts.peek(item.qid)
  // Before the computer has acknowledged this phone's own post, a refusal may answer another phone.
  const answered = receipt?.destination === destination && !receipt.awaitingLocalAck
  return { qid: item.qid, state: answered ? receipt.state : 'local_pending' }
}

/** The queued record asks the computer for this batch. */
export function asksFor({ qid, type, data }: QueueItem, sourceBatchId: string): boolean {
  return Boolean(qid) && type === 'final_config' && data?.['sourceBatchId'] === sourceBatchId
}

/** The computer has this batch in its books. */
export function isBooked(row: ReceiptRow, sourceBatchId: string): boolean {
  return (
    Boolean(row.qid) &&
    row.type === 'final_config' &&
    isProven(row) &&
    row.businessId === `final-config:phone-final-${sourceBatchId}`
  )
}
