/*
 * Drives the page's session against a simulated phone, app, network and computer, and checks both
 * the texts the teacher reads and what reaches the computer. A test creates one world, plants
 * records or a roster in its storage, opens a page on a tab of that phone and hands its
 * asynchronous work to the world's run. Storage, clock and network belong to the world and not to
 * the tab, so a second page opened on it finds what the first one left behind. Waiting is done by
 * advancing the world's clock.
 */
import { expect, test } from 'vitest'
import { signedIn } from '../../../../kit/env/test-env.ts'
import { createHub } from '../../hub/create-hub.ts'
import { createDigests } from '../../hub/link/proof/text-digest.ts'
import type { QueueItem } from '../../hub/records.ts'
import { hubPhone, testComputer } from '../../hub/testing/hub-phone.ts'
import { createLocalTransfer } from '../../hub/transfer/envelope.ts'
import { openRecording, pupilsOf } from '../../recording/testing/open-recording.ts'
import { createSession as createClassTest } from '../class/session.ts'
import { createSession as createRollCall } from '../rollcall/session.ts'
import { createConnectionPage } from './session.ts'
import type { Transfer } from './transfers/review-and-send.ts'

type World = ReturnType<typeof hubPhone>

/**
 * Gives each page a tab and a hub of its own. The fragment decides what the page is opened for,
 * such as '#resume-current', and ask says yes unless a test brings its own answer.
 */
function openPage({ phone }: World, fragment = '', ask = async (_: string) => true) {
  const tab = phone.openTab({ address: `https://localhost/pe/m/connection.html${fragment}` })
  const { hub, watchTeacherContext, loadReceipts } = createHub(tab.env)
  const page = createConnectionPage({
    env: tab.env,
    hub,
    watchTeacher: watchTeacherContext,
    loadReceipts,
    // The list itself is inert here; the tests read the counts in the view and the state of the
    // transfers instead.
    mountIndex: () => ({ update() {}, open() {}, restore: () => false, pause() {} }),
    bookmark: { keep() {}, take: () => undefined },
    openScanner() {},
    pack: createLocalTransfer(createDigests({ subtle: tab.env.subtle })).createBatches,
    ask,
  })
  return { tab, hub, page }
}

/**
 * Names the account and school that the tests are signed in with. It is part of the roster's
 * storage key and the owner of each planted record, so a different string would make them somebody
 * else's.
 */
const scope = JSON.stringify(['a1', 's1'])

/** Records that lie on the phone, made without a computer or for an earlier one. */
function plant({ phone }: World, type: string, destination: string, ...qids: string[]) {
  for (const qid of qids) {
    // The same roll-call data serves every type, so a planted 'fitness' record differs from a
    // 'rollcall' only in its type.
    const data = {
      className: '五年级3班',
      date: '2026-09-07',
      mode: 'all-present',
      rosterUids: ['stu-50301'],
    }
    // The qid has to agree in three places: on the item, as submission_id inside its data, and in
    // the storage key below.
    const item: QueueItem = {
      qid,
      type,
      data: { ...data, submission_id: qid, batch_id: 'fit-school' },
      at: '2026-09-07T00:30:00.000Z',
      destination,
      ownerScope: scope,
    }
    phone.storage.set(`pe-m-queue-item:${qid}`, JSON.stringify(item))
  }
}

/** The teacher looks the list through, and sends it. */
async function send({ run }: World, list: Transfer) {
  // The order counts: a list that was looked at but not confirmed is refused by send with a
  // request to confirm first.
  await run(list.look())
  list.confirm(true)
  await run(list.send())
}

