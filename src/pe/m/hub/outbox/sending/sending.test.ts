/*
 * Plays out sending between simulated pages of one phone and a simulated computer, and looks at
 * both ends: the outbox and receipts here, the inbox there. A test sets up trouble on the network
 * or a stubborn computer, hands records over, lifts the trouble and then calls `flushQueue` and
 * `refreshKnown`. The first moves records to the computer, the second brings back what became of
 * them, so a booking shows on the phone after both. Time is the phone's own clock, moved by hand,
 * which is why the order of `advance`, `trouble` and the calls between them decides what a test
 * proves.
 */
import { expect, test, vi } from 'vitest'
import { otherTeacher } from '../../../../../../stand-ins/owners.ts'
import type { Payload } from '../../records.ts'
import { hubPhone } from '../../testing/hub-phone.ts'
import { note } from '../../testing/note.ts'
import { discardClassscore, discardFitness } from '../discard.ts'
import { committedStudents } from '../receipts/committed-students.ts'
import { cancelClassscore, retryClassscore } from '../scores/refused-classscore.ts'
import { voidFitness } from '../scores/voids.ts'

type World = ReturnType<typeof hubPhone>

const score = { className: '五年级3班', classId: 'c503', peClassId: 'pe-c503', date: '2026-09-07' }
/**
 * A whole class test with its scores. The tests of corrections take `scores` out again and put a
 * single change in its place.
 */
const ropes: Payload = {
  ...score,
  projectName: '跳绳',
  unit: '个',
  scores: [{ student_uid: 'stu-50301', name: '某某', score: 120 }],
}

/** Each post fails, or loses its answer, until the returned function is called. */
function trouble({ phone }: World, post: { request: 'failed' } | { reply: 'failed' }) {
  // Other methods get through, so a page can still ask the computer about a record whose post has
  // failed.
  phone.network.trouble = ({ method }) => (method === 'POST' ? post : undefined)
  return () => {
    // Clears all trouble, not just that set here: a test that wants slow requests afterwards has
    // to set them again.
    phone.network.trouble = () => undefined
  }
}

/**
 * Counts from the start of the test, so a caller takes the difference between two readings.
 */
const postsOf = ({ phone }: World) => phone.network.sent.filter(({ method }) => method === 'POST').length

// Five records go as one batch and are refused, then halved with the larger half first: 3 and 2,
// then 2 and 1, then 1 and 1. The bad one ends up alone and stays; the other four arrive in their
// old order, since halves go back to the front of the line.
test('a record that the computer does not take holds no other back; one that takes none is left in peace', async () => {
  const world = hubPhone()
  const { run, computer } = world
  const { hub } = await world.pair()
  const answer = computer.answer
  let bad = '坏'
  computer.answer = async (call) =>
    call.method === 'POST' && JSON.stringify(call.data).includes(bad)
      ? { status: 500, data: {} }
      : answer(call)
  const repair = trouble(world, { request: 'failed' })
  for (const text of ['一', '坏', '三', '四', '五'])
    await run(hub.submission.submit('class_note', note(text)))
  repair()
  expect(await run(hub.flush.flushQueue())).toBe(4)
  expect(computer.inbox.records().map(({ data }) => data['text'])).toEqual(['一', '三', '四', '五'])

  // From here the computer refuses by a word of the class name instead of the text, so that no
  // record gets through.
  bad = '五年级'
  for (let n = 0; n < 40; n++) {
    await run(hub.submission.submit('class_note', note(`${n}`), null, undefined, true))
  }
  // Whatever this round finds refused alone is remembered and left out of the next choice while
  // others remain, so the measured round starts on different records.
  await run(hub.flush.flushQueue())
  const before = postsOf(world)
  expect(await run(hub.flush.flushQueue())).toBe(0)
  // With 37 records left to try, for example, the refused posts hold 37, 19, 10, 5, 3, 2, 1, 1 and
  // 1. The third single refusal in a row ends the round after nine posts; without that limit all
  // the records would be tried alone.
  expect(postsOf(world) - before).toBeLessThan(12)
})

