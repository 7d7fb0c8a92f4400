/*
 * Pins down the rules by which a queued record is booked, copied and put in line for sending. The
 * ordering tests build records with `item` or `run`, describe the computer's answers as partial
 * receipts, and pass both through `order`. That helper gives back the numbers free to go now,
 * joined by spaces, and the notice. An empty string therefore means that nothing may leave yet,
 * and `undefined` that there is nothing to tell. The first two tests stand apart: one checks
 * booking ids, the other what `queueScore` hands on.
 */
import { expect, test } from 'vitest'
import type { BusinessReceipt, Payload, QueueItem } from '../records.ts'
import { validBusinessId } from './receipts/business-ids.ts'
import { queueScore } from './scores/queue-score.ts'
import { finalVoidPayload, fitnessVoid } from './scores/voids.ts'
import { EARLIER_REFUSED, ORDER_BROKEN, orderForSending } from './sending/send-order.ts'

test.each<[string, Payload, string, boolean]>([
  ['classscore', { correction: {} }, 'classscore:q-1', false],
  ['classscore', { correction: {} }, 'classscore-correction:q-1', true],
  [
    'rollcall',
    { lesson_id: 'L-7/2', date: '2026-09-07' },
    'attendance:lesson:hub:L-72--q-1:2026-09-07',
    true,
  ],
  ['rollcall', { lesson_id: 'L-7/2' }, 'attendance:lesson:hub:L-72--q-1:', false],
  ['final', { batchId: 'b', itemName: '跳绳' }, 'final:b:跳绳:q-1', true],
  ['final', { batchId: 'b', void_marks: [{}] }, 'final-void:b:q-1', true],
  ['entrance', { record_id: 'r' }, 'entrance:r', true],
  ['todo', {}, 'todo:1', false],
])('%s %j is booked as %s: %s', (type, data, businessId, valid) => {
  expect(validBusinessId({ qid: 'q-1', type, data }, businessId, null)).toBe(valid)
})

test('scores are kept as they were handed over, or not at all', async () => {
  const kept: Payload[] = []
  const submission = {
    async submit(_: string, data: Payload) {
      kept.push(data)
      return {}
    },
  }
  // An empty `raw` must survive as it is, while NaN in `note` may turn into null. NaN in `raw` has
  // to refuse the whole payload, as `damaged` shows below.
  const rows = [{ raw: 8.5 }, { raw: '' }, { note: Number.NaN }]
  await queueScore(submission, 'final', { rows })
  // Emptying the caller's array afterwards proves that the payload handed on doesn't share it.
  rows.length = 0
  expect(kept).toEqual([{ rows: [{ raw: 8.5 }, { raw: '' }, { note: null }] }])
  const damaged = { rows: [{ raw: Number.NaN }] }
  await expect(queueScore(submission, 'final', damaged)).rejects.toMatchObject({ notEnqueued: true })
  await expect(queueScore(submission, 'points', {})).rejects.toMatchObject({ notEnqueued: true })
})

const DESTINATION = 'http://192.168.1.20:1'
/**
 * Without an order the member is left out altogether, not set to undefined, and the number becomes
 * `q-old`.
 */
const item = (queueOrder: number | undefined, type: string, data: Payload): QueueItem => ({
  qid: `q-${queueOrder ?? 'old'}`,
  type,
  data,
  at: '',
  destination: DESTINATION,
  ownerScope: 'me',
  ...(queueOrder !== undefined && { queueOrder }),
})
/**
 * All runs share batch `b`, so two of them meet on one score exactly when student and project
 * agree.
 */
const run = (order: number, student: string, project = 'run50') =>
  item(order, 'fitness', { batch_id: 'b', records: [{ student_uid: student, items: { [project]: 8 } }] })

function order(items: QueueItem[], receipts: Partial<BusinessReceipt>[] = []) {
  const { send, notice } = orderForSending(items, {
    scope: 'me',
    destination: DESTINATION,
    // The defaults carry no `qid`, so a record without a given receipt yields null.
    receiptOf: (qid) =>
      ({
        type: 'fitness',
        ownerScope: 'me',
        destination: DESTINATION,
        ...receipts.find((one) => one.qid === qid),
      }).qid
        ? ({
            ownerScope: 'me',
            destination: DESTINATION,
            ...receipts.find((one) => one.qid === qid),
          } as BusinessReceipt)
        : null,
    // Any receipt, even a failed one, takes a record out of the pending ones; it can then hold
    // others only through its receipt.
    pending: ({ qid }) => !receipts.some((one) => one.qid === qid),
    cancelled: () => false,
    forgotten: () => false,
  })
  return [send.map(({ qid }) => qid).join(' '), notice]
}

