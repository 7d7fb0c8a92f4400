import { rememberWhile } from '../../../../../kit/remember-last.ts'
import type { HubServices } from '../../hub-services.ts'
import type { BusinessReceipt } from '../../records.ts'
import { isProven } from '../receipts/rules.ts'
import type { ScoreChanges } from '../services.ts'

/** Which class-test records the teacher gave up, as the computer has confirmed it. */
export function createScoreChanges(hub: Pick<HubServices, 'connection' | 'receipts'>): ScoreChanges {
  const confirms = (receipt: BusinessReceipt) =>
    receipt.type === 'classscore' &&
    isProven(receipt) &&
    receipt.businessId === `classscore-cancel:${receipt.qid}`
  // The order of sending asks for thousands of records at a time.
  const cancellations = rememberWhile(
    () => [hub.receipts.live()],
    () => hub.receipts.live().filter(confirms),
  )
  return {
    cancelledClassscore(qid) {
      const destination = hub.connection.destination()
      return (
        cancellations().find(
          (receipt) => receipt.destination === destination && receipt.classscoreCancellation?.['qid'] === qid,
        ) ?? null
      )
    },
  }
}