test.each(['before', 'while'])(
  'a page that is hidden %s it sends leaves the others their turn, and sends when its teacher is back',
  async (when) => {
    const world = hubPhone()
    const { run, phone, computer, open } = world
    await world.pair()
    const [hidden, other] = [open(), open()]
    for (const { hub } of [hidden, other]) await run(hub.account.verifyNativeAccount())
    // Leaves one more record waiting: its first post fails within the 100 ms, and the network is
    // whole again before the function returns.
    const keep = async (text: string) => {
      const repair = trouble(world, { request: 'failed' })
      await run(other.hub.submission.submit('class_note', note(text), null, undefined, true))
      await phone.clock.advance(100)
      repair()
    }
    const texts = () => computer.inbox.records().map(({ data }) => data['text'])

    await keep('一')
    // Half a second for a request, so that at 100 ms the sending page is still in the middle of
    // one.
    phone.network.trouble = () => ({ request: 500 })
    if (when === 'before') hidden.tab.hide()
    // Not awaited, because the page has to be hidden while this is still going on.
    void hidden.hub.flush.flushQueue()
    await phone.clock.advance(100)
    hidden.tab.hide()
    await phone.clock.advance(5000)
    phone.network.trouble = () => undefined
    // The other page gets its turn only if the hidden one has let go of the sending lock. The
    // record must then be there once, whatever the hidden page had already begun.
    await run(other.hub.flush.flushQueue())
    expect(texts()).toEqual(['一'])

    await keep('二')
    // With this page closed, nobody but the page coming back can send the second record, and no
    // `flushQueue` is called for it: being shown must be enough.
    other.tab.close()
    hidden.tab.show()
    await phone.clock.advance(1000)
    expect(texts()).toEqual(['一', '二'])
  },
)

test('a void asked for while another page saves the result goes behind it', async () => {
  const world = hubPhone()
  const { run, phone, computer, open } = world
  const { hub } = await world.pair()
  const other = open()
  for (const page of [hub, other.hub]) await run(page.config.getConfig())
  await phone.clock.advance(10_000)
  // Writes of one page reach the other 20 ms late, so two pages can give out the same place in the
  // queue.
  phone.storageLagMs = 20
  phone.network.trouble = ({ url }) => (url.endsWith('/trusted-owner') ? { reply: 100 } : undefined)
  const student = { student_uid: 'stu-50301', name: '某某', class_text: '五年级3班' }
  const records = [{ ...student, items: { run50: { raw: 8.9 } } }]
  await run(
    other.hub.submission.submit('fitness', { batch_id: 'fit-school', records }, null, undefined, true),
  )
  other.tab.close()
  // Less than the lag, so this page may number the void before it sees the result. Should both
  // have the same place, `bySendOrder` goes by `at`, and the void was made later.
  await phone.clock.advance(1)
  const struck = await run(voidFitness(hub, [student], { batchId: 'fit-school' }))
  expect(struck.state).toBe('local_pending')
  // One round is not enough: the void is held until a receipt proves the result booked. The first
  // round can send the result and fetch that receipt, a later one the void.
  for (let tick = 0; tick < 3; tick++) {
    await run(hub.flush.flushQueue())
    await run(hub.refresh.refreshKnown())
  }
  expect(computer.inbox.records().map(({ data }) => 'void_marks' in data)).toEqual([false, true])
})

// After the change of teacher the computer shows other books, in which this record is missing.
// That must not be taken for a loss that calls for another post.
test('a record that only the books of a colleague signed in since lack is not sent again', async () => {
  const { run, pair, open, computer } = hubPhone()
  const { hub } = await pair()
  const other = open()
  for (const page of [hub, other.hub]) await run(page.config.getConfig())
  await run(hub.submission.submit('class_note', note('记下')))
  computer.owner = otherTeacher
  await run(hub.refresh.refreshKnown())
  for (const page of [hub, other.hub]) {
    // Checked along with the flush, which also answers 0 when it could not send at all.
    expect(page.outbox.waitingCount()).toBe(0)
    expect(await run(page.flush.flushQueue())).toBe(0)
  }
})

