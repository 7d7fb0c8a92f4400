/*
 * Plays the whole path of a transfer between a simulated phone and a simulated computer: records
 * are queued, sent in parts, adopted by a teacher and confirmed by receipts. The tests share
 * helpers that set up the phone and join the transfer members as a page would use them. Faults
 * come from outside the code under test, through network trouble, a changed clock or a wrapped
 * computer answer. Expectations mostly compare what still waits on the phone with what lies at the
 * computer, since staging alone must not count as saving.
 */
import { expect, test } from 'vitest'
import { PE_M_FINAL_BATCH_TRANSFER } from '../../../final/published/batch-transfer.ts'
import { batchOf, SCORES } from '../../../final/testing/sample-batch.ts'
import type { MHub, TransferSource } from '../mhub-api.ts'
import { giveUpSpare } from '../outbox/storage/spare.ts'
import type { Payload, QueueItem } from '../records.ts'
import { queueSummary } from '../summary/queue-summary.ts'
import { createReceiptRecordSummary } from '../summary/receipt-record-summary.ts'
import { hubPhone } from '../testing/hub-phone.ts'
import { createEarlierPairing } from './earlier-pairing.ts'
import { createLocalTransfer } from './envelope.ts'
import { createTransferLists } from './lists.ts'
import { readMarker } from './marks.ts'
import { createTransferReceipts } from './receipts.ts'
import { createStaging } from './stage-transfer.ts'

type World = ReturnType<typeof hubPhone>
type Page = ReturnType<World['open']>
type Stage = MHub['stageCrossComputerTransfer']

const owner = { accountId: 'a1', workspaceId: 's1' }
/**
 * The same two ids as in owner, in the string form that planted queue items carry as their
 * ownerScope.
 */
const scope = JSON.stringify(['a1', 's1'])

/**
 * The extra fields are spread last, so a test can add to the defaults or replace them.
 */
const rollcall = (more: Payload = {}): Payload => ({
  className: '五年级3班',
  date: '2026-09-07',
  mode: 'all-present',
  rosterUids: ['stu-50301'],
  ...more,
})

/** The members of a page, and how the connection page works with them. */
function transfersOf({ tab, hub }: Page, { run, computer }: World) {
  // One instance serves both the returned members and createEarlierPairing, so the two work from
  // the same lists.
  const lists = createTransferLists(tab.env, hub)
  const members = {
    ...lists,
    ...createStaging(tab.env, hub),
    ...createEarlierPairing(tab.env, hub, lists),
    ...createTransferReceipts(tab.env, hub),
  }
  return {
    ...members,
    async send(
      entries: TransferSource[],
      stage: Stage = (parts, sources) => members.stageLocalTransferParts(parts, undefined, sources),
    ) {
      // Only the first batch is sent, so the entries of a test have to fit into one. Without a
      // batch the stage gets empty lists.
      const [batch] = await run(createLocalTransfer(hub.digests).createBatches([], entries, owner))
      // The sources are the entries as the envelope holds them, not as the caller gave them. The
      // final true is the teacher's confirmation; the default stage drops it.
      return run(stage(batch?.parts ?? [], batch?.envelope.payload.entries ?? [], true))
    },
    /** A teacher saves everything that lies there, and the phone asks what became of it. */
    async saveAll() {
      // Adoption comes first, one transfer after another, because the computer has nothing to
      // confirm for a transfer that is merely staged.
      for (const { transferId } of computer.staging.transfers()) await computer.staging.adopt(transferId)
      return run(members.refreshLocalTransferReceipts({ teacherConfirmed: true }))
    },
  }
}

/** What the computer says of these records in place of the truth. */
function answerOtherwise(computer: World['computer'], lies: Readonly<Record<string, Payload>>) {
  // The earlier handler still does the work, so the computer's state stays truthful and only the
  // told rows differ.
  const honest = computer.answer
  computer.answer = async (call) => {
    const { status, data } = await honest(call)
    const { receipts } = data as { receipts?: Payload[] }
    if (!call.url.includes('/local-transfer-receipts') || !receipts) return { status, data }
    // A lie is looked up by qid and laid over the true row. A row without one spreads undefined,
    // which adds nothing.
    const told = receipts.map((row) => ({ ...row, ...lies[String(row['qid'])] }))
    return { status, data: { ...(data as Payload), receipts: told } }
  }
}

