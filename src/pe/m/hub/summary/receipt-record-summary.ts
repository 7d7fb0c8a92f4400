import { rememberWhile } from '../../../../kit/remember-last.ts'
import type { HubServices } from '../hub-services.ts'
import { isProven, RECEIPT_STATES } from '../outbox/receipts/rules.ts'
import { cleanContext, isForThisComputer, targetOf } from '../outbox/record-context.ts'
import type { RecordBasis } from '../outbox/services.ts'
import type { BusinessReceipt, QueueItem, ReceiptRecordRow } from '../records.ts'
import { isTeachersOwn } from '../sync/stored-boxes.ts'
import { navigationOf } from './record-navigation.ts'

type Deps = Pick<HubServices, 'scope' | 'contexts' | 'outbox' | 'receipts' | 'transfers'>

/**
 * What the computer said of each record that this phone ever sent, newest first. After a school year these are
 * thousands, of which hardly one changes: the list is shared, and so are its rows.
 */
export function createReceiptRecordSummary(hub: Deps): () => readonly ReceiptRecordRow[] {
  const settled = new WeakMap<BusinessReceipt, { basis: RecordBasis; row: ReceiptRecordRow }>()
  const settledRow = (receipt: BusinessReceipt, basis: RecordBasis) => {
    const known = settled.get(receipt)
    if (known?.basis === basis) return known.row
    const row = receiptRow(receipt, basis)
    settled.set(receipt, { basis, row })
    return row
  }
  const rows = rememberWhile(
    () => [hub.contexts.basis(), hub.receipts.version(), hub.outbox.read()],
    () => {
      const basis = hub.contexts.basis()
      const items = new Map(hub.outbox.read().map((item) => [item.qid, item]))
      const own = hub.receipts.all().filter(isTeachersOwn)
      return own.flatMap((receipt) => {
        const item = items.get(receipt.qid)
        if (!item) return settledRow(receipt, basis)
        const transferred = hub.transfers.confirmed(item)
        // The record was changed after its transfer: the old word on it would hide that it waits again.
        return receipt.localTransfer && !transferred ? [] : receiptRow(receipt, basis, item, transferred)
      })
    },
  )
  return () => (hub.scope.restrictedRole() || !hub.scope.stored() ? [] : rows())
}

/** `item`: the record, if it is still in the outbox; `transferred`: it is in the books of a computer that took it over. */
export function receiptRow(
  receipt: BusinessReceipt,
  basis: RecordBasis,
  item?: QueueItem,
  transferred = false,
): ReceiptRecordRow {
  const { qid, type, state, destination, reason } = receipt
  const context = cleanContext(receipt.recordContext)
  const sameRecord = !item || (item.type === type && item.destination === destination)
  const fromHere = destination === basis.destination && isForThisComputer(receipt, basis)
  // A transfer is confirmed under the record's own destination, by a computer of the teacher's choice.
  const confirmed = receipt.localTransfer === true && (!item || transferred)
  const sameOwner = !context || context.sourceOwner === basis.known?.owner
  const isCurrent = sameRecord && (fromHere || confirmed) && sameOwner

  const complete = state !== 'committed' || isProven(receipt)
  const navigable = isCurrent && complete && RECEIPT_STATES.includes(state)
  // As long as a record is on the phone, it says itself what it is about.
  const isHere = item !== undefined && state !== 'committed'
  return {
    qid,
    type,
    at: receipt.updatedAt || String(receipt['at'] ?? ''),
    state: isCurrent && complete ? (ROW_STATES[state] ?? 'needs') : 'needs',
    target: targetOf(destination, basis),
    contextAvailable: isCurrent && (context !== null || basis.insideApp || isHere),
    status: isCurrent ? statusOf(complete, state, reason) : '',
    retryMode: '',
    ...(isCurrent &&
      context && {
        classId: context.classId,
        className: context.className,
        peClassId: context.peClassId,
        batchId: context.batchId,
        projects: context.projects,
        projectLabel: context.projectLabel,
        businessDate: context.businessDate,
        originalQid: context.originalQid,
      }),
    ...navigationOf(navigable ? context : null, type, basis),
  }
}

const ROW_STATES: Readonly<Partial<Record<BusinessReceipt['state'], ReceiptRecordRow['state']>>> = {
  committed: 'committed',
  hub_received: 'received',
}

function statusOf(complete: boolean, state: BusinessReceipt['state'], reason: string | undefined): string {
  if (!complete) return '电脑回执缺少原账读回证明，请在原电脑核对'
  return state === 'failed' ? reason || '请在原电脑核对' : ''
}
