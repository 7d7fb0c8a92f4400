/*
 * Works out the state of a ticked to-do from the queued record and the receipt stored under its
 * qid. Once the record has left the outbox, only a proven receipt can still answer. Booked is
 * tested before refused, and a queued record that is neither counts as pending.
 */
import type { HubServices } from '../hub-services.ts'
import { isProven } from '../outbox/receipts/rules.ts'
import { isForThisComputer } from '../outbox/record-context.ts'
import type { RecordBasis } from '../outbox/services.ts'
import type { BusinessReceipt } from '../records.ts'

type Deps = Pick<HubServices, 'scope' | 'contexts' | 'outbox' | 'receipts'>

/**
 * `reason` comes only with 'failed', and is an empty string when the computer gave none.
 */
export interface TodoCompletion {
  qid: string
  state: 'committed' | 'pending' | 'failed'
  reason?: string
}

/** How far the teacher's tick on one of the computer's to-dos has come; null when there is none. */
export function todoCompletionStatus(hub: Deps, id: unknown, version: unknown): TodoCompletion | null {
  if (hub.scope.restrictedRole() || typeof id !== 'string' || typeof version !== 'string') return null
  const basis = hub.contexts.basis()
  const isThisTodo = (todo: { id?: unknown; version?: unknown } | undefined) =>
    todo?.id === id && todo.version === version

  // If the same version was ticked more than once, the last match in outbox order decides.
  const item = hub.outbox
    .read()
    .filter(
      (queued) =>
        queued.type === 'todo_complete' &&
        queued.destination === basis.destination &&
        isThisTodo(queued.data) &&
        isForThisComputer(queued, basis),
    )
    .at(-1)
  // isBooked belongs inside the search: otherwise an unproven receipt for this to-do could hide a
  // proven one behind it.
  const receipt = item
    ? hub.receipts.peek(item.qid)
    : hub.receipts
        .live()
        .find(
          (stored) =>
            stored.type === 'todo_complete' && isThisTodo(stored.todoCompletion) && isBooked(stored, basis),
        )
  if (receipt && isBooked(receipt, basis)) return { qid: receipt.qid, state: 'committed' }
  if (!item) return null
  // Before the computer has acknowledged this phone's own post, a refusal may answer another phone.
  const refused = receipt?.state === 'failed' && !receipt.awaitingLocalAck && isFromHere(receipt, basis)
  return refused
    ? { qid: item.qid, state: 'failed', reason: receipt.reason || '' }
    : { qid: item.qid, state: 'pending' }
}

function isBooked(receipt: BusinessReceipt, basis: RecordBasis): boolean {
  return (
    isProven(receipt) && receipt.businessId === `todo-complete:${receipt.qid}` && isFromHere(receipt, basis)
  )
}

function isFromHere(receipt: BusinessReceipt, basis: RecordBasis): boolean {
  return receipt.destination === basis.destination && isForThisComputer(receipt, basis)
}
