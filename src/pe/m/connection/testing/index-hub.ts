/*
 * Gives the index of records the interface it expects, built directly from the hub's services.
 */
import { createTeacherContext } from '../../hub/account/teacher-context.ts'
import type { Services } from '../../hub/create-services.ts'
import { retryClassscore } from '../../hub/outbox/refused-classscore.ts'
import { queueSummary } from '../../hub/summary/queue-summary.ts'
import { receiptRecordSummary } from '../../hub/summary/receipt-record-summary.ts'
import type { IndexHub } from '../records/record-index.ts'

/** The members that the index of records uses, straight from the hub's services. */
export function indexHub(hub: Services): Required<IndexHub> {
  // `Required` makes the compiler demand the optional members too. Most services are read right
  // here, so they must be in place on `hub` before this is called.
  return {
    draftScope: hub.connection.destination,
    queueSummary: () => queueSummary(hub),
    receiptRecordSummary: () => receiptRecordSummary(hub),
    weekLog: hub.log.week,
    verifyNativeAccount: hub.account.verifyNativeAccount,
    flushQueue: hub.flush.flushQueue,
    retryFailedClassscore: (qid) => retryClassscore(hub, qid),
    refreshReceipts: hub.refresh.refresh,
    navigationToken: hub.pairs.navigationToken,
    // Read at each call because the number can change; `draftScope` above is taken once.
    accountGeneration: () => hub.epochs.accountGeneration,
    formScope: hub.scope.formScope,
    getConfig: hub.config.getConfig,
  }
}

export const teacherWatch = (hub: Services) => createTeacherContext(hub)
