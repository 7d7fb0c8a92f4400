/*
 * Gathers the functions that report on the phone's records into one object, together with the
 * transfer lists, and hands each the shared hub services, so that callers pass only their own
 * arguments.
 */
import type { Env } from '../../../kit/env/env.ts'
import type { HubServices } from './hub-services.ts'
import type { MHub } from './mhub-api.ts'
import { findFinalConfigSubmission } from './summary/final-config-request.ts'
import { queueSummary } from './summary/queue-summary.ts'
import { createReceiptRecordSummary } from './summary/receipt-record-summary.ts'
import { todoCompletionStatus } from './summary/todo-completion.ts'
import { createTransferLists, type TransferLists } from './transfer/transfer-lists.ts'

export type RecordLists = TransferLists &
  Pick<MHub, 'queueSummary' | 'receiptRecordSummary' | 'todoCompletionStatus' | 'findFinalConfigSubmission'>

/** What became of the phone's records, and where else they can go. */
export function createRecordLists(env: Env, hub: HubServices): RecordLists {
  return {
    ...createTransferLists(env, hub),
    // Computed anew at each call, whereas the receipt summary next to it is created once, together
    // with this object.
    queueSummary: () => queueSummary(hub),
    receiptRecordSummary: createReceiptRecordSummary(hub),
    todoCompletionStatus: (id, version) => todoCompletionStatus(hub, id, version),
    findFinalConfigSubmission: (batch) => findFinalConfigSubmission(hub, batch),
  }
}