// Of four classes three are touched. The first has a mark that was not handed in, the second a
// typed value, and the third a roll call that was submitted. The question therefore has to name
// the first two and leave out the third and the untouched fourth.
test('before the first computer closes the way to marks and typed values, the teacher is asked', async () => {
  const world = hubPhone()
  const { run, computer, phone } = world
  const classes = ['五（1）班', '五（2）班', '五（3）班', '五（4）班']
  const roster = classes.map((className, at) => ({
    uid: `own-${at}`,
    name: `学生${at}`,
    className,
    gender: '男',
  }))
  // The roster is stored under the teacher's scope before any recording page opens, so that pupils
  // can be picked without a computer.
  phone.storage.set(`pe-m-local-roster.v1:${scope}`, JSON.stringify(roster))
  const open = (name: string, at: number) =>
    openRecording(world, `https://localhost/pe/m/${name}.html?c=${classes[at]}`)
  const call = async (at: number) => {
    const { parts } = await open('rollcall', at)
    const session = createRollCall(parts)
    session.tap(pupilsOf(session)(0))
    return session
  }
  await call(0)
  const { parts } = await open('class', 1)
  const test = createClassTest({ ...parts, timing: () => null })
  await test.entry.choose(pupilsOf(test)(0))
  // The value is typed and then left standing; nothing in this test hands it in.
  test.entry.type('99')
  const handedIn = await call(2)
  handedIn.submit()
  await phone.clock.advance(1000)

  // Collects each question, so that the number of times the teacher was asked can be checked as
  // well as the wording.
  const asked: string[] = []
  let answer = false
  const { page, hub } = openPage(world, '', async (question) => {
    asked.push(question)
    return answer
  })
  await run(page.start())
  page.panel.type(computer.address)
  await run(page.connect())
  // A refusal leaves no trace: no computer address is kept and the page is free for the next step.
  expect([hub.computerAddress(), page.work.value]).toEqual(['', undefined])
  answer = true
  await run(page.connect())
  expect(hub.computerAddress()).not.toBe('')
  // By now a computer address is stored, so this third connection must not ask again.
  page.panel.type(computer.address)
  await run(page.connect())
  // Two connections asked, the refused and the accepted one. Cutting each question at '还有' leaves
  // just the class names, joined by '、'.
  expect(asked.map((question) => question.split('还有')[0])).toEqual(Array(2).fill('五（1）班、五（2）班'))
})

/**
 * Differs from the destination of the computer paired in these tests, so records planted with it
 * count as those of an earlier one.
 */
const EARLIER = 'http://192.168.1.9:8765:1a2b'

// The app answers after 100 ms and the network after 200 ms. A loss of focus at 50 ms thus falls
// into the app's answer, and one at 500 ms into the later requests to the computer.
test.each([
  ['while the app is asked for the teacher', 50],
  ['while the computer is asked for its roster', 500],
])('a permission question %s ends neither the start nor the pairing', async (_, moment) => {
  const world = hubPhone({ app: { replyMs: 100 } })
  const { phone, run, computer } = world
  phone.network.trouble = () => ({ reply: 200 })
  const { tab, page } = openPage(world)
  // The work is already running when it is passed in, so the moment counts from its start. The
  // focus stays away for a whole second, in which answers arrive while the page is in the
  // background.
  const interrupted = async (work: Promise<unknown>) => {
    await phone.clock.advance(moment)
    tab.blur()
    await phone.clock.advance(1000)
    tab.focus()
    await run(work)
  }
  await run(page.start())
  page.panel.type(computer.address)
  await interrupted(page.connect())
  expect(page.message.value?.text).toContain('已取得电脑名单')
  await interrupted(page.refreshRoster())
  expect([page.view.value.card.connected, page.message.value?.tone]).toEqual([true, 'ok'])
})

test('once the teacher has signed out, nothing of theirs stays; signed in again, it is back', async () => {
  const world = hubPhone()
  const { app, run } = world
  await world.pair()
  plant(world, 'rollcall', 'local', 'q-alone-0001')
  const { page } = openPage(world)
  await run(page.start())
  expect([page.view.value.records, page.transfers.held.value.local?.canSend]).toEqual(['待传 1 条', true])

  const { snapshot } = app
  // The snapshot is kept above, so that the very same sign-in can be put back later.
  app.snapshot = { ...signedIn('a1', 's1', 2), phase: 'signedOut', account: null }
  await run(page.transfers.local.look())
  // This is the state that hide leaves in the session: the card offers to reconnect, the count
  // gives way to a neutral text and the held list is gone.
  expect(page.view.value).toMatchObject({ card: { canReconnect: true }, records: '原件尚未核对' })
  expect(page.transfers.held.value.local).toBeUndefined()
  app.snapshot = snapshot
  await run(page.reconnect())
  // The record never left the phone's storage, so the count returns once the teacher is proven
  // again.
  expect([page.view.value.records, page.message.value?.tone]).toEqual(['待传 1 条', 'ok'])
})

