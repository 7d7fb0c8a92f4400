/*
 * Drives a simulated phone and computer through mishaps, such as killed pages, spoilt storage,
 * late replies, a moved computer or a clock set back, and checks that records still arrive and
 * that nothing blocks those after them. Typically a test keeps records, causes the trouble, ends
 * it, and then calls carryOn, which flushes the queue and fetches receipts as a page would. The
 * proof is in the states on the computer and in what is left in the outbox.
 */
import { expect, test } from 'vitest'
import type { Services } from '../create-services.ts'
import type { Payload } from '../records.ts'
import { hubPhone } from '../testing/hub-phone.ts'
import { note } from '../testing/note.ts'
import { voidClassscore } from './scores/voids.ts'
import { createQueueLocks } from './storage/queue-locks.ts'
import { createStorageRoom, RESERVE_KEY } from './storage/storage-room.ts'

type World = ReturnType<typeof hubPhone>

const student_uid = 'stu-50301'
const ropes = { className: '五年级3班', classId: 'c503', date: '2026-09-07', projectName: '跳绳', unit: '个' }
const score = (uid: string): Payload => ({
  ...ropes,
  scores: [{ student_uid: uid, name: '某某', score: 120 }],
})
const keep = (hub: Services, type: string, data: Payload) =>
  hub.submission.submit(type, data, null, undefined, true)
const statesOf = ({ computer }: World) => computer.inbox.records().map(({ state }) => state)

async function openPage({ open, run }: World) {
  const page = open()
  await run(page.hub.account.verifyNativeAccount())
  await run(page.hub.config.getConfig())
  return page
}

/** What a page does by itself in half a minute. */
async function carryOn({ run, phone }: World, hub: Services) {
  for (let tick = 0; tick < 4; tick++) {
    await run(hub.flush.flushQueue())
    await run(hub.refresh.refreshKnown())
    await phone.clock.advance(8000)
  }
}

function fill({ phone }: World) {
  phone.quota = phone.used
}

test.each([true, false])(
  'a score whose receipt a full phone gave up is corrected and voided (locks: %s)',
  async (locks) => {
    const world = hubPhone({ locks })
    const { run, phone } = world
    const { hub } = await world.pair()
    const { qid = '' } = await run(keep(hub, 'classscore', score(student_uid)))
    await carryOn(world, hub)
    fill(world)
    const change = { target_qid: qid, student_uid, base_revision: 0, base_raw: 120 }
    // The long note finds no room, and the phone gives up the receipt in trying; the note itself
    // fails, hence the catch, and is not among the four records at the end.
    await run(keep(hub, 'class_note', note('满'.repeat(2000)))).catch(() => undefined)
    expect(hub.receipts.get(qid)).toBeNull()

    phone.quota = 5_000_000
    await run(keep(hub, 'classscore', { ...ropes, correction: { ...change, raw: 125 } }))
    // The correction before it raised the revision from 0 to 1 and the score from 120 to 125, and
    // the void has to name that state; the later fields override those of the spread.
    await run(voidClassscore(hub, qid, { ...ropes, ...change, base_revision: 1, base_raw: 125 }))
    await run(keep(hub, 'classscore', score('stu-50302')))
    await carryOn(world, hub)
    // Score, correction, void and the second student's score.
    expect([statesOf(world), hub.outbox.read()]).toEqual([Array(4).fill('committed'), []])
  },
)

test('a phone that is full without its reserve still empties, behind a hundred refused records too', async () => {
  const world = hubPhone()
  const { run, phone } = world
  const { hub } = await world.pair()
  const keepRefused = async (count: number) => {
    for (let n = 0; n < count; n++) await run(keep(hub, 'classscore', score('stu-unknown')))
    await phone.clock.advance(1)
  }
  // Ninety records reach the computer and are refused; the ten kept after the network fails, and
  // the two notes, are still unsent when the phone fills up.
  await keepRefused(90)
  await carryOn(world, hub)
  phone.network.trouble = () => ({ request: 'failed' })
  await keepRefused(10)
  for (const text of ['短', '长'.repeat(2000)]) await run(keep(hub, 'class_note', note(text)))
  await run(hub.flush.flushQueue())
  phone.storage.delete(RESERVE_KEY)
  fill(world)
  phone.network.trouble = () => undefined
  await carryOn(world, (await openPage(world)).hub)
  // The first hundred on the computer are the refused ones. They stay in the outbox, while both
  // notes behind them are booked and gone.
  expect([statesOf(world).slice(100), hub.outbox.read().length]).toEqual([['committed', 'committed'], 100])
})

