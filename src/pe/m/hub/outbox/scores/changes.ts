import type { HubServices } from '../../hub-services.ts'
import { isProven } from '../receipts/rules.ts'
import type { ScoreChanges } from '../services.ts'

/** Which class-test records the teacher gave up, as the computer has confirmed it. */
export function createScoreChanges(hub: Pick<HubServices, 'connection' | 'receipts'>): ScoreChanges {
  return {
    cancelledClassscore(qid) {
      const destination = hub.connection.destination()
      return (
        hub.receipts
          .live()
          .find(
            (receipt) =>
              receipt.type === 'classscore' &&
              receipt.destination === destination &&
              isProven(receipt) &&
              receipt.businessId === `classscore-cancel:${receipt.qid}` &&
              receipt.classscoreCancellation?.['qid'] === qid,
          ) ?? null
      )
    },
  }
}
