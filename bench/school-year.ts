/*
 * Generates stored texts for a well-filled phone: committed receipts first, then waiting queue
 * items, and last the queue's counter. Everything derives from the running number `n` and fixed
 * constants, so the same place gives the same map each time.
 */
import type { BusinessReceipt, ComputerIdentity, QueueItem } from '../src/pe/m/hub/records.ts'

const RECEIPTS = 8_000
const WAITING = 300
const FIRST_DAY = Date.parse('2026-09-01T00:00:00Z')
const HALF_HOUR = 1_800_000

/**
 * It has no `computerIdentity`, so that key is left out of the queue items altogether.
 */
const unpaired: Place = { owner: 'web-local', destination: 'local' }

/** For whom and for which computer records were made. */
export interface Place {
  owner: string
  destination: string
  computerIdentity?: ComputerIdentity
}

/** What a busy teacher's phone holds at the end of a school year, by storage key. */
export function schoolYear({ owner, destination, computerIdentity }: Place = unpaired): Map<string, string> {
  const texts = new Map<string, string>()
  for (let n = 0; n < RECEIPTS + WAITING; n++) {
    // Records lie half an hour apart, day and night: the last, number 8,299, falls on 2027-02-20
    // at 21:30 UTC.
    const at = FIRST_DAY + n * HALF_HOUR
    // Time and number are both in base 36, the number padded to eight places: 8,000 becomes
    // `00000668`. Sorted as text, the ids therefore keep the order of creation.
    const qid = `q-${at.toString(36)}-${n.toString(36).padStart(8, '0')}`
    const place = { qid, type: 'classscore', ownerScope: owner, destination }
    if (n < RECEIPTS) {
      const receipt: BusinessReceipt = {
        ...place,
        state: 'committed',
        readback: true,
        businessId: `classscore:${qid}`,
        updatedAt: new Date(at).toISOString(),
        recordContext: {
          version: 1,
          sourceOwner: owner,
          classId: `c${n % 12}`,
          className: `五年级${(n % 12) + 1}班`,
          peClassId: '',
          batchId: `b${n}`,
          projects: ['50米跑'],
          projectLabel: '50米跑',
          businessDate: new Date(at).toISOString().slice(0, 10),
          originalQid: '',
        },
      }
      texts.set(`pe-m-business-receipt:${qid}`, JSON.stringify(receipt))
    } else {
      // The first waiting item has `n` 8,000, which gives class `c8`, a score of 7 and
      // `queueOrder` 8,001.
      const item: QueueItem = {
        ...place,
        at: new Date(at).toISOString(),
        data: {
          className: `五年级${(n % 12) + 1}班`,
          classId: `c${n % 12}`,
          peClassId: '',
          date: new Date(at).toISOString().slice(0, 10),
          projectName: '50米跑',
          unit: '秒',
          submission_id: qid,
          scores: [{ student_uid: `u${n}`, name: '李明', score: 7 + (n % 40) / 10 }],
        },
        ...(computerIdentity && { computerIdentity }),
        queueOrder: n + 1,
      }
      texts.set(`pe-m-queue-item:${qid}`, JSON.stringify(item))
    }
  }
  // Equals the highest `queueOrder` given out, 8,300, so the counter and the items agree.
  texts.set(`pe-m-queue-order.v1:${owner}`, String(RECEIPTS + WAITING))
  return texts
}