/** A roll call made before the phone knew any computer, then a page that is paired with one. */
async function recordedAlone(more?: Payload) {
  const world = hubPhone()
  const { hub } = world.open()
  await world.run(hub.account.verifyNativeAccount())
  await world.run(hub.config.getConfig())
  // Submitting before world.pair() is what gives the record the destination 'local'; after pairing
  // it would belong to that computer.
  await world.run(hub.submission.submit('rollcall', rollcall(more)))
  const page = await world.pair()
  return { world, page, transfers: transfersOf(page, world) }
}

test('what was recorded without a computer is looked through there, and then waits no longer', async () => {
  // A note of 270,000 characters makes the record too large for one part: it travels as two, as
  // the count below shows.
  const { world, page, transfers } = await recordedAlone({ note: 'x'.repeat(270_000) })
  const { computer, phone, run } = world
  const { hub, tab } = page
  let posts = 0
  // The second post loses its reply, which ends the first attempt. Later posts are answered after
  // a delay of 500, long enough for the page to lose focus in between.
  phone.network.trouble = ({ url }) => {
    if (!url.endsWith('/local-transfer-part')) return undefined
    posts += 1
    return posts === 2 ? { reply: 'failed' } : { reply: 500 }
  }
  await expect(transfers.send(transfers.localTransferEntries())).rejects.toThrow('暂时连不上教学电脑')

  const sending = transfers.send(transfers.localTransferEntries())
  // At 300 the reply due at 500 is still out. The page is then blurred for 1000, so the reply
  // arrives while it is out of sight, and the transfer must survive that.
  await phone.clock.advance(300)
  tab.blur()
  await phone.clock.advance(1000)
  tab.focus()
  expect(await run(sending)).toMatchObject({ ok: true, stagedOnly: true, businessCommitted: false })
  phone.network.trouble = () => undefined
  // Sending again after the lost reply does not double anything: two parts of two, and still one
  // record.
  expect(computer.staging.transfers()).toMatchObject([{ received: 2, count: 2, records: 1 }])
  // Staged is not booked: the computer's inbox is empty and the phone still counts the record as
  // waiting.
  expect([computer.inbox.records(), hub.outbox.waitingCount()]).toEqual([[], 1])
  expect(await run(transfers.refreshLocalTransferReceipts({ teacherConfirmed: true }))).toEqual([])

  expect(await transfers.saveAll()).toHaveLength(1)
  // The receipt takes the record off both lists, while the summary below still shows it, because
  // the phone keeps its copy.
  expect([transfers.localTransferEntries(), hub.outbox.waitingCount()]).toEqual([[], 0])
  expect(queueSummary(hub)).toMatchObject([{ state: 'committed', status: '已核对写入电脑，手机原件保留' }])
  expect(computer.inbox.records()).toMatchObject([{ type: 'rollcall', state: 'committed' }])
}, 30_000)

test('paired anew while parts are on their way: the rest stays here', async () => {
  const { world, page, transfers } = await recordedAlone({ note: 'x'.repeat(270_000) })
  const { phone, run, computer } = world
  phone.network.trouble = ({ url }) => (url.endsWith('/local-transfer-part') ? { reply: 1000 } : undefined)
  const sending = transfers.send(transfers.localTransferEntries())
  // Replies take 1000, so at 500 the first part is on its way and the second has not been sent.
  await phone.clock.advance(500)
  // The expectation is attached before the pairing starts, so that the rejection, which comes
  // during it, already has a handler.
  await Promise.all([
    expect(sending).rejects.toMatchObject({ pairChanged: true }),
    run(page.hub.pairing.connect(computer.address)),
  ])
  // The first part had reached the computer; the second was held back when the pairing changed.
  expect(computer.staging.transfers()).toMatchObject([{ received: 1, count: 2 }])
})

test('a hundred records are asked for at a time', async () => {
  const world = hubPhone()
  // From 1000 to 1100 makes 101 records, one more than a single request for receipts takes.
  for (let n = 1000; n < 1101; n++) {
    const qid = `q-planted-${n}`
    const item = {
      qid,
      type: 'rollcall',
      data: rollcall({ submission_id: qid }),
      at: '2026-09-07',
      destination: 'local',
    }
    // Written straight into storage before the page opens, so that the phone finds them as its
    // existing queue.
    world.phone.storage.set(`pe-m-queue-item:${qid}`, JSON.stringify({ ...item, ownerScope: scope }))
  }
  const page = await world.pair()
  const transfers = transfersOf(page, world)
  await transfers.send(transfers.localTransferEntries())
  expect(await transfers.saveAll()).toHaveLength(101)
  expect(page.hub.outbox.waitingCount()).toBe(0)
  const asked = world.phone.network.sent.filter(({ url }) => url.includes('/local-transfer-receipts'))
  // One request for 100 records and one for the last.
  expect(asked).toHaveLength(2)
})

