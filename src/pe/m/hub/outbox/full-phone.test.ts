/*
 * Runs a simulated phone whose storage is full or nearly so, to show that saving, transfer and
 * pairing go on and that no record is handed over twice. Records are first kept on the phone, then
 * reach a computer either by flushing or by staging and adopting a transfer. After that, what they
 * leave in storage is spare and may be given up for room, unless something still needs it. Setting
 * the quota to what is used forces the next write to find its own room.
 */
import { expect, test } from 'vitest'
import { defaultOwner } from '../../../../../stand-ins/owners.ts'
import { createFormDrafts } from '../../shell/drafts/store.ts'
import { saveLocalRoster } from '../config/local-roster.ts'
import type { Services } from '../create-services.ts'
import type { Payload } from '../records.ts'
import { queueSummary } from '../summary/queue-summary.ts'
import { hubPhone, testComputer } from '../testing/hub-phone.ts'
import { createEarlierPairing } from '../transfer/earlier-pairing.ts'
import { createLocalTransfer } from '../transfer/envelope.ts'
import { createTransferLists } from '../transfer/lists.ts'
import { createTransferReceipts } from '../transfer/receipts.ts'
import { createStaging } from '../transfer/stage-transfer.ts'
import { giveUpSpare } from './storage/spare.ts'

type World = ReturnType<typeof hubPhone>
type Page = ReturnType<World['open']>
type Computer = World['computer']

/**
 * A transferred record leaves all three keys behind, one that was flushed and booked only its
 * receipt; the copies made below rely on this.
 */
const ITEM = 'pe-m-queue-item:'
const RECEIPT = 'pe-m-business-receipt:'
const MARKER = 'pe-m-local-transfer-target:'

const ofClass = { className: '五年级3班', classId: 'c503', date: '2026-09-07' }
const score = (uid: string, value: number, projectName = '跳绳'): Payload => ({
  ...ofClass,
  projectName,
  unit: '个',
  scores: [{ student_uid: uid, name: '某某', score: value }],
})
const keep = ({ submission }: Services, data: Payload) =>
  submission.submit('classscore', data, null, undefined, true)
const keysOf = ({ phone }: World, prefix: string) =>
  [...phone.storage.keys()].filter((key) => key.startsWith(prefix))

async function openPage({ open, run }: World) {
  const page = open()
  await run(page.hub.account.verifyNativeAccount())
  await run(page.hub.config.getConfig())
  return page
}

/** Lays these records before a computer, where a teacher saves them all, and hears of it. */
async function saveThere({ tab, hub }: Page, { run }: World, computer: Computer, cross = false) {
  const lists = createTransferLists(tab.env, hub)
  const { stageLocalTransferParts } = createStaging(tab.env, hub)
  const { stageCrossComputerTransfer } = createEarlierPairing(tab.env, hub, lists)
  const entries = cross ? lists.crossComputerEntries() : lists.localTransferEntries()
  const [batch] = await run(createLocalTransfer(hub.digests).createBatches([], entries, defaultOwner))
  const parts = batch?.parts ?? []
  const sources = batch?.envelope.payload.entries ?? []
  await run(
    cross
      ? stageCrossComputerTransfer(parts, sources, true)
      : stageLocalTransferParts(parts, undefined, sources),
  )
  // Has to come before the refresh, which fetches what became of the staged records.
  for (const { transferId } of computer.staging.transfers()) await computer.staging.adopt(transferId)
  await run(createTransferReceipts(tab.env, hub).refreshLocalTransferReceipts({ teacherConfirmed: true }))
}

/** So many scores from before the phone knew a computer, which one has since taken into its books. */
async function transferred(count: number, options?: Parameters<typeof hubPhone>[0]) {
  const world = hubPhone(options)
  const { hub } = await openPage(world)
  for (let n = 0; n < count; n++) await world.run(keep(hub, score('stu-50301', 100 + n)))
  const page = await world.pair()
  await saveThere(page, world, world.computer)
  expect(queueSummary(page.hub).map(({ state }) => state)).toEqual(Array(count).fill('committed'))
  return { world, page }
}

/** Ten class tests of 45 students, the last five out of reach of the computer. */
async function takeTenTests({ tab, hub }: Page, { phone, run, computer }: World) {
  const drafts = createFormDrafts(tab.env, hub.scope)
  for (let lesson = 0; lesson < 10; lesson++) {
    // From the sixth test on every request fails, so 5 × 45 = 225 records pile up on the phone.
    if (lesson === 5) phone.network.trouble = () => ({ request: 'failed' })
    const scores: Payload[] = []
    for (const { student_uid } of computer.school.students.slice(0, 45)) {
      scores.push(score(student_uid, 120, `第${lesson}项`))
      drafts.write('class', `class:五年级3班:${lesson}`, { scores })
      await run(keep(hub, scores.at(-1) ?? {}))
    }
    await run(hub.flush.flushQueue())
    await run(hub.refresh.refreshKnown())
  }
  phone.network.trouble = () => undefined
  await run(hub.config.getConfig(true))
  // Ends only when nothing waits; a queue that stops moving shows as a timeout.
  while (hub.outbox.waitingCount() > 0) await run(hub.flush.flushQueue())
  await run(hub.refresh.refreshKnown())
}