// Given as 3, 1, 2, 4, the records leave in queue order. `q-3` waits behind `q-1` for Ann's
// `run50`; `q-4` is her `jump`, another score, and goes.
test('a later record on the same score waits, others go ahead', () => {
  expect(order([run(3, 'ann'), run(1, 'ann'), run(2, 'bo'), run(4, 'ann', 'jump')])).toEqual([
    'q-1 q-2 q-4',
    undefined,
  ])
  const booked = { qid: 'q-1', state: 'committed', readback: true, businessId: 'fitness:b' } as const
  expect(order([run(1, 'ann'), run(3, 'ann')], [booked])).toEqual(['q-3', undefined])
  // Received is not booked: `q-3` still waits, but without a notice, since nothing was refused.
  expect(order([run(1, 'ann'), run(3, 'ann')], [{ qid: 'q-1', state: 'hub_received' }])).toEqual([
    '',
    undefined,
  ])
  expect(order([run(1, 'ann'), run(3, 'ann')], [{ qid: 'q-1', state: 'failed' }])).toEqual([
    '',
    EARLIER_REFUSED,
  ])
})

test('a refused void holds nobody, a broken order holds everybody', () => {
  const voided = item(1, 'fitness', { batch_id: 'b', void_marks: [{ student_uid: 'ann' }] })
  expect(order([voided, run(2, 'ann')])).toEqual(['q-1', undefined])
  // While the void is pending Ann's next score waits for it; once it is refused, that score goes
  // without a notice.
  expect(order([voided, run(2, 'ann')], [{ qid: 'q-1', state: 'failed' }])).toEqual(['q-2', undefined])
  // An order of 0 is broken and stops even Bo's unrelated record. A missing order is not: below,
  // `q-old` goes and `q-1` waits for it.
  expect(order([run(0, 'ann'), run(2, 'bo')])).toEqual(['', ORDER_BROKEN])
  expect(order([run(1, 'ann'), item(undefined, 'fitness', {})])).toEqual(['q-old', undefined])
})

const entrance = (student_uid: string, more: Payload = {}): Payload => ({
  classId: 'c1',
  student_uid,
  region_code: '330100',
  cohort_year: 2026,
  standard_fingerprint: 'f',
  standard_snapshot_key: 's',
  project_id: 'run50',
  ...more,
})

test.each<[string, (student: string) => Payload, (student: string) => Payload]>([
  [
    'classscore',
    (student_uid) => ({ scores: [{ student_uid, score: 8 }] }),
    (student_uid) => ({ submission_id: 'q-own', void_score: { target_qid: 'q-booked', student_uid } }),
  ],
  [
    'fitness',
    (student_uid) => ({ batch_id: 'b', records: [{ student_uid, items: { run50: 8 } }] }),
    (student_uid) => fitnessVoid([{ student_uid }], { batchId: 'b' }, 'q-own'),
  ],
  [
    'final',
    (student_uid) => ({ batchId: 'b', itemName: '跳绳', rows: [{ student_uid, raw: 8 }] }),
    (student_uid) => finalVoidPayload([{ student_uid }], { batchId: 'b' }, 'q-own'),
  ],
  // Records of earlier versions name no standard, and so no score of their own.
  ['entrance', entrance, (student) => entrance(student, { deleted: true, standard_snapshot_key: '' })],
])('a refused %s and a void hold only records of their own students', (type, score, strike) => {
  const refused = { qid: 'q-1', type, state: 'failed' } as const
  // Builds four records: Ann's refused score `q-1`, a void for `struck`, a new score for `struck`,
  // and Dan's score. The first and last are always in `1班`; the middle two take `className`.
  const after = (struck: string, className: string) => {
    const records = [score('ann'), strike(struck), score(struck), score('dan')]
    return order(
      records.map((data, at) => item(1 + at, type, { ...data, className: at % 3 === 0 ? '1班' : className })),
      [refused],
    )
  }
  // With Ann struck, both middle records stand behind her refused score, hence the notice. With Bo
  // or Cy, the void goes and only their new score waits for it.
  expect(after('ann', '1班')).toEqual(['q-4', EARLIER_REFUSED])
  expect(after('bo', '1班')).toEqual(['q-2 q-4', undefined])
  expect(after('cy', '2班')).toEqual(['q-2 q-4', undefined])
})

