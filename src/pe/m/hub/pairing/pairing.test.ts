/*
 * Plays whole pairings between a simulated phone and computer, and checks what becomes of waiting
 * work when a pairing is renewed, replaced, resumed or moved. Most scenarios pair once, leave work
 * behind by failing the network or holding back the booking, change the computer, and then connect
 * again, often from a second tab. The storageRecovery entry of the returned config tells the
 * outcome: current, retained or isolated. The network, the clock, the inbox and the device are
 * shared by both tabs of a test, so the order of its steps is part of the scenario.
 */
import { expect, test } from 'vitest'
import { PAIR_KEY } from '../link/pair-record.ts'
import type { HubConfig } from '../records.ts'
import { hubPhone } from '../testing/hub-phone.ts'
import { note } from '../testing/note.ts'

const recoveryOf = (config: HubConfig) => config['storageRecovery']

/** As after a restored backup. */
function forget(computer: ReturnType<typeof hubPhone>['computer'], qids: readonly string[]) {
  const { receipts } = computer.inbox
  // Filtered before the real function runs, so a forgotten qid is not even looked up. That differs
  // from a row which says that the record was refused.
  computer.inbox.receipts = (asked) => receipts(asked.filter((qid) => !qids.includes(qid)))
}

test('paired again with a new code, the same computer keeps its waiting records', async () => {
  const { pair, run, open, phone, computer } = hubPhone()
  const { hub } = await pair()
  const destination = hub.connection.destination()
  // Requests fail from here until the trouble is lifted, so the note has to wait on the phone.
  phone.network.trouble = () => ({ request: 'failed' })
  await run(hub.submission.submit('class_note', note('等着')))
  phone.network.trouble = () => undefined
  // The token changes and the key does not, so it is still the same computer to the phone.
  computer.device.renewToken()
  const later = open('https://localhost/pe/m/connection.html').hub
  await run(later.account.verifyNativeAccount())
  expect(recoveryOf(await run(later.pairing.connect(computer.address)))).toEqual({
    state: 'retained',
    destination,
  })
  // The old destination goes on under the new code. Otherwise the waiting note would be addressed
  // to a pairing that is gone.
  expect(later.connection.destination()).toBe(destination)
  await run(later.flush.flushQueue())
  expect(computer.inbox.records()).toHaveLength(1)
})

test('what the computer has booked or repaired meanwhile does not stand in the way of pairing again', async () => {
  const { pair, run, open, computer } = hubPhone()
  const { hub } = await pair()
  // The computer takes the notes in but leaves them undecided, so that the test can accept or
  // refuse each one when it needs to.
  computer.books = false
  const [booked = '', repaired = ''] = await run(
    Promise.all(['记下', '先拒后收'].map((text) => hub.submission.submit('class_note', note(text)))),
  ).then((replies) => replies.map(({ qid }) => qid))
  await run(hub.flush.flushQueue())
  await computer.inbox.refuse(repaired, '没有这个班')
  // The phone hears of the refusal here. Both acceptances follow later, so at the second pairing
  // the phone still holds a refusal for a note that the computer has since booked.
  await run(hub.refresh.refreshKnown())
  await computer.inbox.accept(booked)
  await computer.inbox.accept(repaired)
  computer.device.renewToken()
  const later = open('https://localhost/pe/m/connection.html').hub
  await run(later.account.verifyNativeAccount())
  expect(recoveryOf(await run(later.pairing.connect(computer.address)))).toMatchObject({ state: 'retained' })
  await run(later.refresh.refreshKnown())
  expect(later.outbox.read()).toEqual([])
})