/** Everything that the phone could still hand to a computer. */
function offered({ tab, hub }: Page) {
  const lists = createTransferLists(tab.env, hub)
  return [...lists.localTransferEntries(), ...lists.crossComputerEntries(), ...hub.outbox.waiting()]
}

/** A draft for which there is no room left. */
function writeLarge({ tab, hub }: Page, { phone }: World) {
  phone.quota = phone.used
  createFormDrafts(tab.env, hub.scope).write('snap', 'photo', { photo: 'x'.repeat(500) })
}

test.each([
  ['characters', false],
  ['bytes, as on an iPhone', true],
])(
  'a phone full of booked scores, counted in %s, takes ten more class tests',
  async (_, iPhone) => {
    const { world, page } = await transferred(1, { iPhone })
    const { phone, run, computer } = world
    const alone = page.hub.outbox.read()[0]?.qid ?? ''
    const booked = (await run(keep(page.hub, score('stu-50302', 120)))).qid ?? ''
    await run(page.hub.flush.flushQueue())
    await run(page.hub.refresh.refreshKnown())
    // Writes twins straight into storage until so much is used. The last four characters of the
    // number become a counter from 1000, and the old number is replaced inside the text too, so
    // key and content agree.
    const copy = (qid: string, prefixes: string[], until: number) => {
      for (let n = 1000; phone.used < until; n++) {
        const twin = `${qid.slice(0, -4)}${n}`
        for (const prefix of prefixes)
          phone.storage.set(prefix + twin, phone.storage.get(prefix + qid)?.replaceAll(qid, twin) ?? '')
      }
    }
    // A quarter of the space goes to plain receipts, the rest to transferred records with item,
    // receipt and marker.
    copy(booked, [RECEIPT], phone.quota / 4)
    copy(alone, [ITEM, RECEIPT, MARKER], phone.quota)
    // The last twin may overshoot the quota; now exactly nothing is free.
    phone.quota = phone.used

    const next = await openPage(world)
    saveLocalRoster(next.tab.env, next.hub, [{ uid: 'L-1', name: '陈小雨' }])
    await takeTenTests(next, world)
    // Ten tests of 45 make 450, and the two pattern records make 452; the twins exist only on the
    // phone.
    expect(computer.inbox.records().filter(({ state }) => state === 'committed')).toHaveLength(452)
    expect(offered(await openPage(world))).toEqual([])
  },
  120_000,
)

test('an iPhone that began without a computer hands over 4,000 scores, and takes ten more class tests', async () => {
  const world = hubPhone({ iPhone: true })
  const { phone, run, computer } = world
  const { qid = '' } = await run(keep((await openPage(world)).hub, score('stu-50301', 100)))
  const text = phone.storage.get(ITEM + qid) ?? ''
  // Numbers 1001 to 4999 give 3,999 twins, with the first record 4,000; the ten tests bring the
  // computer to 4,450.
  for (let n = 1001; n < 5000; n++) {
    const twin = `${qid.slice(0, -4)}${n}`
    phone.storage.set(ITEM + twin, text.replaceAll(qid, twin))
  }
  const page = await world.pair()
  await saveThere(page, world, computer)
  expect(offered(page)).toEqual([])
  await takeTenTests(await openPage(world), world)
  expect(computer.inbox.records().filter(({ state }) => state === 'committed')).toHaveLength(4450)
}, 120_000)

test('a transferred record leaves a full phone whole, wherever the page ends, and is never offered again', async () => {
  // Lets the page die after one storage write, then after two, and so on, until a run gets through
  // without dying. Thus each point between two writes is tried.
  for (let writes = 1; ; writes++) {
    const { world, page } = await transferred(2)
    const { phone, computer } = world
    const left = () => [ITEM, RECEIPT, MARKER].flatMap((prefix) => keysOf(world, prefix))
    phone.crashAfterWrites(writes)
    await page.tab.outcome((async () => writeLarge(page, world))()).catch(() => undefined)
    const crashed = !page.tab.alive
    phone.crashAfterWrites(Number.POSITIVE_INFINITY)
    const next = await openPage(world)
    // The round is listed on both sides so that a failure tells after how many writes it happened.
    // Two records on the computer mean that none was sent again.
    expect([writes, offered(next), computer.inbox.records().length]).toEqual([writes, [], 2])
    // Gives up piece by piece until nothing spare is left; then no key of the two records may
    // remain, not even one orphaned by the crash.
    while (giveUpSpare(next.tab.env, next.hub)) {}
    expect([writes, left()]).toEqual([writes, []])
    if (!crashed) return
  }
}, 60_000)