test.each(['trusted-owner', 'inbox'])(
  'a record that another page sees booked during a slow answer to %s is no failure',
  async (name) => {
    const { run, pair, open, phone } = hubPhone()
    const { hub } = await pair()
    const other = open().hub
    for (const page of [hub, other]) await run(page.config.getConfig())
    await phone.clock.advance(10_000)
    // Used up by the first matching request; later ones, those of the other page included, are
    // answered at once.
    const slow = [{ reply: 5000 }]
    phone.network.trouble = ({ url }) => (url.endsWith(`/${name}`) ? slow.pop() : undefined)
    // Left running: its slow answer is still due when the other page has sent, refreshed and
    // emptied the outbox. The first page then finds its record gone and has to report it as
    // committed, not as failed.
    const sending = hub.submission.submit('class_note', note('记下'))
    await phone.clock.advance(1000)
    await run(other.flush.flushQueue())
    await run(other.refresh.refreshKnown())
    expect(other.outbox.read()).toEqual([])
    expect(await run(sending)).toMatchObject({ ok: true, state: 'committed' })
  },
)

test('news of the hub brings the number of records that wait, counted only for who reads it', async () => {
  const { run, pair, phone } = hubPhone()
  const { hub, tab } = await pair()
  phone.network.trouble = () => ({ request: 'failed' })
  await run(hub.submission.submit('class_note', note('跑道湿滑')))
  // Watched only from here, so that counting done while the record was submitted does not spoil
  // the zero below.
  const count = vi.spyOn(hub.outbox, 'waitingCount')
  const heard: { queue: number }[] = []
  const hear = () => tab.env.page.listen('pe-m-hub', (detail) => heard.push(detail as { queue: number }))
  const queues = () => heard.map(({ queue }) => queue)
  hear()
  hear()
  hub.connection.set('connected')
  // Two listeners have heard the news and nothing has been counted: reading `queue` is what starts
  // the count.
  expect([heard.length, count.mock.calls.length]).toEqual([2, 0])
  expect(queues()).toEqual([1, 1])
  count.mockImplementation(() => {
    throw new Error('The storage cannot be read')
  })
  // The same two messages now give 0 where they gave 1, so the number is worked out at each
  // reading, and a storage that fails does not break the listener.
  expect(queues()).toEqual([0, 0])
})

test('a refusal that comes before the computer has acknowledged the record counts only afterwards', async () => {
  const world = hubPhone()
  const { run, computer } = world
  const { hub } = await world.pair()
  // The computer takes records in without booking them, which leaves the verdict to the test.
  computer.books = false
  // The record arrives but its answer is lost, so the phone has no acknowledgement when the
  // refusal comes.
  const repair = trouble(world, { reply: 'failed' })
  const { qid = '' } = await run(hub.submission.submit('class_note', note('早到的拒收')))
  repair()
  await computer.inbox.refuse(qid, '没有这个班')
  await run(hub.refresh.refreshKnown())
  expect([hub.receipts.get(qid)?.awaitingLocalAck, hub.outbox.waitingCount()]).toEqual([true, 1])
  // Posting again fetches the missing acknowledgement. It counts as one sent, since the flush
  // counts what the computer took in, and the refusal known before then takes effect.
  expect(await run(hub.flush.flushQueue())).toBe(1)
  expect(hub.receipts.get(qid)).toMatchObject({ state: 'failed', reason: '没有这个班' })
  expect(hub.receipts.get(qid)).not.toHaveProperty('awaitingLocalAck')
  expect(hub.outbox.waitingCount()).toBe(0)
})