test('a computer out of reach is looked for when the teacher asks; one that refuses is not', async () => {
  const world = hubPhone()
  const { phone, run, computer } = world
  await world.pair()
  const { page } = openPage(world)
  // A search tries very many addresses with '/hello', while an ordinary refresh needs a few at
  // most. The number of these requests therefore shows whether a search took place.
  const hellos = () => phone.network.sent.filter(({ url }) => url.includes('/hello')).length
  await run(page.start())
  // The phone still holds the old token, so the computer answers but refuses. Searching would not
  // help, since it has already been found.
  computer.device.renewToken()
  const before = hellos()
  await run(page.reconnect())
  expect([page.view.value.card.title, page.message.value?.text]).toEqual([
    '需要重新配对',
    '配对码已过期，请在电脑端重新获取连接地址',
  ])
  expect(hellos() - before).toBeLessThan(5)

  phone.network.trouble = () => ({ request: 'failed' })
  await run(page.reconnect())
  expect(page.message.value?.text).toContain('没有在当前网络找到已配对的电脑')
  // The count still starts from the value taken before the refusal. That step added fewer than 5,
  // so more than 200 can only come from the search.
  expect(hellos() - before).toBeGreaterThan(200)

  // With this fragment the saved pairing is resumed first. The start reports the failure and stops
  // there; only the teacher's own reconnect goes on to a search.
  const { page: resuming } = openPage(world, '#resume-current')
  await run(resuming.start())
  expect(resuming.message.value?.text).toContain('暂时连不上教学电脑')
  await run(resuming.reconnect())
  expect(resuming.message.value?.text).toContain('没有在当前网络找到已配对的电脑')
})

test('only what the teacher has seen goes to the computer; what is saved there is done with', async () => {
  const world = hubPhone()
  const { run, computer } = world
  await world.pair()
  plant(world, 'rollcall', 'local', 'q-alone-0001')
  const { page, hub } = openPage(world)
  await run(page.start())
  const { local, held } = page.transfers
  const message = () => local.review.value?.message?.text
  await run(local.look())
  await run(local.send())
  expect(message()).toBe('请先确认资料归属')

  local.confirm(true)
  // Changes the phone's data after the confirmation. What was confirmed is no longer what would be
  // sent, so send has to refuse, drop the offer and leave the computer without a transfer.
  hub.saveLocalRoster([{ uid: 'L-1', name: '陈小雨', className: '五年级3班' }])
  await run(local.send())
  expect(message()).toBe('账号、电脑连接或手机资料已变化，请重新打开本页确认')
  expect([local.review.value?.offer, computer.staging.transfers()]).toEqual([undefined, []])

  await run(local.look())
  local.confirm(true)
  await run(local.send())
  // Sent is not yet saved: the list goes on awaiting word until the computer has adopted the
  // transfer.
  expect([local.review.value?.sent, held.value.local?.awaits]).toEqual([true, true])
  // A fresh page has none of the first one's state in memory, so what it knows of the sent record
  // comes from the phone.
  const { page: reopened } = openPage(world)
  await run(reopened.start())
  expect(reopened.transfers.held.value.local).toMatchObject({
    title: '',
    button: '再次检查可送资料（可选）',
    awaits: true,
  })
  // Adopting stands for saving on the computer. The phone learns of it only with the next request
  // for receipts.
  for (const { transferId } of computer.staging.transfers()) await computer.staging.adopt(transferId)
  await run(page.transfers.refreshReceipts())
  expect(page.message.value?.text).toContain('电脑已保存 1 条')
  expect([page.view.value.records, held.value.local?.awaits]).toEqual(['已入账 1 条', false])
})

