/*
 * Checks which records on the phone lead to a notice, what it says, and how long a dismissal
 * holds. The simpler cases write queue items and receipts straight into storage and read the
 * notice from there. The others pair a phone with a test computer and let records go through
 * submission, failure and refusal. Dismissals are judged by the next notice or by the stored list,
 * because dismissing returns nothing itself.
 */
import { expect, test } from 'vitest'
import { testPhone } from '../../../../kit/env/test-env.ts'
import { createServices } from '../create-services.ts'
import { PAIR_KEY } from '../link/pair-record.ts'
import { discardFitness } from '../outbox/discard.ts'
import type { BusinessReceipt, QueueItem } from '../records.ts'
import { hubPhone } from '../testing/hub-phone.ts'
import { note } from '../testing/note.ts'
import { createQueueNotices } from './queue-notices.ts'

const NOW = Date.parse('2026-09-07T08:00:00+08:00')
const DAY_MS = 86_400_000
const TOKEN = 'a'.repeat(32)
const HERE = `http://192.168.1.20:8765/m/index.html?t=${TOKEN}`

/** A browser's phone that holds these records and receipts. */
function holding({
  items = [],
  receipts = [],
}: {
  items?: Partial<QueueItem>[]
  receipts?: Partial<BusinessReceipt>[]
}) {
  const phone = testPhone({ now: NOW })
  const { env } = phone.openTab({ address: HERE })
  const hub = createServices(env, () => ({ show() {} }))
  // Taken from the hub itself, so that a record belongs to the present computer unless a case
  // names another destination.
  const destination = hub.connection.destination()
  const place = { type: 'class_note', ownerScope: 'web-local', destination }
  for (const [n, item] of items.entries()) {
    const qid = `q-${n}`
    // The case's own fields come last and win over the defaults; an item without `at` is as old as
    // the clock's now, and so not overdue.
    const whole = { ...place, qid, data: {}, at: new Date(NOW).toISOString(), ...item }
    phone.storage.set(`pe-m-queue-item:${qid}`, JSON.stringify(whole))
  }
  for (const [n, receipt] of receipts.entries()) {
    const qid = `r-${n}`
    // Each receipt is one millisecond older than the one before it, so no two share a time.
    const updatedAt = new Date(NOW - n).toISOString()
    const whole = { ...place, qid, state: 'failed', updatedAt, ...receipt }
    // The key uses the qid after overriding, since a case may bring its own, as `r-gave-up` does.
    phone.storage.set(`pe-m-business-receipt:${whole.qid}`, JSON.stringify(whole))
  }
  return { phone, hub, notices: createQueueNotices(env, hub) }
}

// The limit of a day is exclusive: a record exactly 86,400,000 ms old is still left alone, and one
// a millisecond older is overdue. The `syncsnap` item has to be left out before counting, or its
// other destination would be reported.
test.each<[string, Partial<QueueItem>[], string | undefined]>([
  [
    'records that will go by themselves',
    [{}, { at: new Date(NOW - DAY_MS).toISOString() }, { type: 'syncsnap', destination: 'http://old' }],
    undefined,
  ],
  [
    'records of no computer and of another one',
    [{ destination: 'local' }, { destination: 'http://old' }],
    '有 2 条记录存在手机里，需要你处理一下（1 条是没连电脑时记的，连上电脑后再传送，1 条不属于当前电脑）',
  ],
  [
    'a record that does not get through',
    [{ at: new Date(NOW - DAY_MS - 1).toISOString() }],
    '有 1 条记录存在手机里，需要你处理一下（1 条超过 1 天还没送到电脑）',
  ],
])('%s', (_, items, text) => {
  expect(holding({ items }).notices.current()?.text).toBe(text)
})

// Only `r-0` and `r-3` may be told of. `r-1` still awaits its acknowledgement, `r-2` belongs to
// another destination, and `r-4` is a class score whose cancellation was committed by the last
// receipt. `r-3` has no reason, which brings up the general advice instead.
test('a refused record is told of until the teacher knows of it, then the next one', () => {
  const { notices, phone } = holding({
    receipts: [
      { reason: '学生不在名单' },
      { awaitingLocalAck: true },
      { destination: 'http://old' },
      {},
      { type: 'classscore' },
      {
        type: 'classscore',
        state: 'committed',
        readback: true,
        qid: 'r-gave-up',
        businessId: 'classscore-cancel:r-gave-up',
        classscoreCancellation: { qid: 'r-4' },
      },
    ],
  })
  const first = notices.current()
  expect(first).toMatchObject({ text: '有 1 条记录电脑没收下：学生不在名单', held: false })
  if (first) notices.dismiss(first)
  const second = notices.current()
  expect(second?.text).toBe('有 1 条记录电脑没收下：请到电脑上看一下再重试')
  if (second) notices.dismiss(second)
  expect(notices.current()).toBeUndefined()
  // The qids are noted under their owner, in the order in which they were dismissed.
  expect(phone.storage.get('pe-m-failed-notice-dismissed')).toBe('{"web-local":["r-0","r-3"]}')
})