// The answer lost on the way and the request that never arrived look alike to the phone, and only
// the first may have left a record on the computer. Deleting is refused while a post may be under
// way and once the computer has the record, until it has clearly refused it.
test('a class test is deleted only while the computer cannot have it', async () => {
  const world = hubPhone()
  const { run, computer, phone } = world
  const { hub } = await world.pair()
  computer.books = false
  const submit = async () => (await run(hub.submission.submit('classscore', ropes, {}))).qid ?? ''

  const stop = trouble(world, { reply: 'failed' })
  const arrived = await submit()
  stop()
  await expect(run(discardClassscore(hub, arrived))).rejects.toThrow('正在发送')
  // A post counts as leaving for less than 60,000 ms; at exactly that age its outcome is merely
  // unknown, so the reason for refusing changes.
  await phone.clock.advance(60_000)
  await expect(run(discardClassscore(hub, arrived))).rejects.toThrow('已经收到')
  await run(hub.flush.flushQueue())
  await expect(run(discardClassscore(hub, arrived))).rejects.toThrow('已经收到')
  await computer.inbox.refuse(arrived, '分数不对')
  await run(hub.refresh.refreshKnown())
  expect(await run(discardClassscore(hub, arrived))).toBe(true)

  const repair = trouble(world, { request: 'failed' })
  const lost = await submit()
  await phone.clock.advance(60_000)
  repair()
  expect(await run(discardClassscore(hub, lost))).toBe(true)

  // Nobody is there to take it, so it never left.
  phone.network.trouble = () => ({ request: 'failed' })
  expect(await run(discardClassscore(hub, await submit()))).toBe(true)
  expect(hub.outbox.read()).toEqual([])

  const leaving = await submit()
  // The lock is held for 50 ms and the post is noted at the end of it. The deletion asked for in
  // between must still be refused, so what it saw before the lock was free cannot be what decides.
  const others = hub.locks.write(() => phone.clock.advance(50).then(() => hub.outbox.beginPost([leaving])))
  await expect(run(discardClassscore(hub, leaving))).rejects.toThrow('正在发送')
  await others
  // The two that never reached the computer have left the log as well, while the refused one keeps
  // its entry though it is gone from the outbox.
  expect(hub.log.week().map(({ qid }) => qid)).toEqual([leaving, arrived])
})

test('one student of a fitness record is taken out for a retest, the others stay', async () => {
  const world = hubPhone()
  const { run, phone } = world
  const { hub } = await world.pair()
  phone.network.trouble = () => ({ request: 'failed' })
  const records = ['u1', 'u2'].map((student_uid) => ({ student_uid, items: { run50: { raw: 8 } } }))
  const { qid = '' } = await run(hub.submission.submit('fitness', { batch_id: 'b', records }))
  // The answer has three forms: false when the student is not in the record, a number while others
  // remain, and true when the last one goes and the record with it.
  expect(await run(discardFitness(hub, qid, 'u3'))).toBe(false)
  expect(await run(discardFitness(hub, qid, 'u1'))).toBe(1)
  expect(hub.outbox.find(qid)?.data['records']).toEqual([records[1]])
  expect(await run(discardFitness(hub, qid, 'u2'))).toBe(true)
  expect(hub.outbox.read()).toEqual([])
})

test('students whose fitness results are in the books can be found again; one project taken back hides nobody', async () => {
  const world = hubPhone()
  const { run } = world
  const { hub, tab } = await world.pair()
  const studentsOf = (batchId: string) => committedStudents(tab.env, hub).get(batchId) ?? []
  const student = { student_uid: 'stu-50301', name: '某某', class_text: '五年级3班' }
  const records = [{ ...student, items: { run50: { raw: 8.9 } } }]
  await run(hub.submission.submit('fitness', { batch_id: 'fit-school', classId: 'c503', records }))
  expect(studentsOf('fit-school')).toEqual([])
  await run(hub.refresh.refreshKnown())
  expect(studentsOf('fit-school')).toEqual([student])
  // Takes back the only project this student has in the record, and the student must be found all
  // the same.
  await run(voidFitness(hub, [student], { batchId: 'fit-school', project: '50米跑' }))
  await run(hub.refresh.refreshKnown())
  // The empty outbox shows that the void has really been booked; were it still waiting, the
  // unchanged list would prove nothing.
  expect([hub.outbox.read(), studentsOf('fit-school')]).toEqual([[], [student]])
})