test('a record that is changed after its confirmation waits again, until it is confirmed as it now is', async () => {
  const { world, page, transfers } = await recordedAlone()
  const { hub } = page
  await transfers.send(transfers.localTransferEntries())
  await transfers.saveAll()
  const [item] = hub.outbox.read()
  const qid = item?.qid ?? ''
  const first = hub.receipts.get(qid)
  await world.phone.clock.advance(1000)
  // A local record stays among the staged ones after its receipt, so it is asked for again. The
  // stored receipt must equal the first although the clock has moved on.
  await transfers.saveAll()
  expect(hub.receipts.get(qid)).toEqual(first)

  // The added lesson_id changes the fingerprint of the source, so the receipt, which holds the
  // earlier fingerprint, no longer speaks for this record.
  const changed = { ...item, data: rollcall({ submission_id: qid, lesson_id: 'L2' }) } as QueueItem
  await world.run(hub.locks.write((guard) => hub.outbox.change(qid, changed, guard)))
  expect([transfers.localTransferEntries().length, hub.transfers.confirmed(changed)]).toEqual([1, false])
  expect(createReceiptRecordSummary(hub)()).toEqual([])
  // The changed record has to be sent anew: the computer's row must carry the digest of the
  // content as it now stands.
  await transfers.send(transfers.localTransferEntries())
  await transfers.saveAll()
  expect([hub.outbox.waitingCount(), hub.transfers.confirmed(changed)]).toEqual([0, true])
})

test('records of an earlier computer go to the one that took its place', async () => {
  const world = hubPhone()
  const { phone, run, computer } = world
  const page = await world.pair()
  const { hub } = page
  // With requests failing, the record stays on the phone, bound to the first pairing.
  phone.network.trouble = () => ({ request: 'failed' })
  const { qid = '' } = await run(hub.submission.submit('rollcall', rollcall()))
  phone.network.trouble = () => undefined
  // With a new key and token the computer counts as another one after connecting, so the record
  // now belongs to an earlier computer.
  computer.device.renewKey()
  computer.device.renewToken()
  await run(hub.pairing.connect(computer.address))

  const transfers = transfersOf(page, world)
  const { crossComputerEntries, crossComputerSent, crossComputerSentCount, stageCrossComputerTransfer } =
    transfers
  const shown = crossComputerEntries()
  expect([shown.length, transfers.rollcallRecoveryEntries().length, crossComputerSentCount()]).toEqual([
    1, 1, 0,
  ])
  // Only the time differs from the stored record, and that is enough to refuse the entry.
  await expect(
    transfers.send([{ ...shown[0], at: '昨天' } as TransferSource], stageCrossComputerTransfer),
  ).rejects.toThrow('旧电脑记录已变化')
  await transfers.send(shown, stageCrossComputerTransfer)
  // Sending moves the record from the recovery list to the sent ones; the count goes from 0 to 1.
  expect([crossComputerSent(qid), crossComputerSentCount(), transfers.rollcallRecoveryEntries()]).toEqual([
    true,
    1,
    [],
  ])

  expect(await transfers.saveAll()).toMatchObject([{ qid }])
  // Nothing waits any longer, yet the outbox still holds the one record.
  expect([crossComputerEntries(), hub.outbox.waitingCount(), hub.outbox.read().length]).toEqual([[], 0, 1])
})

