/*
 * Runs the box-carrying loop with one simulated phone and two simulated computers, and checks what
 * lands in the computers' inboxes. The delivery tests tick at school first, so that the phone
 * stores that computer's box, then open a new page paired with the computer at home and tick there
 * to hand it over. Storage, network and clock belong to the one phone, so the second page finds
 * what the first one stored.
 */
import { expect, test } from 'vitest'
import { queueSummary } from '../summary/queue-summary.ts'
import { createReceiptRecordSummary } from '../summary/receipt-record-summary.ts'
import { hubPhone, testComputer } from '../testing/hub-phone.ts'
import { note } from '../testing/note.ts'
import { createSyncLoop } from './sync-loop.ts'

/** A phone between a computer at school and one at home. */
function twoComputers() {
  const world = hubPhone()
  const { phone, computer: school, run, open } = world
  const home = testComputer(() => new Date(phone.clock.now()), 'http://192.168.1.30:8765')
  // The school's own handler has to be taken out before the property is overwritten; otherwise the
  // new function would call itself for requests to the school.
  const atSchool = school.answer
  // The phone's network looks up `answer` on this object at the time of the call, so replacing it
  // here also reroutes pages that are opened later.
  school.answer = (call) => (call.url.startsWith(home.origin) ? home.answer(call) : atSchool(call))
  const goTo = async (address: string) => {
    const page = open('https://localhost/pe/m/connection.html')
    const loop = createSyncLoop(page.tab.env, page.hub)
    await run(page.hub.account.verifyNativeAccount())
    await run(page.hub.pairing.connect(address))
    return { ...page, loop }
  }
  return { ...world, school, home, goTo }
}

const boxes = (computer: ReturnType<typeof testComputer>) =>
  computer.inbox.records().filter(({ type }) => type === 'syncsnap')

test("carries one computer's box to the other, once, until it is in its books", async () => {
  const { school, home, goTo, run } = twoComputers()
  await run((await goTo(school.address)).loop.tick())
  // Without booking, a delivered box stays unsettled in the inbox, so the phone has to keep the
  // delivery open over three ticks while `posts` stays at 1.
  home.books = false
  const { hub, loop } = await goTo(home.address)
  for (let tick = 0; tick < 3; tick++) expect(await run(loop.tick())).toMatchObject({ pushed: { sent: 0 } })
  expect(boxes(home)).toMatchObject([
    { posts: 1, data: { op: 'apply', deviceId: school.device.identity.deviceId, entity: 'student' } },
  ])
  // Books by hand what `books = false` held back. The phone learns of it through the refresh,
  // after which one tick counts the box as sent and the next finds nothing to do.
  await home.inbox.settle()
  await run(hub.refresh.refreshKnown())
  expect(await run(loop.tick())).toMatchObject({ pushed: { sent: 1, failed: 0 } })
  expect(await run(loop.tick())).toMatchObject({ pushed: { sent: 0, failed: 0 } })
  expect([boxes(home).length, hub.outbox.read()]).toEqual([1, []])
})

test('a box that the computer refuses is not sent again', async () => {
  const { school, home, goTo, run } = twoComputers()
  await run((await goTo(school.address)).loop.tick())
  home.books = false
  const { hub, loop } = await goTo(home.address)
  await run(loop.tick())
  for (const { qid } of boxes(home)) await home.inbox.refuse(qid, '打不开')
  await run(hub.refresh.refreshKnown())
  expect(await run(loop.tick())).toMatchObject({ pushed: { sent: 0, failed: 1 } })
  expect(boxes(home)).toMatchObject([{ posts: 1 }])
  expect([queueSummary(hub), createReceiptRecordSummary(hub)()]).toEqual([[], []])
})

test('a box on its way is nothing that the teacher has to know of, and the first to make room for a record', async () => {
  const { phone, school, home, goTo, run } = twoComputers()
  const first = await goTo(school.address)
  const { qid: booked = '' } = await run(first.hub.submission.submit('class_note', note('早')))
  await run(first.hub.refresh.refreshKnown())
  await run(first.loop.tick())
  const { hub, loop } = await goTo(home.address)
  phone.network.trouble = () => ({ request: 'failed' })
  await run(loop.tick())
  expect(hub.outbox.waiting()).toMatchObject([{ type: 'syncsnap' }])
  expect([hub.outbox.waitingCount(), queueSummary(hub)]).toEqual([0, []])

  // No free space is left, so the note can be saved only if the stored boxes and the waiting box
  // record give way.
  phone.quota = phone.used
  const { qid = '' } = await run(hub.submission.submit('class_note', note('满')))
  expect([hub.outbox.waiting().map((item) => item.qid), phone.storage.has('pe-m-sync-relay.v1')]).toEqual([
    [qid],
    false,
  ])
  expect(hub.receipts.get(booked)?.state).toBe('committed')
})

test('a box for which a full phone has no room costs nothing that is known of records', async () => {
  const { phone, school, home, goTo, run } = twoComputers()
  const first = await goTo(school.address)
  const { qid = '' } = await run(first.hub.submission.submit('class_note', note('早')))
  await run(first.hub.refresh.refreshKnown())
  await run(first.loop.tick())
  const { hub, loop } = await goTo(home.address)
  phone.network.trouble = () => ({ request: 'failed' })
  const itsNumber = 300
  // Leaves 300 beyond what is in use, too little for the box, so the tick reports a failure. The
  // earlier receipt must survive that.
  phone.quota = phone.used + itsNumber
  expect(await run(loop.tick())).toMatchObject({ pushed: { failed: 1 } })
  expect(hub.receipts.get(qid)?.state).toBe('committed')
  phone.quota = 5_000_000
  phone.network.trouble = () => undefined
  await run(loop.tick())
  expect(boxes(home)).toHaveLength(1)
})

test('ticks after connecting, every five minutes, and when the page is seen again', async () => {
  const { phone, school, goTo } = twoComputers()
  const asked = () => phone.network.sent.filter(({ url }) => url.includes('sync-box')).length
  const { tab, hub } = await goTo(school.address)
  hub.connection.set('connected')
  // Together 1600 + 100 = 1700 ms pass the loop's delay of 1500 ms after connecting, so one
  // request has gone out.
  await phone.clock.advance(1600)
  await phone.clock.advance(100)
  expect(asked()).toBe(1)
  tab.hide()
  tab.show()
  await phone.clock.advance(1000)
  expect(asked()).toBe(2)
  // A stretch of one full interval holds exactly one interval tick, which takes the count from 2
  // to 3.
  await phone.clock.advance(300_000)
  expect(asked()).toBe(3)
})