test('a page that was killed over the write lock keeps no later one from saving', async () => {
  const { phone, run, open } = hubPhone({ locks: false })
  const { env: usual } = open().tab
  const env = { ...usual, random: { ...usual.random, fraction: () => 0 } }
  const locks = createQueueLocks(env, createStorageRoom(env), () => 'later')
  // The lock still has 1,200 ms to run and its owner will never release it, so the later page has
  // to get past it by itself.
  const killed = { owner: 'killed', until: phone.clock.now() + 1200 }
  phone.storage.set('pe-m-queue-write-lock', JSON.stringify(killed))
  expect(await run(locks.write(() => 'saved', true))).toBe('saved')
})

test('two tabs that took the same place both send, a second result behind the first', async () => {
  const world = hubPhone()
  const { run, phone, computer } = world
  await world.pair()
  const [first, second] = [(await openPage(world)).hub, (await openPage(world)).hub]
  const result = (raw: number) => ({
    batch_id: 'fit-school',
    records: [{ student_uid, items: { run50: { raw } } }],
  })
  // One tab sees what the other stored only after 20 ms, but saves 1 ms later, so both take place
  // 1.
  phone.storageLagMs = 20
  phone.network.trouble = () => ({ request: 100 })
  // The computer takes records but books none, so the first result stays open and the second, for
  // the same student and batch, has to wait behind it.
  computer.books = false
  await run(keep(first, 'fitness', result(9.1)))
  await phone.clock.advance(1)
  await run(keep(second, 'fitness', result(8.8)))
  await carryOn(world, second)
  expect(second.outbox.read().map(({ queueOrder }) => queueOrder)).toEqual([1, 1])
  expect(computer.inbox.records()).toMatchObject([{ data: result(9.1) }])

  computer.books = true
  await computer.inbox.settle()
  await carryOn(world, second)
  expect([statesOf(world), second.outbox.read()]).toEqual([['committed', 'committed'], []])
})

test('whoever takes the address while the teacher is away gets neither code nor record', async () => {
  const world = hubPhone()
  const { run, phone, computer } = world
  await world.pair()
  const { hub, tab } = await openPage(world)
  // The reply takes 100 ms and the page is hidden after 50, so the computer has the record while
  // the phone does not know it.
  phone.network.trouble = () => ({ reply: 100 })
  const submitted = hub.submission.submit('class_note', note('跑道湿滑'))
  await phone.clock.advance(50)
  tab.hide()
  await phone.clock.advance(5000)

  // The origin is read before the computer moves, so it still means the old place, where something
  // else now answers with success.
  const { answer, origin } = computer
  const heard: string[] = []
  phone.network.trouble = () => undefined
  computer.origin = 'http://192.168.1.21:8765'
  computer.answer = async (call) => {
    if (!call.url.startsWith(origin)) return answer(call)
    // Collects header names only: a bare request to the old place is allowed, one that carries any
    // header fails the test.
    heard.push(...Object.keys(call.headers))
    return { status: 200, data: { ok: true } }
  }
  tab.show()
  expect(await run(submitted)).toMatchObject({ state: 'local_pending' })
  await carryOn(world, hub)
  expect([heard, statesOf(world)]).toEqual([[], ['committed']])
})

test('a record noted as received goes again when the computer says that it has none', async () => {
  const world = hubPhone()
  const { run, computer } = world
  const { hub } = await world.pair()
  const { answer } = computer
  // Says yes to records without storing them, so the phone notes a receipt for something that the
  // computer does not have.
  computer.answer = async (call) =>
    call.url.includes('/inbox') || call.url.includes('/receipts')
      ? { status: 200, data: { ok: true } }
      : answer(call)
  const { qid = '' } = await run(hub.submission.submit('class_note', note('跑道湿滑')))
  await run(hub.refresh.refreshKnown())
  expect(hub.receipts.get(qid)?.state).toBe('hub_received')
  computer.answer = answer
  await carryOn(world, hub)
  expect([statesOf(world), hub.outbox.read()]).toEqual([['committed'], []])
})