test('what is saved on the computer goes from the page by itself, but from no list that is being looked through', async () => {
  const world = hubPhone()
  const { phone, run, computer } = world
  await world.pair()
  plant(world, 'rollcall', 'local', 'q-alone-0001', 'q-alone-0002')
  const { page, tab } = openPage(world)
  const { local, held } = page.transfers
  // Counts the requests for receipts, which is how the test sees whether the page asked by itself.
  const asked = () => phone.network.sent.filter(({ url }) => url.includes('/local-transfer-receipts')).length
  await run(page.start())
  await phone.clock.advance(60_000)
  expect(asked()).toBe(1)
  await send(world, local)
  await phone.clock.advance(31_000)
  // One more request after the sending, but the computer has adopted nothing yet, so the records
  // are still awaited.
  expect([asked(), held.value.local?.awaits]).toEqual([2, true])

  // While this list is open no receipts are asked for, although the computer has saved everything
  // and a minute passes. Otherwise entries would vanish under the teacher's eyes.
  await run(local.look())
  for (const { transferId } of computer.staging.transfers()) await computer.staging.adopt(transferId)
  await phone.clock.advance(60_000)
  expect([asked(), held.value.local?.awaits]).toEqual([2, true])
  local.close()
  // The list is closed now, yet a hidden tab does not ask either; the count stays at 2 for another
  // minute.
  tab.hide()
  await phone.clock.advance(60_000)
  expect(asked()).toBe(2)
  phone.storage.delete('pe-m-local-transfer-target:q-alone-0001')
  tab.show()
  await phone.clock.advance(1000)
  // Showing the tab brings the third request within a second. Both records count as saved, even
  // the one whose target entry was deleted from storage.
  expect([asked(), held.value.local, page.view.value.records]).toEqual([3, undefined, '已入账 2 条'])
  await run(openPage(world).page.start())
  await phone.clock.advance(60_000)
  // With everything saved nothing is awaited, so a newly opened page sends no request in its first
  // minute.
  expect(asked()).toBe(3)
})

test('an old roll call that was picked and sent goes by itself as well, while its list still stands there', async () => {
  const world = hubPhone()
  const { phone, run, computer } = world
  Object.assign(computer.capabilities, { rollcallRecovery: 1 })
  await world.pair()
  plant(world, 'rollcall', EARLIER, 'q-earlier-001', 'q-earlier-002')
  const { page } = openPage(world)
  await run(page.start())
  const { rollcalls, held } = page.transfers
  await run(rollcalls.look())
  // Only one of the two is picked, so one must remain held after the other is saved.
  rollcalls.pick('q-earlier-001', true)
  rollcalls.confirm(true)
  await run(rollcalls.send())
  for (const { transferId } of computer.staging.transfers()) await computer.staging.adopt(transferId)
  // No receipts are requested by hand; half a minute is enough. The review is still there but no
  // longer offers anything, unlike a list that is being looked through.
  await phone.clock.advance(31_000)
  expect([held.value.rollcalls, rollcalls.review.value?.offer]).toEqual([1, undefined])
})

test('a second computer is offered what the first one was given, with a warning', async () => {
  const world = hubPhone()
  const { phone, run, computer: school } = world
  const home = testComputer(() => new Date(phone.clock.now()), 'http://192.168.1.30:8765')
  // One network serves both computers, so calls are told apart by origin. The school's own answer
  // has to be kept beforehand, or the replacement would call itself endlessly.
  const atSchool = school.answer
  school.answer = (call) => (call.url.startsWith(home.origin) ? home.answer(call) : atSchool(call))
  await world.pair()
  plant(world, 'rollcall', 'local', 'q-alone-0001')
  const { page } = openPage(world)
  await run(page.start())
  const { local, held } = page.transfers
  await send(world, local)
  const pairWith = async ({ address }: typeof home) => {
    page.panel.type(address)
    await run(page.connect())
    await phone.clock.advance(1000)
  }
  await pairWith(home)
  expect(held.value.local).toMatchObject({
    title: '手机里有 1 条登记还没送到电脑',
    note: '其中 1 条已送到另一台电脑。送到这台后两台电脑可能各记一次，请先到那台电脑核对。',
  })

  // The school computer saves the record only now. The page learns of it on pairing there and has
  // to remember it on returning to the other computer, which must not be offered a record already
  // saved.
  await run(local.look())
  for (const { transferId } of school.staging.transfers()) await school.staging.adopt(transferId)
  await pairWith(school)
  await pairWith(home)
  expect([held.value.local, page.view.value.records]).toEqual([undefined, '已入账 1 条'])
})

