/*
 * Follows the connection page through pairing, a computer that moves, a renewed code and a change
 * of the signed-in teacher. Tests steer two sides: computer.control decides what becomes of a
 * record and which code is valid, while app.network decides what the phone can reach. callRoll
 * puts a record into the queue without going through the roll-call page, and the page's own words
 * or computer.received() show where that record stands. Many steps set the network or the computer
 * first and act afterwards, and that order makes the case.
 */
import encodeQR from 'qr'
import { expect, test } from 'vitest'
import type { MHub } from '../../src/pe/m/hub/mhub-api.ts'
import { defaultOwner, otherTeacher } from '../../stand-ins/owners.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone, type Phone } from '../support/phone.ts'

declare const MHUB: MHub

/**
 * Exact, so that a short text does not match inside a longer sentence.
 */
const sees = ({ page }: Phone, text: string) => page.getByText(text, { exact: true }).waitFor()

/** A roll call, handed in by another module of the page. */
const callRoll = ({ page }: Phone) =>
  page.evaluate(async () => {
    // Takes class and student from the configuration, so the roll call fits the roster that the
    // phone was given. The submission_id is fixed, and each test calls this no more than once.
    const [student] = (await MHUB.getConfig()).students ?? []
    const { className = '', classId = '' } = student ?? {}
    const lesson = { className, classId, peClassId: `pe-${classId}`, date: '2026-09-07', lesson_id: 'L1' }
    const rosterUids = [student?.student_uid]
    return MHUB.submit('rollcall', { ...lesson, submission_id: 's-1', mode: 'all-present', rosterUids })
  })

test('a pasted address pairs the app; a record waits, arrives, and is booked', async () => {
  const phone = await openPhone({ as: 'app' })
  const { page, computer, app } = phone
  await phone.open('connection.html')
  await sees(phone, '还没有连接电脑')
  await page.getByRole('button', { name: '扫不了码？粘贴电脑地址' }).tap()
  // The blanks around the address stand for a careless paste and must not stop the pairing.
  await page.getByLabel('粘贴电脑地址').fill(` ${computer.pairingAddress} `)
  await page.getByRole('button', { name: '连接这台电脑' }).tap()
  await sees(phone, '已连上教学电脑')
  await sees(phone, '电脑名单 · 135 人')

  // Keeps the record unsettled after it arrives, so that the waiting-for-check state can be seen
  // before accept books it.
  computer.control.commitAfter(null)
  const { hosts = {} } = app.network
  // With no hosts the computer is out of reach, and the record has to wait on the phone until they
  // are put back.
  app.network.hosts = {}
  const { qid = '' } = await callRoll(phone)
  await sees(phone, '待传 1 条')
  app.network.hosts = hosts
  await page.getByRole('button', { name: '重新连接' }).tap()
  await sees(phone, '待核对 1 条')
  await computer.control.accept(qid)
  await page.getByRole('button', { name: '我的登记' }).tap()
  await page.getByRole('button', { name: '刷新电脑回执' }).tap()
  await sees(phone, '已入账 1 条')
  // Waiting, reconnecting and refreshing must not have delivered the record twice.
  expect(computer.received()).toHaveLength(1)
})

test.each(['app', 'browser'] as const)('a picture of the code pairs the %s', async (as) => {
  const phone = await openPhone({ as })
  const { page, computer } = phone
  if (as === 'app') await phone.open('connection.html')
  else await page.goto(`${computer.origin}/m/connection.html`)
  await page.getByRole('button', { name: '扫码连接电脑' }).tap()
  const buffer = Buffer.from(encodeQR(computer.pairingAddress, 'gif', { scale: 6 }))
  await page.getByLabel('二维码图片').setInputFiles({ name: 'code.gif', mimeType: 'image/gif', buffer })
  await sees(phone, '已识别电脑配对码，请点击连接这台电脑。')
  expect(await page.getByLabel('粘贴电脑地址').inputValue()).toBe(computer.pairingAddress)
  // Reading the picture only fills the field; the connection waits for the press below.
  await sees(phone, '还没有连接电脑')

  await page.getByRole('button', { name: '连接这台电脑' }).tap()
  if (as === 'browser') {
    // The browser pairs by going to the pairing address itself, so the connection page has to be
    // opened again.
    await page.waitForURL(computer.pairingAddress)
    await phone.open('connection.html')
  }
  await sees(phone, '已连上教学电脑')
})