test('without locks a tab that never rests leaves the other its turn', async () => {
  const world = hubPhone({ locks: false })
  const { run } = world
  const [busy, other] = [world.open().hub, world.open().hub]
  let served = false
  const { clock } = world.phone.openTab().env
  // Holds the lock for 301 ms each time, and the loop asks for it again at once.
  const wholeTurn = () => new Promise<void>((resolve) => clock.after(301, resolve))
  const work = async () => {
    while (!served) await busy.locks.write(wholeTurn, true)
  }
  void work()
  await world.phone.clock.advance(100)
  const began = clock.now()
  const waited = await run(other.locks.write(() => clock.now() - began, true))
  served = true
  // The other tab asks 100 ms into the first turn, so about 201 ms remain. Had it to sit out a
  // second turn as well, it would wait at least 502.
  expect(waited).toBeLessThan(500)
})

test('a clock set back does not put off the search for a moved computer', async () => {
  const world = hubPhone()
  const { run, phone, computer } = world
  const { hub } = await world.pair()
  hub.discovery.configure({ budgetMs: 2000 })
  computer.origin = 'http://192.168.1.21:8765'
  phone.network.trouble = () => ({ request: 'lost' })
  expect(await run(hub.discovery.rediscover())).toMatchObject({ ok: false })
  phone.network.trouble = () => undefined
  // An hour back: a pause counted by this clock alone would last an hour longer. The search is
  // still put off right after, but must work once a minute has passed.
  phone.clock.setWall(phone.clock.now() - 3_600_000)
  expect(await run(hub.discovery.rediscover())).toMatchObject({ ok: false })
  await phone.clock.advance(60_000)
  expect(await run(hub.discovery.rediscover())).toMatchObject({ ok: true })
})

test.each<[string, (entry: object) => unknown]>([
  ['pe-m-queue-write-lock', () => '{"owner'],
  ['pe-m-queue-write-lock', () => 'null'],
  ['pe-m-queue-order.v1:["a1","s1"]', () => 'many'],
  ['pe-m-queue-item:q-0', (entry) => JSON.stringify({ ...entry, qid: 'q-0', data: null })],
])('a spoilt %s holds nothing up', async (key, spoil) => {
  const world = hubPhone({ locks: false })
  const { run, phone, computer } = world
  const before = (await world.pair()).hub
  computer.books = false
  await run(keep(before, 'classscore', score(student_uid)))
  await carryOn(world, before)
  phone.storage.set(key, String(spoil(before.outbox.read()[0] ?? {})))

  const { hub } = await openPage(world)
  const { qid = '' } = await run(keep(hub, 'classscore', score('stu-50302')))
  // The first record holds place 1, so the next must be 2 even where the stored counter cannot be
  // read.
  expect(hub.outbox.find(qid)?.queueOrder).toBe(2)
  computer.books = true
  await carryOn(world, hub)
  expect(statesOf(world)).toEqual(['committed', 'committed'])
})

test('odd answers reach a page as rows that are objects and as words of our own', async () => {
  const world = hubPhone()
  const { run, computer } = world
  const { answer } = computer
  const { students } = computer.school
  // Rows that are no objects must be left out, while the real students between them stay in order.
  const odd = { duties: [null, 7], students: [null, ...students, '李明'] }
  computer.answer = async (call) => {
    const reply = await answer(call)
    return call.url.includes('/config') ? { ...reply, data: { ...(reply.data as object), ...odd } } : reply
  }
  const { hub } = await world.pair()
  expect(hub.config.cached()).toMatchObject({ duties: [], students })
  expect(await run(hub.config.getConfig(true))).toMatchObject({ duties: [], students })

  computer.books = false
  const { qid = '' } = await run(hub.submission.submit('class_note', note('跑道湿滑')))
  // An object as reason is not passed on, though the failed state still is.
  const receipts = [{ qid, type: 'class_note', state: 'failed', reason: { code: 7 } }]
  computer.answer = async (call) =>
    call.url.includes('/receipts') ? { status: 200, data: { receipts } } : answer(call)
  await run(hub.refresh.refreshKnown())
  expect([hub.receipts.get(qid)?.state, hub.receipts.get(qid)?.reason]).toEqual(['failed', undefined])

  // The greeting still works, so the page holds the computer for reachable and goes on to the
  // config, where it gets HTML with status 200.
  computer.answer = async (call) =>
    call.url.includes('/hello') ? answer(call) : { status: 200, data: '<html>' }
  await expect(run(hub.config.getConfig(true))).rejects.toThrow('电脑返回的连接信息无法识别')
})