test('what the computer has refused or forgotten meanwhile does not stand in the way either', async () => {
  const { pair, run, open, computer } = hubPhone()
  const { hub } = await pair()
  computer.books = false
  const [booked = '', refused = '', news = '', unheard = ''] = await run(
    Promise.all(
      ['记下', '拒收', '新拒收', '回信丢了'].map((text) => hub.submission.submit('class_note', note(text))),
    ),
  ).then((replies) => replies.map(({ qid }) => qid))
  await run(hub.flush.flushQueue())
  // Five notes end up in different states: two are settled and later forgotten, one is sent twice,
  // and two are refused after the phone last asked.
  await computer.inbox.accept(booked)
  await computer.inbox.refuse(refused, '没有这个班')
  const { qid: again = '' } = await run(hub.submission.submit('class_note', {}))
  await computer.inbox.settle(({ qid }) => qid === again)
  await run(hub.refresh.refreshKnown())
  await run(hub.submission.post([{ qid: again, type: 'class_note', data: {} }]))
  // Plays the lost reply: the phone sent this note but no longer holds the receipt for it.
  hub.receipts.withdraw(unheard)
  // These refusals come after the last refresh, so the phone can learn of them only in the course
  // of the new pairing or after it.
  await computer.inbox.refuse(news, '没有这个班')
  await computer.inbox.refuse(unheard, '没有这个班')
  forget(computer, [booked, refused])
  computer.device.renewToken()
  const later = open('https://localhost/pe/m/connection.html').hub
  await run(later.account.verifyNativeAccount())
  expect(recoveryOf(await run(later.pairing.connect(computer.address)))).toMatchObject({ state: 'retained' })
  await run(later.refresh.refreshKnown())
  // The refusal that the computer has forgotten is still known to the phone, beside the three that
  // the computer can still report.
  expect([refused, again, news, unheard].map((qid) => later.receipts.get(qid)?.state)).toEqual(
    Array(4).fill('failed'),
  )
})

test('a record that the computer no longer calls booked does stand in the way', async () => {
  const { pair, run, computer } = hubPhone()
  const { hub } = await pair()
  const { qid } = await run(hub.submission.submit('class_note', note('记下')))
  await computer.inbox.settle()
  await run(hub.refresh.refreshKnown())
  // Once settled, the note has left the outbox, so what remains to be compared at the next pairing
  // is its receipt.
  expect(hub.outbox.read()).toEqual([])
  const { receipts } = computer.inbox
  // Only the state of this one row is turned back. The phone holds a settled receipt, the computer
  // now says merely received, and connect must reject the contradiction.
  computer.inbox.receipts = (asked) =>
    receipts(asked).map((row) => (row.qid === qid ? { ...row, state: 'hub_received' } : row))
  await expect(run(hub.pairing.connect(computer.address))).rejects.toThrow('与电脑读回不一致')
})

test.each([
  ['its saved pairing', false],
  ['a new code', true],
])("without the app's protected record, all that waits goes on with %s", async (_, renewed) => {
  const world = hubPhone()
  const { pair, run, open, phone, computer } = world
  const { hub, tab } = await pair()
  const binding = hub.submission.binding()
  const points = { className: '五年级3班', classId: 'c503', sid: 'batch-1', rows: [] }
  // The journal carries the same binding as the queue, and its key below repeats the form scope.
  // Both are needed for it to count as earlier work of this computer.
  const journal = { qid: 'q-points-1', at: '2026-09-07T08:00:00.000Z', payload: points, binding }
  const draft = `pe-m-form-draft:points:${hub.scope.formScope()}:points:c503`
  tab.env.local.set(draft, JSON.stringify({ journal }))
  phone.network.trouble = () => ({ request: 'failed' })
  await run(hub.submission.submit('class_note', note('等着')))
  phone.network.trouble = () => undefined
  world.loseWitnesses()

  if (renewed) computer.device.renewToken()
  const later = open('https://localhost/pe/m/connection.html').hub
  // Verifying the account alone does not restore the lost record. The rejection is expected, and
  // the pairing below has to get past it.
  await expect(run(later.account.verifyNativeAccount())).rejects.toMatchObject({
    storageBootstrapRequired: true,
  })
  await run(renewed ? later.pairing.connect(computer.address) : later.pairing.resume())
  // The whole binding is compared, so the rebuilt record must lead to the same destination as
  // before the loss.
  expect(later.submission.binding()).toEqual(binding)
  await run(later.flush.flushQueue())
  expect(computer.inbox.records()).toHaveLength(1)
})

test('the first computer is told of no other pairing, and another one gets nothing that was meant for it', async () => {
  const { pair, run, phone, computer } = hubPhone()
  // A draft for the local destination was never meant for a computer, so the first pairing must
  // not mention older material.
  phone.storage.set('pe-m-form-draft:todo:["[\\"a1\\",\\"s1\\"]","local"]:default', '{"items":[]}')
  const { hub, pill } = await pair()
  expect(pill.text).not.toContain('其它配对的旧资料')
  phone.network.trouble = () => ({ request: 'failed' })
  await run(hub.submission.submit('class_note', note('给第一台')))
  phone.network.trouble = () => undefined
  // A new key makes it another computer, although it answers at the same address.
  computer.device.renewKey()
  computer.device.renewToken()
  const config = await run(hub.pairing.connect(computer.address))
  expect(recoveryOf(config)).toMatchObject({ state: 'isolated' })
  expect(pill.text).toContain('其它配对的旧资料')
  await run(hub.flush.flushQueue())
  // The flush delivers nothing to the second computer, and the note for the first one is still in
  // the outbox.
  expect([computer.inbox.records(), hub.outbox.read().length]).toEqual([[], 1])
})

