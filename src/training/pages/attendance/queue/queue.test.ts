/*
 * Exercises the attendance queue from submission to receipt against a simulated phone and cloud.
 * Each test starts from its own setUp, then swaps the route's answer or breaks the storage to
 * produce refusals, lost connections and crashes. The checks look at what was sent, what the cloud
 * booked and what still waits on the phone.
 */
import { expect, test } from 'vitest'
import { listOf } from '../../../../kit/plain-data.ts'
import { cloudDay, DAY_MS } from '../../../../kit/time/cloud-days.ts'
import { refusal } from '../../../testing/small-cloud.ts'
import { trainingPhone } from '../../../testing/test-training.ts'
import { attendanceQueueOf } from './queue.ts'
import type { Submission, WantedMark } from './submission.ts'

const BATCH = 'POST /attendance/batch-session-v2'

const away = (athleteId: string): WantedMark => ({ athleteId, status: 'leave' })

/**
 * The message is among the words that kindOfFailure takes for offline.
 */
function offline(): never {
  throw new TypeError('Failed to fetch')
}

async function setUp() {
  const { launch, phone, cloud } = trainingPhone()
  // Bodies are kept by operation id, so sending the same operation twice leaves one entry. The
  // size counts distinct submissions, not requests.
  const booked = new Map<unknown, unknown>()
  const online = () => {
    cloud.routes[BATCH] = ({ headers, body }) => {
      booked.set(headers['X-Operation-Id'], body)
      return { count: listOf(body['items']).length, session: body['session'] }
    }
  }
  online()
  const page = await launch()
  const queue = attendanceQueueOf(page)
  const dayAt = (offset: number) => cloudDay(phone.clock.now() + offset * DAY_MS)
  const marks = (...items: WantedMark[]): Submission => ({ date: dayAt(0), session: 'morning', items })
  return { launch, phone, cloud, booked, online, page, queue, dayAt, marks }
}

test('refuses what the cloud would, and neither stores nor sends it', async () => {
  const { queue, cloud, marks, dayAt } = await setUp()
  // One athlete more than the 200 that a submission may hold.
  const crowd = Array.from({ length: 201 }, (_, at) => away(`x${at}`))
  const cases: [Partial<Submission>, string][] = [
    [{ date: dayAt(-31) }, '最近 30 天'],
    [{ date: dayAt(1) }, '最近 30 天'],
    [{ date: '2026-02-30' }, '（日期无效）'],
    [{ items: crowd }, '（学生人数无效）'],
    [{ items: [away('x'), away('x')] }, '（学生重复或缺失）'],
  ]
  for (const [change, words] of cases) {
    await expect(queue.submitAttendance({ ...marks(away('x')), ...change })).rejects.toThrow(words)
  }
  expect([cloud.count(BATCH), queue.listPendingAttendanceOps()]).toEqual([0, []])
  // The accepted extremes: exactly 200 athletes, and a day exactly 30 days back. Without this,
  // limits drawn too tightly would pass the cases above.
  await queue.submitAttendance({ ...marks(...crowd.slice(1)), date: dayAt(-30) })
})

test.each([
  ['stale', false, () => refusal(409, { code: 'ATTENDANCE_STALE' })],
  ['conflict', false, () => refusal(409)],
  ['readonly', false, () => refusal(403)],
  ['not_upgraded', false, () => refusal(404)],
  ['foreign_student', false, () => refusal(410, { code: 'ATHLETE_REMOVED' })],
  ['window', false, () => refusal(422, { message: '补签日期超出可补范围' })],
  ['bad_request', false, () => refusal(400)],
  ['server', true, () => refusal(429)],
  ['offline', true, offline],
  ['receipt_incomplete', true, () => ({ count: 2, session: 'morning' })],
])('%s: kept for a retry is %s', async (kind, retained, answer) => {
  // One athlete is submitted, so the receipt in the last row, with a count of 2, does not match
  // and the operation has to stay. A final refusal leaves the list empty instead.
  const { queue, cloud, marks } = await setUp()
  cloud.routes[BATCH] = answer
  await expect(queue.submitAttendance(marks(away('x')))).rejects.toMatchObject({ kind, retained })
  expect(queue.listPendingAttendanceOps()).toMatchObject(retained ? [{ attempts: 1, lastError: kind }] : [])
})

test('the same marks keep their id; other marks wait until the older ones are confirmed', async () => {
  const { queue, cloud, marks, online, booked, page } = await setUp()
  const changed = marks({ athleteId: 'x', status: 'absent' })
  cloud.routes[BATCH] = offline
  // The second submission holds the same marks in another order, so it resends the waiting
  // operation instead of adding one.
  await Promise.allSettled(
    [marks(away('x'), away('y')), marks(away('y'), away('x'))].map(queue.submitAttendance),
  )
  // The changed mark for x overlaps the waiting operation, which is therefore tried first. That
  // third failed delivery gives attempts 3, and the new marks are not stored at all.
  await expect(queue.submitAttendance(changed)).rejects.toMatchObject({ kind: 'previous_unconfirmed' })
  expect(queue.listPendingAttendanceOps()).toMatchObject([{ attempts: 3 }])

  online()
  // The older operation is delivered first and counted as settled, then the changed one. The order
  // of the booked bodies proves it.
  expect(await queue.submitAttendance(changed)).toMatchObject({ settledEarlier: 1 })
  expect([...booked.values()]).toMatchObject([{ items: [away('x'), away('y')] }, { items: changed.items }])
  // Once the last operation is gone its key leaves the storage too, instead of holding an empty
  // list.
  expect(page.vault.trainingStorage.keys().join()).not.toContain('attendance-ops')
})

test('a retry stops at a dead network, and tells of a refusal that a later failure would hide', async () => {
  const { queue, cloud, marks } = await setUp()
  cloud.routes[BATCH] = offline
  await Promise.allSettled(['x', 'y', 'z'].map((id) => queue.submitAttendance(marks(away(id)))))
  // Sends 1 to 3 were the submissions above. In the retry, send 4 is refused for good and removes
  // x; send 5 fails offline and halts the run, so z is counted as remaining without being sent.
  // That makes 5 sends and 2 remaining.
  cloud.routes[BATCH] = () => (cloud.count(BATCH) === 4 ? refusal(403) : offline())
  expect(await queue.retryPendingAttendanceOps()).toMatchObject({
    confirmed: 0,
    remaining: 2,
    error: { kind: 'offline' },
    refusal: { kind: 'readonly' },
  })
  expect(cloud.count(BATCH)).toBe(5)
})

test('what could not be stored is not sent, neither now nor by a later retry', async () => {
  const { queue, cloud, marks, page } = await setUp()
  page.trouble.database = true
  await expect(queue.submitAttendance(marks(away('x')))).rejects.toMatchObject({ kind: 'storage_failed' })
  page.trouble.database = false
  // The storage works again here, so a send now would mean that the failed write had left the
  // operation in the list.
  await queue.retryPendingAttendanceOps()
  expect(cloud.count(BATCH)).toBe(0)
})

test.each([1, 2])('is booked once when the app ends after write %i', async (writes) => {
  const { queue, marks, page, phone, launch, booked } = await setUp()
  phone.crashAfterWrites(writes)
  await page.tab.outcome(queue.submitAttendance(marks(away('x'))))
  phone.crash()
  const reopened = attendanceQueueOf(await launch())
  await reopened.retryPendingAttendanceOps()
  // Whether or not the first send reached the cloud, the retry uses the stored id, so one booking
  // remains and nothing waits.
  expect([booked.size, reopened.listPendingAttendanceOps()]).toEqual([1, []])
})