test('records of an earlier computer go type by type, and on after a failure', async () => {
  const world = hubPhone()
  const { phone, run, computer } = world
  await world.pair()
  plant(world, 'rollcall', EARLIER, 'q-earlier-001')
  plant(world, 'fitness', EARLIER, 'q-earlier-002', 'q-earlier-003')
  const { page } = openPage(world)
  await run(page.start())
  const { cross, held } = page.transfers
  await run(cross.look())
  cross.confirm(true)
  let posts = 0
  // Only uploads of parts are counted, but the failure hits any request made while the count
  // stands at 2, so the trouble lasts until it is replaced below.
  phone.network.trouble = ({ url }) => {
    if (url.includes('/local-transfer-part')) posts += 1
    return posts === 2 ? { request: 'failed' } : undefined
  }
  await run(cross.send())
  // The confirmation survives the failure, so the second send needs no new one. The two fitness
  // records had already arrived.
  expect(cross.review.value).toMatchObject({ message: { tone: 'bad' }, confirmed: true })
  expect(computer.staging.transfers()).toMatchObject([{ records: 2 }])

  phone.network.trouble = () => undefined
  await run(cross.send())
  expect(cross.review.value).toMatchObject({ message: { tone: 'ok' }, sent: true })
  // The first transfer is not repeated: the retry adds only the single roll call to the 2 records
  // already there, 3 in all.
  expect(computer.staging.transfers()).toMatchObject([{ records: 2 }, { records: 1 }])
  expect(held.value.crossTitle).toBe('旧电脑的记录 3 条（其中 3 条已转送，等电脑逐条确认）')
})

test('records that the first computer has received: the review warns of them, and what became of them can be asked', async () => {
  const world = hubPhone()
  const { run, computer } = world
  const { hub: first } = await world.pair()
  // The computer now receives records without saving them, which leaves the roll call received but
  // unconfirmed.
  computer.books = false
  const rollcall = {
    className: '五年级3班',
    date: '2026-09-07',
    mode: 'all-present',
    rosterUids: ['stu-50301'],
  }
  await run(first.submission.submit('rollcall', rollcall))
  // With a new key and token the same machine counts as another computer, so the record submitted
  // just before now belongs to an earlier one.
  computer.device.renewKey()
  computer.device.renewToken()
  await run(first.pairing.connect(computer.address))
  const { page } = openPage(world)
  await run(page.start())
  const { cross, held } = page.transfers
  await run(cross.look())
  expect([cross.review.value?.offer?.receivedThere, held.value.local]).toEqual([1, undefined])
  cross.confirm(true)
  await run(cross.send())
  // Nothing is left to send, yet the entry for local records appears, because it is also where the
  // outcome can be asked for.
  expect(held.value.local).toMatchObject({ awaits: true, canSend: false })
})

test('what is taken over from an earlier version is there at once', async () => {
  const world = hubPhone()
  const students = [{ uid: 'L-0', name: '陈小雨', className: '初一(3)班', number: '01' }]
  const data = { className: '初一3', date: '2026-03-02', mode: 'all-present', rosterUids: ['L-0'] }
  const call = { type: 'rollcall', destination: 'local', at: '2026-03-02T01:00:00.000Z', data }
  // These two keys carry no owner, unlike the scoped roster key and the one key per record used
  // elsewhere here. The page must show 0 pupils and no records until the teacher claims them.
  world.phone.storage.set('pe-m-local-roster.v1', JSON.stringify(students))
  world.phone.storage.set('pe-m-queue', JSON.stringify([call]))
  const { page } = openPage(world)
  await world.run(page.start())
  await world.phone.clock.advance(100)
  const { oldVersion } = page.transfers
  const shown = () => [page.view.value.roster.text, page.view.value.records]
  expect(shown()).toEqual(['本机名单 · 0 人', '暂无记录'])
  await world.run(oldVersion.look())
  // Each piece is claimed on its own, the roster first and then entry 0 of the old queue array.
  for (const id of ['roster', 'queue-array:0']) await world.run(oldVersion.claim(id, true))
  await world.phone.clock.advance(100)
  expect(shown()).toEqual(['本机名单 · 1 人', '待传 1 条'])
})

test('old scores and the fingerprints beside them are hidden as soon as the teacher pairs again', async () => {
  const world = hubPhone()
  const { run, computer } = world
  await world.pair()
  plant(world, 'final', EARLIER, 'q-earlier-001')
  const { page } = openPage(world)
  await run(page.start())
  const { scores, scoreIdentity } = page.transfers
  await run(scoreIdentity.look())
  expect(scoreIdentity.shown.value).toMatchObject({
    entries: [{ state: 'no-proof' }],
    paired: { state: 'fingerprint' },
  })
  // Pairing hides the fingerprints before it contacts the computer, and the offered scores must go
  // with them.
  page.panel.type(computer.address)
  await run(page.connect())
  expect(scores.review.value).toMatchObject({ message: { text: '指纹已隐藏，请重新查看旧成绩。' } })
  expect(scores.review.value?.offer).toBeUndefined()
})