test('a refused class test goes again under its number; a refused correction is given up by a new record', async () => {
  const world = hubPhone()
  const { run, computer } = world
  const { hub } = await world.pair()
  const send = async (data: Payload, qid: string) => {
    const options = { qid, at: '2026-09-07T00:10:00.000Z', binding: hub.submission.binding() }
    return (await run(hub.submission.submit('classscore', data, null, options))).qid ?? ''
  }
  computer.books = false
  const first = await send(ropes, 'q-first000')
  await expect(run(retryClassscore(hub, first))).rejects.toThrow('还没有电脑明确失败的确认')
  await computer.inbox.refuse(first, '先核对')
  expect(await run(retryClassscore(hub, first))).toMatchObject({ ok: true })
  // Still one record, posted twice: a retry keeps its number, so the computer does not see a
  // second test.
  expect(computer.inbox.records()).toMatchObject([{ qid: first, posts: 2 }])
  await computer.inbox.accept(first)
  // The correction below needs this: once its original has left the outbox, it is held back until
  // a receipt shows the original booked.
  await run(hub.refresh.refreshKnown())

  // The base is the 120 of the original, to be corrected to 125.
  const change = { target_qid: first, student_uid: 'stu-50301', base_raw: 120, base_revision: 0, raw: 125 }
  const { scores: _, ...test } = ropes
  const correction = await send({ ...test, submission_id: 'q-fix00000', correction: change }, 'q-fix00000')
  await computer.inbox.refuse(correction, '基准已变化')
  const options = { qid: 'q-cancel00', at: '2026-09-07T00:20:00.000Z', binding: hub.submission.binding() }
  // Names the refused correction by its number and repeats its change. `givenUpBy` reads that
  // number, and because the correction is refused, the sending order lets this record pass it.
  const givenUp = {
    ...test,
    submission_id: options.qid,
    cancel_correction: { qid: correction, ...change },
  }
  // One differing unit is enough to be turned away. The same number is used again right after, so
  // the failed attempt must leave nothing behind.
  const altered = { ...givenUp, unit: '次' }
  await expect(run(cancelClassscore(hub, correction, altered, options))).rejects.toThrow('不一致')
  await run(cancelClassscore(hub, correction, givenUp, options))
  await run(hub.flush.flushQueue())
  await computer.inbox.accept(options.qid)
  await run(hub.refresh.refreshKnown())
  expect(hub.changes.cancelledClassscore(correction)?.qid).toBe(options.qid)
})

test('handed over again, a record is never there twice, and never with other content', async () => {
  const world = hubPhone()
  const { run, computer } = world
  const { hub } = await world.pair()
  const options = { qid: 'q-again000', at: '2026-09-07T00:10:00.000Z', binding: hub.submission.binding() }
  const submit = (data: Payload, changes = {}) =>
    run(hub.submission.submit('points', data, null, { ...options, ...changes }))
  // The first attempt stays in the outbox, so the next ones meet a waiting record with the same
  // number.
  const repair = trouble(world, { request: 'failed' })
  const points: Payload = { sid: 'batch-1', className: '五年级3班', classId: 'c503', rows: [] }
  expect(await submit(points)).toMatchObject({ queued: true })
  await expect(submit({ ...points, sid: 'batch-2' })).rejects.toThrow('内容或原电脑不一致')
  await expect(submit(points, { binding: null })).rejects.toMatchObject({ notEnqueued: true })
  repair()
  computer.books = false
  expect(await submit(points)).toMatchObject({ state: 'hub_received' })
  expect(await submit(points)).toMatchObject({ alreadyReceived: true, state: 'hub_received' })
  // Of all these attempts one post arrived: the failed one never did, and the last was answered
  // from the receipt.
  expect(computer.inbox.records()).toMatchObject([{ posts: 1 }])
})

test('an expired code and a signed-out computer keep the record and say so', async () => {
  const world = hubPhone()
  const { run, computer } = world
  const { hub } = await world.pair()
  computer.owner = null
  expect(await run(hub.submission.submit('class_note', note('没登录')))).toMatchObject({
    queued: true,
    computerAccountRequired: true,
  })
  expect(hub.connection.now().mode).toBe('computer-account')
  // A second obstacle on top of the missing owner: the phone now reports the expired code, and
  // both records still wait.
  computer.device.renewToken()
  expect(await run(hub.submission.submit('classscore', ropes))).toMatchObject({ queued: true, auth: true })
  expect([hub.connection.now().mode, hub.outbox.waitingCount()]).toEqual(['auth', 2])
})