// The row has a name but no `student_uid`, so it can't be ruled out that it is Ann's, and her void
// waits.
test('a row that names no student may be of the one whose score is struck', () => {
  const nameless = item(1, 'fitness', { batch_id: 'b', records: [{ name: '某某', items: { run50: 8 } }] })
  const strike = item(2, 'fitness', fitnessVoid([{ student_uid: 'ann' }], { batchId: 'b' }, 'q-own'))
  expect(order([nameless, strike])).toEqual(['q-1', undefined])
})

test('an entrance attempt refused under one version of a task holds none of the next, nor does what it holds', () => {
  const under = (task_revision: number) => entrance('ann', { task_id: 't', task_revision })
  // Gives `q-1` and `q-2` revision 1, `q-3` and `q-4` revision 2. After the refusal of `q-1`,
  // `q-2` is held, `q-3` passes and `q-4` waits for `q-3`. With nothing refused, `q-1` holds all
  // the rest.
  const attempts = [1, 1, 2, 2].map((revision, at) => item(1 + at, 'entrance', under(revision)))
  expect(order(attempts, [{ qid: 'q-1', type: 'entrance', state: 'failed' }])).toEqual([
    'q-3',
    EARLIER_REFUSED,
  ])
  expect(order(attempts)).toEqual(['q-1', undefined])
})

test('records in the same place go by their time, then by their number', () => {
  const tied = (qid: string, second: number, student: string) => ({
    ...run(2, student),
    qid,
    at: `2026-09-07T00:00:0${second}.000Z`,
  })
  // All four have order 2. `q-c` and `q-d` share a second, so their numbers decide; `q-a` comes
  // next but waits for Ann's `q-d`, and `q-b` passes it.
  const records = [tied('q-a', 2, 'ann'), tied('q-d', 1, 'ann'), tied('q-c', 1, 'bo'), tied('q-b', 3, 'cy')]
  expect(order(records)).toEqual(['q-c q-d q-b', undefined])
})

test('a correction waits until the score that it corrects is booked', () => {
  const correction = item(5, 'classscore', { correction: { target_qid: 'q-1', student_uid: 'ann' } })
  const first = item(1, 'classscore', { scores: [{ student_uid: 'ann', score: 1 }] })
  expect(order([first, correction])).toEqual(['q-1', undefined])
  // The target is neither queued nor known as booked, so the correction waits rather than going
  // ahead. Without a queue order, as below, it isn't held.
  expect(order([correction])).toEqual(['', undefined])
  expect(order([{ ...correction, queueOrder: undefined } as unknown as QueueItem])).toEqual([
    'q-5',
    undefined,
  ])
  const booked = { qid: 'q-1', type: 'classscore', state: 'committed', readback: true } as const
  expect(order([correction], [{ ...booked, businessId: 'classscore:q-1' }])).toEqual(['q-5', undefined])
  // A proven receipt releases the correction only if its business id belongs to the target:
  // `classscore:q-9` doesn't vouch for `q-1`.
  expect(order([correction], [{ ...booked, businessId: 'classscore:q-9' }])).toEqual(['', undefined])
})

test('what gives up a refused correction waits for none that waits for the same refusal', () => {
  const change = { target_qid: 'q-1', student_uid: 'ann' }
  const records = [
    item(2, 'classscore', { correction: change }),
    item(3, 'classscore', { correction: change }),
    item(4, 'classscore', { submission_id: 'q-own', void_score: change }),
    item(5, 'classscore', { cancel_correction: { qid: 'q-2', ...change } }),
  ]
  const booked = { state: 'committed', readback: true, businessId: 'classscore:q-1' } as const
  const first = { qid: 'q-1', type: 'classscore', ...booked }
  const refused = { qid: 'q-2', type: 'classscore', state: 'failed' } as const
  // The score `q-1` is booked, so only the refused `q-2` stands in the way. It holds `q-3` and
  // `q-4`, but `q-5` cancels it and must pass, or the block could not be lifted this way.
  expect(order(records, [first, refused])).toEqual(['q-5', EARLIER_REFUSED])
  // While `q-2` is merely received, its outcome is open and even the cancellation waits.
  expect(order(records, [first, { ...refused, state: 'hub_received' }])).toEqual(['', undefined])
})