test('records go back only to the computer that they were made for', async () => {
  const world = hubPhone()
  const { phone, computer } = world
  await world.pair()
  // Plants a record for an address other than the paired one. The last argument can add the
  // identity of the computer that the record was made for.
  const earlier = (qid: string, type: string, data: Payload, more: Partial<QueueItem> = {}) => {
    const destination = 'http://192.168.1.9:8765:1a2b'
    const item = { qid, type, data, at: '2026-06-01T00:00:00.000Z', destination, ownerScope: scope, ...more }
    phone.storage.set(`pe-m-queue-item:${qid}`, JSON.stringify(item))
  }
  const own = computer.device.identity
  earlier('q-fitness-1', 'fitness', { batch_id: 'fit-school' }, { computerIdentity: own })
  earlier(
    'q-fitness-2',
    'fitness',
    { batch_id: 'fit-school' },
    { computerIdentity: { ...own, deviceId: own.deviceId.replace(/./g, '0') } },
  )
  // Planted without a computer identity, so its state below is 'no-proof', while the two fitness
  // records have a fingerprint to compare.
  earlier('q-final-001', 'final', { batchId: 'b1', itemName: '跳绳' })
  const page = world.open()
  await world.run(page.hub.account.verifyNativeAccount())
  const transfers = transfersOf(page, world)
  const [mine, foreign, final] = transfers.scoreRecoveryEntries() as [
    TransferSource,
    TransferSource,
    TransferSource,
  ]
  const { stageScoreRecovery } = transfers

  const { entries, paired } = await world.run(transfers.scoreRecoveryIdentitySummary())
  expect(entries.map(({ state }) => state)).toEqual(['fingerprint', 'fingerprint', 'no-proof'])
  expect([
    entries[0]?.fingerprint === paired.fingerprint,
    entries[1]?.fingerprint === paired.fingerprint,
  ]).toEqual([true, false])

  await expect(transfers.send([mine], stageScoreRecovery)).rejects.toThrow('电脑尚不支持原体测核对恢复')
  // Changes the running computer without pairing again; the same transfer was refused a line
  // earlier for want of these capabilities.
  Object.assign(computer.capabilities, { fitnessRecovery: 1, finalRecovery: 1 })
  await expect(transfers.send([mine, final], stageScoreRecovery)).rejects.toThrow('一次只送同一类成绩原件')
  await expect(transfers.send([mine, foreign], stageScoreRecovery)).rejects.toThrow(
    '原件的设备证明与当前电脑不一致',
  )
  // Replaces the true that send passes with false, to show that the teacher's confirmation is
  // required here.
  const unconfirmed: Stage = (parts, sources) => stageScoreRecovery(parts, sources, false)
  await expect(transfers.send([mine], unconfirmed)).rejects.toThrow('原体测尚未转送')
  // None of the four refused attempts left anything at the computer.
  expect(computer.staging.transfers()).toEqual([])

  await transfers.send([mine], stageScoreRecovery)
  await transfers.send([final], stageScoreRecovery)
  // Only the record whose identity names another device is left; it stays out of the receipts as
  // well, having no marker of a transfer to this computer.
  expect(transfers.crossComputerEntries().map(({ qid }) => qid)).toEqual([foreign.qid])
  expect((await transfers.saveAll()).map(({ qid }) => qid)).toEqual([mine.qid, final.qid])
  expect(transfers.scoreRecoveryEntries()).toEqual([foreign])
})

test('a row that proves nothing keeps no other back; one of an earlier transfer still counts', async () => {
  const { world, page, transfers } = await recordedAlone()
  const { hub } = page
  const [known] = hub.outbox.read()
  // Stores a copy of the known record under the given qid, bound to an earlier computer. Under the
  // known qid it replaces the record itself.
  const keepForEarlier = (qid = '') => {
    const destination = 'http://192.168.1.9:8765:1a2b'
    const item = { ...known, qid, destination, data: rollcall({ submission_id: qid }) } as QueueItem
    return world.run(hub.locks.write((guard) => hub.outbox.change(qid, item, guard)))
  }
  const sendAll = () => transfers.send(transfers.crossComputerEntries(), transfers.stageCrossComputerTransfer)
  await keepForEarlier(known?.qid)
  await sendAll()
  for (const qid of ['q-second-01', 'q-third-001']) await keepForEarlier(qid)
  expect(queueSummary(hub).map(({ status }) => status)).toEqual([
    '已转送当前电脑，等待电脑逐条确认',
    '等待连接原配对电脑',
    '等待连接原配对电脑',
  ])
  // Read before the second send, so that it holds the id and revision of the first transfer. A row
  // may answer any of the transfers that transfersOf finds in a marker.
  const first = readMarker(page.tab.env, known?.qid ?? '')
  await sendAll()

  answerOtherwise(world.computer, {
    [known?.qid ?? '']: { transferId: first?.transferId, revision: first?.revision },
    'q-second-01': { readback: false },
  })
  await expect(transfers.saveAll()).rejects.toMatchObject({
    invalidReceipts: 1,
    receipts: [{ qid: known?.qid }, { qid: 'q-third-001' }],
  })
  expect(hub.outbox.waiting().map(({ qid }) => qid)).toEqual(['q-second-01'])
})