test('a computer that has moved is found by its key; who took its place hears neither code nor record', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer, app } = phone
  await phone.open('connection.html')
  await sees(phone, '已连上教学电脑')

  await computer.control.move({ address: '127.0.0.2', impostor: true })
  app.network.hosts = { '192.168.1.50': '127.0.0.1', '192.168.1.40': '127.0.0.2' }
  await callRoll(phone)
  await page.getByRole('button', { name: '刷新电脑名单' }).tap()
  await expect.poll(() => computer.received().length, { timeout: 30_000 }).toBe(1)
  await sees(phone, '已连上教学电脑')
  const heard = computer.impostors.flatMap((impostor) => impostor.heard)
  // Makes sure that an impostor was asked at all; without this the next check would also pass on
  // an empty list.
  expect(heard.length).toBeGreaterThan(0)
  // A search may ask strangers with a plain GET, but a token or any other method would give away
  // the code or the record.
  expect(heard.filter(({ token, method }) => token || method !== 'GET')).toEqual([])
})

test('back from a record, the list stands where it was left', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { page } = phone
  await phone.open('connection.html')
  await sees(phone, '已连上教学电脑')
  await callRoll(phone)
  await page.getByRole('button', { name: '我的登记' }).tap()
  await page.getByRole('button', { name: /^全部/ }).tap()
  await page.getByRole('link', { name: '回到本班点名' }).tap()
  await page.waitForURL(/rollcall\.html/)
  await page.goBack()
  await sees(phone, '刚查看')
  // The chosen filter must survive the trip to the roll call and back.
  expect(await page.getByRole('button', { name: /^全部/ }).getAttribute('aria-pressed')).toBe('true')
})

test('a roll call refused while the phone was away does not keep it from pairing with a new code', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  computer.control.commitAfter(null)
  const { qid = '' } = await callRoll(phone)
  // Leaves the page so that the refusal and the new code both happen while nothing is listening.
  await page.goto('about:blank')
  await computer.control.refuse(qid, '课次已取消')
  computer.control.renewToken()
  await phone.open('connection.html')
  await sees(phone, '需要重新配对')
  await page.getByRole('button', { name: '换一台电脑（重新扫码）' }).tap()
  // Read after renewToken, so this is the address with the new code.
  await page.getByLabel('粘贴电脑地址').fill(computer.pairingAddress)
  await page.getByRole('button', { name: '连接这台电脑' }).tap()
  await sees(phone, '已连上教学电脑')
  await sees(phone, '需处理 1 条')
  await page.getByText('有 1 条记录电脑没收下：课次已取消').waitFor()
})

test('nobody, then a colleague is signed in at the computer: the class is still there, beside it and outdoors', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer, app } = phone
  // Nobody is signed in for the first class and another teacher for the second; the third is
  // called with no network at all.
  computer.control.signIn(null)
  const callClass = async (grade: string) => {
    await phone.open(`rollcall.html?c=${grade}`)
    await page.locator('.m-stu').first().tap()
    await page.locator('#sub').tap()
    // Either wording will do: what counts is that the phone has kept the roll call.
    await page
      .getByText(/已保存在手机里|已存手机/)
      .first()
      .waitFor()
  }
  await callClass('五年级3班&cid=c503')
  computer.control.signIn(otherTeacher)
  await callClass('七年级2班&cid=c702')
  const inReach = app.network
  app.network = { addresses: [], hosts: {} }
  await callClass('九年级1班&cid=c901')
  app.network = inReach
  computer.control.signIn(defaultOwner)
  // None of the three may have been handed over while the wrong teacher, or nobody, was signed in.
  expect(computer.received()).toEqual([])
  await page.reload()
  // Once the owner is back, all three must arrive, one for each class.
  await expect.poll(() => computer.received(), { timeout: 30_000 }).toHaveLength(3)
})

test('records from before a new code: a plain browser lists them, and says that only the computer can take them', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page, computer } = phone
  phone.expectError(/ERR_INTERNET_DISCONNECTED/)
  await phone.open('connection.html')
  await sees(phone, '已连上教学电脑')
  // The record has to stay on the phone until the code changes; sent at once, it would not be left
  // over from the old pairing.
  await page.context().setOffline(true)
  await callRoll(phone)
  await page.context().setOffline(false)
  computer.control.renewToken()
  await phone.open('connection.html')
  await sees(phone, '已连上教学电脑')
  await page.getByRole('button', { name: '查看旧电脑的记录' }).tap()
  await page.getByText(/^点名 1 条/).waitFor()
  await page.getByText('旧点名 1 次').tap()
  await page.getByRole('button', { name: '查看旧点名' }).tap()
  await page.getByText(/^五年级\d班 · 2026-09-07 · 1 人$/).waitFor()
  // A plain browser can list these records but must not offer to send them.
  expect(await page.getByRole('button', { name: /送/ }).count()).toBe(0)
  await page.getByRole('button', { name: '知道了' }).tap()
  // Once acknowledged, the old records no longer keep the bar on screen, yet the list opened next
  // still points to the computer they were paired with.
  await page.locator('#m-queuebar').waitFor({ state: 'hidden' })
  await page.getByRole('button', { name: '我的登记' }).tap()
  await sees(phone, '请连接原配对电脑核对。')
})
