import encodeQR from 'qr'
import { expect, test } from 'vitest'
import type { MHub } from '../../src/pe/m/hub/mhub-api.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone, type Phone } from '../support/phone.ts'

declare const MHUB: MHub

const sees = ({ page }: Phone, text: string) => page.getByText(text, { exact: true }).waitFor()

/** A roll call, handed in by another module of the page. */
const callRoll = ({ page }: Phone) =>
  page.evaluate(async () => {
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
  await page.getByLabel('粘贴电脑地址').fill(` ${computer.pairingAddress} `)
  await page.getByRole('button', { name: '连接这台电脑' }).tap()
  await sees(phone, '已连上教学电脑')
  await sees(phone, '电脑名单 · 135 人')

  computer.control.commitAfter(null)
  const { hosts = {} } = app.network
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
  await sees(phone, '还没有连接电脑')

  await page.getByRole('button', { name: '连接这台电脑' }).tap()
  if (as === 'browser') {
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
  expect(heard.length).toBeGreaterThan(0)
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
  expect(await page.getByRole('button', { name: /^全部/ }).getAttribute('aria-pressed')).toBe('true')
})