test('what a full phone has forgotten counts out of whichever transfer it was saved', async () => {
  const { world, page, transfers } = await recordedAlone()
  const { hub, tab } = page
  await transfers.send(transfers.localTransferEntries())
  const known = hub.outbox.read()[0] as QueueItem
  const first = readMarker(tab.env, known.qid)
  // The call in the condition does the work; the loop runs until there is nothing left to give up.
  // The first marker has to be read before it.
  while (giveUpSpare(tab.env, hub)) {}
  const second = { ...known, qid: 'q-second-01' }
  await world.run(hub.locks.write((guard) => hub.outbox.change(second.qid, second, guard)))
  await transfers.send(transfers.localTransferEntries())

  // The row names the forgotten transfer. For a record made alone requireStagedHere asks only for
  // a well-formed id and revision, not for the pair in the present marker, so it still counts.
  answerOtherwise(world.computer, {
    [known.qid]: { transferId: first?.transferId, revision: first?.revision },
  })
  expect(await transfers.saveAll()).toHaveLength(2)
})

// The columns are the title, the request whose answer is altered, the fields laid over that
// answer, and the start of the expected message. In the last case 'local-transfer-x' lacks the 32
// hex digits of a transfer id, so the row answers no transfer.
test.each<[string, string, Payload, string]>([
  [
    'an echo that claims to have booked',
    'local-transfer-part',
    { businessCommitted: true },
    '电脑暂存回执与本机资料不一致',
  ],
  ['an echo for less than was sent', 'local-transfer-part', { received: 0 }, '电脑暂存回执与本机资料不一致'],
  ['an unfinished transfer', 'local-transfer-part', { complete: false }, '电脑尚未收齐本机资料'],
  [
    'a record not read back',
    'local-transfer-receipts',
    { readback: false },
    '电脑逐项回执与原件、归属或原账读回不一致',
  ],
  [
    'another record',
    'local-transfer-receipts',
    { sourceDigest: '0'.repeat(64) },
    '电脑逐项回执与原件、归属或原账读回不一致',
  ],
  [
    'another school',
    'local-transfer-receipts',
    { owner: { accountId: 'a1', workspaceId: 's2' } },
    '电脑逐项回执与原件、归属或原账读回不一致',
  ],
  [
    'another transfer',
    'local-transfer-receipts',
    { transferId: 'local-transfer-x' },
    '这条原件送往另一台核对电脑',
  ],
])('the computer is not believed: %s', async (_, request, lie, message) => {
  const { world, page, transfers } = await recordedAlone()
  const { computer } = world
  const honest = computer.answer
  computer.answer = async (call) => {
    const { status, data } = await honest(call)
    if (!call.url.includes(`/${request}`)) return { status, data }
    const { receipts } = data as { receipts?: Payload[] }
    // An answer with receipts gets the lie on its rows, any other on its top level, so one table
    // serves both requests.
    const told = receipts
      ? { ...(data as Payload), receipts: receipts.map((row) => ({ ...row, ...lie })) }
      : { ...(data as Payload), ...lie }
    return { status, data: told }
  }
  // Sending and saving form one promise, because the lie decides which of the two fails.
  const work = async () => {
    await transfers.send(transfers.localTransferEntries())
    return transfers.saveAll()
  }
  await expect(work()).rejects.toThrow(message)
  // Whatever the lie was, the record still waits and no receipt was stored.
  expect([page.hub.outbox.waitingCount(), page.hub.receipts.all()]).toEqual([1, []])
})

test('a term-end batch goes to the paired computer of the same teacher', async () => {
  const world = hubPhone()
  const { phone, run, computer } = world
  const page = await world.pair()
  const { stageFinalBatchParts } = transfersOf(page, world)
  const [part] = (await PE_M_FINAL_BATCH_TRANSFER.create(batchOf([SCORES]), owner)).parts
  if (!part) throw new Error('the batch has no part')
  // The part is otherwise unchanged, so the refusal rests on the account alone.
  const foreign = { ...part, owner: { ...owner, accountId: 'a2' } }
  await expect(run(stageFinalBatchParts([foreign]))).rejects.toThrow('批次归属与当前教师账号、学校不一致')
  // Only posts lose their reply; other requests to the computer go through.
  phone.network.trouble = ({ method }) => (method === 'POST' ? { reply: 'failed' } : undefined)
  await expect(run(stageFinalBatchParts([part]))).rejects.toThrow('暂时连不上教学电脑')
  phone.network.trouble = () => undefined
  const progress: number[][] = []
  const sent = await run(stageFinalBatchParts([part], (...step) => progress.push(step)))
  expect([sent, progress]).toEqual([{ ok: true, transferId: part.transferId }, [[1, 1]]])
  // The part was posted twice, once with its reply lost, and counts as received once.
  expect(computer.staging.transfers()).toMatchObject([{ kind: 'batch', received: 1 }])
})