test('what a page would hand over anew stays: in its draft, or made for another computer', async () => {
  const { world, page: first } = await transferred(1)
  const { phone, run, computer: school } = world
  const qid = first.hub.outbox.read()[0]?.qid ?? ''
  const home = testComputer(() => new Date(phone.clock.now()), 'http://192.168.1.30:8765')
  const atSchool = school.answer
  // The phone has one network, so the school's answer function passes on calls that go to the
  // other computer.
  school.answer = (call) => (call.url.startsWith(home.origin) ? home.answer(call) : atSchool(call))
  phone.network.trouble = () => ({ request: 'failed' })
  // Kept while nothing can be sent, so this record waits with the school as its destination.
  const made = (await run(keep(first.hub, score('stu-50302', 90)))).qid ?? ''
  phone.network.trouble = () => undefined
  const binding = first.hub.submission.binding()
  const drafts = createFormDrafts(first.tab.env, first.hub.scope)
  // This draft still names the transferred record, which has to keep its item from being given up.
  drafts.write('rollcall', 'rollcall:五年级3班', { submission: { qid, binding } }, 'elsewhere')

  const page = world.open()
  await run(page.hub.account.verifyNativeAccount())
  await run(page.hub.pairing.connect(home.address))
  // Takes the waiting record to the second computer, so afterwards each computer holds one.
  await saveThere(page, world, home, true)
  while (giveUpSpare(page.tab.env, page.hub)) {}
  // Everything spare is already gone, so the write must fail rather than take one of the two
  // records.
  expect(() => writeLarge(page, world)).toThrow('手机存储空间不足或不可用')
  expect(page.hub.outbox.read().map((item) => item.qid)).toEqual([qid, made])

  // With the draft gone the first record is spare and makes room; the other stays, as it was made
  // for the school.
  drafts.clear('rollcall', 'rollcall:五年级3班', 'elsewhere')
  writeLarge(page, world)
  phone.quota = 5_000_000
  await run(page.hub.pairing.connect(school.address))
  const back = await openPage(world)
  // Back at the school the kept item must not be sent, for it is booked on the other computer;
  // both still count one record.
  await run(back.hub.flush.flushQueue())
  expect([back.hub.outbox.read().map((item) => item.qid), offered(back)]).toEqual([[made], []])
  expect([school, home].map(({ inbox }) => inbox.records().length)).toEqual([1, 1])
})

test('a full phone pairs with another computer at the first try', async () => {
  const world = hubPhone()
  const { phone, run, computer: school } = world
  const { hub } = await world.pair()
  await run(hub.submission.submit('classscore', score('stu-50301', 90)))
  await run(hub.refresh.refreshKnown())
  const home = testComputer(() => new Date(phone.clock.now()), 'http://192.168.100.130:8765')
  const atSchool = school.answer
  school.answer = (call) => (call.url.startsWith(home.origin) ? home.answer(call) : atSchool(call))
  phone.quota = phone.used
  await run(hub.pairing.connect(home.address))
  // The one receipt is still there, so room for the new pairing was not bought with it.
  expect([hub.pairs.computer()?.origin, keysOf(world, RECEIPT).length]).toEqual([home.origin, 1])
})

test('a full phone knows where it has transferred a record to, and that it is booked there', async () => {
  const world = hubPhone()
  await world.run(keep((await openPage(world)).hub, score('stu-50301', 90)))
  const page = await world.pair()
  world.phone.quota = world.phone.used
  await saveThere(page, world, world.computer)
  expect(offered(page)).toEqual([])
})

test('a record that is too long for a full phone to note where it went is handed over all the same', async () => {
  const world = hubPhone()
  const { phone, run, computer } = world
  const scores = [{ student_uid: 'stu-50301', name: '某'.repeat(30_000), score: 90 }]
  await run(keep((await openPage(world)).hub, { ...score('stu-50301', 90), scores }))
  const page = await world.pair()
  phone.quota = phone.used
  // No staging is repeated after this failure: with room again, one refresh alone finds the
  // receipt, so the computer did get the record.
  await expect(saveThere(page, world, computer)).rejects.toThrow('手机存储空间不足')
  phone.quota = 5_000_000
  const { refreshLocalTransferReceipts } = createTransferReceipts(page.tab.env, page.hub)
  expect(await run(refreshLocalTransferReceipts({ teacherConfirmed: true }))).toHaveLength(1)
})