test('an old pairing gives its code to nobody when the teacher was away after its hello', async () => {
  const { open, run, phone, computer } = hubPhone()
  const { hub, tab } = open('https://localhost/pe/m/connection.html')
  await run(hub.account.verifyNativeAccount())
  const { origin, device } = computer
  // Without a storageBinding this has the shape of a pairing from before protected records, so
  // resume has to ask the computer for proof.
  const old = { origin, token: device.token, computerIdentity: device.identity }
  tab.env.local.set(hub.scope.ownedKey(PAIR_KEY), JSON.stringify(old))
  phone.network.trouble = () => ({ reply: 100 })
  // Not awaited, because the clock has to move while it runs. The empty catch keeps its rejection
  // from surfacing as unhandled.
  hub.pairing.resume().catch(() => undefined)
  await phone.clock.advance(50)
  tab.hide()
  await phone.clock.advance(5000)

  const heard: string[] = []
  computer.answer = async ({ headers }) => {
    // Only header names are collected. The empty list at the end means that no request carried a
    // header at all, and so no code in one.
    heard.push(...Object.keys(headers))
    return { status: 200, data: { ok: true } }
  }
  tab.show()
  await phone.clock.advance(30_000)
  expect(heard).toEqual([])
})

test('a wrong teacher or none is refused; a permission question in the middle of pairing ends nothing', async () => {
  const { run, phone, computer, open } = hubPhone()
  const { hub, tab } = open('https://localhost/pe/m/connection.html')
  await run(hub.account.verifyNativeAccount())
  computer.owner = { accountId: 'a2', workspaceId: 's1' }
  await expect(run(hub.pairing.connect(computer.address))).rejects.toThrow('教师账号或学校不同')
  computer.owner = null
  await expect(run(hub.pairing.connect(computer.address))).rejects.toThrow('请先在电脑端登录教师账号')
  // Both refusals leave no saved computer behind, and the flag for a running attempt is down
  // again.
  expect([hub.pairs.computer(), hub.epochs.connecting]).toEqual([null, false])

  computer.owner = { accountId: 'a1', workspaceId: 's1' }
  // Only the config request is slow, which leaves time to take the focus away in the middle of the
  // admission.
  phone.network.trouble = ({ url }) => (url.includes('/config') ? { reply: 500 } : undefined)
  const connecting = hub.pairing.connect(computer.address)
  await phone.clock.advance(300)
  // The system asks whether the app may use the local network.
  tab.blur()
  await phone.clock.advance(1000)
  expect(hub.epochs.verified).toBe(false)
  tab.focus()
  // The same promise goes on once the focus is back; the teacher does not have to start again.
  expect(recoveryOf(await run(connecting))).toEqual({ state: 'current' })
})

test('a computer at a new address is found by its key, and an impostor at the old one learns nothing', async () => {
  const app = { plugins: { PeLocalNetwork: { getAddresses: async () => ({ addresses: ['192.168.1.9'] }) } } }
  const { pair, run, phone, computer } = hubPhone({ app })
  const { hub } = await pair()
  // The phone still has the old address saved, so the note is first meant for a place where this
  // computer no longer answers.
  computer.origin = 'http://192.168.1.33:8765'
  const began = phone.network.sent.length
  await run(hub.submission.submit('class_note', note('搬家了')))
  await phone.clock.advance(25_000)
  const sent = phone.network.sent.slice(began)
  expect(hub.pairs.computer()?.origin).toBe(computer.origin)
  expect(computer.inbox.records()).toHaveLength(1)
  const toOld = sent.filter(({ url }) => url.startsWith('http://192.168.1.20:8765'))
  // Requests to the old address may be nothing but the hello question. A note, a ticket request or
  // a config request there would fail the test.
  expect(toOld.every(({ url, method }) => url.includes('/hello?') && method === 'GET')).toBe(true)
})