test('what only its own computer can take is told of until the teacher knows of it; its refusal is told of again', async () => {
  const { pair, run, phone, computer, open } = hubPhone()
  const { hub, tab } = await pair()
  // With requests failing, both records stay in the outbox, bound to the first computer.
  phone.network.trouble = () => ({ request: 'failed' })
  const rollcall = {
    className: '五年级3班',
    date: '2026-09-07',
    mode: 'all-present',
    rosterUids: ['stu-50301'],
  }
  const { qid = '' } = await run(hub.submission.submit('class_note', note('给第一台')))
  await run(hub.submission.submit('rollcall', rollcall))
  phone.network.trouble = () => undefined
  const first = hub.pairs.rawText() ?? ''
  // With a new key and token, the same address counts as another computer when the phone connects
  // again.
  computer.device.renewKey()
  computer.device.renewToken()
  await run(hub.pairing.connect(computer.address))
  const notices = createQueueNotices(tab.env, hub)
  const notice = notices.current()
  // Both records count as another computer's, but only the note is stranded; the roll call can
  // still be handed over. Dismissing therefore lowers the count from 2 to 1 and leaves the outbox
  // as it was.
  expect(notice).toMatchObject({ stranded: [qid], text: expect.stringContaining('2 条不属于当前电脑') })
  if (notice) notices.dismiss(notice)
  expect(notices.current()).toMatchObject({
    stranded: [],
    text: expect.stringContaining('（1 条不属于当前电脑）'),
  })
  expect(hub.outbox.read()).toHaveLength(2)

  // The first pairing is put back before the new tab opens, so that its hub starts from there.
  tab.env.local.set(hub.scope.ownedKey(PAIR_KEY), first)
  const back = open().hub
  await run(back.account.verifyNativeAccount())
  const refusal = { qid, type: 'class_note', state: 'failed', reason: '没有这个班' } as const
  back.receipts.save(refusal, back.scope.stored(), back.connection.destination())
  back.receipts.save(
    { ...refusal, state: 'hub_received' },
    back.scope.stored(),
    back.connection.destination(),
  )
  // The same qid was dismissed as stranded, yet its refusal shows: the two kinds of dismissal are
  // stored under separate keys.
  expect(createQueueNotices(tab.env, back).current()?.refused).toBe(qid)
})

test('a refused record is no longer told of once the last of it is taken back', async () => {
  const records = [{ student_uid: 'one' }, { student_uid: 'other' }]
  const { notices, hub, phone } = holding({
    items: [{ type: 'fitness', data: { records } }],
    receipts: [{ type: 'fitness', qid: 'q-0' }],
  })
  // Taking back one of two entries must not silence the refusal. Only when the last is gone is the
  // qid noted as known, while the receipt itself stays failed.
  await phone.clock.until(discardFitness(hub, 'q-0', 'one'))
  expect(notices.current()?.refused).toBe('q-0')
  await phone.clock.until(discardFitness(hub, 'q-0', 'other'))
  expect(notices.current()).toBeUndefined()
  expect(hub.receipts.get('q-0')?.state).toBe('failed')
})

test('says nothing of a teacher who is not confirmed, and takes no press meant for another one', async () => {
  const { pair, run, computer, phone } = hubPhone()
  const { hub, tab } = await pair()
  computer.books = false
  const { qid = '' } = await run(hub.submission.submit('class_note', note('跑道湿滑')))
  await computer.inbox.refuse(qid, '看不懂')
  await run(hub.refresh.refreshKnown())
  const notices = createQueueNotices(tab.env, hub)
  const notice = notices.current()
  expect(notice?.refused).toBe(qid)

  // Masking hides the notice, and a press on the one drawn earlier must not count.
  hub.account.mask()
  expect(notices.current()).toBeUndefined()
  if (notice) notices.dismiss(notice)
  hub.account.invalidate()
  await phone.clock.settle()
  // Pressed again after the account was invalidated, the old notice still must not be noted, so
  // the key is never written.
  if (notice) notices.dismiss(notice)
  expect(phone.storage.has('pe-m-failed-notice-dismissed')).toBe(false)
})
